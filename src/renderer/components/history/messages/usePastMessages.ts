import { onScopeDispose, readonly, ref, shallowRef, watch } from "vue";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { usePushes } from "../../../lib/listening.ts";
import { isRevoke } from "../../../lib/message/state.ts";
import { getConversationMessages, getMessagesByIds } from "../../../lib/messageAccess/messages.ts";
import { isOutdated, processMessages } from "../../../lib/messageAccess/processing.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { followRewrites, type Rewrite } from "../../../store/modules/message/historyLists.ts";
import { createTurns } from "../../../store/modules/message/turns.ts";
import { currentViewer } from "../../../store/viewer.ts";

export type PastMessage = PageMessage & { uniqid: string };

/** Reads search hits: the newest ones, or those before the given one. */
export type Searched = (before: MessageId | undefined) => Promise<PageMessage[]>;

interface Wanted {
  conversationId: ConversationId;
  source: MessageSource;
  /** The message around which the list begins, instead of the newest. */
  hit?: MessageId;
  searched?: Searched;
}

interface Page {
  records: PageMessage[];
  hasNewer: boolean;
}

const ROW_PX = 60;
const PAGE_IN_BAR = 20;

const pageSize = (source: MessageSource): number =>
  source === MessageSource.sideHistoryMsg ? PAGE_IN_BAR : Math.ceil((innerHeight - ROW_PX) / ROW_PX) || 10;

/**
 * A continuous part of the past messages, the oldest first. It grows at both ends. `opened` is called when the first
 * messages are listed.
 */
export function usePastMessages(wanted: () => Wanted, opened: (hit: MessageId | undefined) => void) {
  const store = useMessage();
  const turns = createTurns();
  const messages = shallowRef<readonly PastMessage[]>([]);
  const hasOlder = ref(false);
  const hasNewer = ref(false);
  const opening = ref<"running" | "done" | "failed">("running");
  /** The end at which loading has failed. */
  const failedEnd = ref<"older" | "newer">();
  let listedId: ConversationId | undefined;
  /** The search whose hits are listed. */
  let listedSearch: Searched | undefined;

  // Reading

  async function madeReady(records: PageMessage[]): Promise<PastMessage[]> {
    const { source } = wanted();
    return (await processMessages(records, currentViewer(), { source })) as PastMessage[];
  }

  /** Answers to earlier requests are dropped. */
  async function open(asked: Wanted = wanted()): Promise<void> {
    const { conversationId, source, hit, searched } = asked;
    turns.end();
    turns.begin();
    if (listedId !== conversationId) messages.value = [];
    listedId = conversationId;
    opening.value = "running";
    failedEnd.value = undefined;
    await turns.take(
      async () => {
        const page = await firstPage(asked).catch(() => undefined);
        return page && { ...page, ready: await madeReady(page.records) };
      },
      (page) => {
        opening.value = page ? "done" : "failed";
        // Results of the earlier search would look like hits of this one.
        if (!page && listedSearch !== searched) messages.value = [];
        if (!page) return;
        listedSearch = searched;
        messages.value = page.ready;
        hasOlder.value = page.ready.length > 0;
        hasNewer.value = page.hasNewer;
        store.completeMessages(page.ready, source);
        opened(hit);
      },
    );
  }
  // Compared one by one: every message changes the record of its conversation, from which these are taken.
  watch(
    (["conversationId", "source", "hit", "searched"] as const).map((part) => () => wanted()[part]),
    () => open(),
    { immediate: true },
  );
  onScopeDispose(turns.end);

  /** One page at a time, because each begins where the last one has ended. */
  async function load(end: "older" | "newer"): Promise<void> {
    const { conversationId, source, searched } = wanted();
    const isNew = end === "newer";
    const count = pageSize(source);
    failedEnd.value = undefined;
    await turns.take(
      async () => {
        const firstMessageId = messages.value.at(isNew ? -1 : 0)?.messageId;
        const records = await (searched
          ? searched(firstMessageId).catch(() => undefined)
          : getConversationMessages(conversationId, { firstMessageId, count, isNew }));
        return records && madeReady(records);
      },
      (page) => {
        if (!page) {
          failedEnd.value = end;
          return;
        }
        const known = new Set(messages.value.map(({ messageId }) => messageId));
        const added = page.filter(({ messageId }) => !known.has(messageId));
        messages.value = isNew ? [...messages.value, ...added] : [...added, ...messages.value];
        if (isNew) hasNewer.value = page.length >= count;
        else hasOlder.value = page.length > 0;
        store.completeMessages(added, source);
      },
    );
  }

  /** Shortens the list while its newest messages are in sight. */
  function keepNewest(count: number): void {
    if (messages.value.length <= count) return;
    messages.value = messages.value.slice(-count);
    hasOlder.value = true;
  }

  // What happens meanwhile

  /** Whether the message directly follows the listed ones. */
  function joins({ sequence }: PastMessage): boolean {
    const [first, last] = [messages.value[0], messages.value.at(-1)];
    if (!first || !last) return true;
    return (!hasOlder.value || sequence >= first.sequence) && (!hasNewer.value || sequence <= last.sequence);
  }

  /** Adds or replaces pushed messages. An upload may get another place when it ends. */
  function take(news: PastMessage[], isAdding: boolean): void {
    const listed = new Map(messages.value.map((message) => [message.messageId, message]));
    for (const message of news) {
      // A search does not find what was recalled.
      if (wanted().searched && isRevoke(message)) listed.delete(message.messageId);
      const known = listed.get(message.messageId);
      if (known ? isOutdated(message, known) : !isAdding) continue;
      if (joins(message)) listed.set(message.messageId, { ...known, ...message });
      else listed.delete(message.messageId);
    }
    messages.value = [...listed.values()].sort((a, b) => a.sequence - b.sequence);
  }

  function follow(records: PageMessage[], isAdding = false): void {
    const { conversationId, source, searched } = wanted();
    const own = records.filter((record) => record.conversationId === conversationId);
    if (own.length === 0) return;
    turns.take(
      () => madeReady(own),
      (news) => {
        take(news, isAdding && !searched);
        store.completeMessages(news, source);
      },
    );
  }

  /** The push only says that these messages have changed, so they are read again. */
  async function reread(ids: MessageId[]): Promise<void> {
    const listed = messages.value.filter(({ messageId }) => ids.includes(messageId));
    if (listed.length > 0) follow(await getMessagesByIds(listed.map(({ messageId }) => messageId)));
  }

  const inTurn = (act: () => void) => void turns.take(async () => {}, act);

  function remove(ids: MessageId[]): void {
    const left = messages.value.filter(({ messageId }) => !ids.includes(messageId));
    if (left.length < messages.value.length) messages.value = left;
  }

  usePushes(({ eventName, eventData }) => {
    if (eventName === "message/sendEnd" || eventName === "message/receiveEnd") follow(eventData.messages, true);
    if (eventName === "message/sendFailed" || eventName === "message/didRevoked") follow(eventData.messages);
    if (eventName === "message/changeMessageState") reread(eventData.messageIdList);
    // A page that was requested before the deletion may still contain the message.
    if (eventName === "message/didDelete") inTurn(() => remove(eventData.messageIds));
    if (eventName === "conversation/batchMessagesDidDelete" && eventData.conversationId === wanted().conversationId) {
      inTurn(() => remove(messages.value.map(({ messageId }) => messageId)));
    }
  });

  function rewrite(change: Rewrite): boolean {
    const next = messages.value.flatMap((message) => change(message) ?? []);
    const isSame = next.length === messages.value.length && next.every((message, at) => message === messages.value[at]);
    if (!isSame) messages.value = next;
    return !isSame;
  }
  onScopeDispose(
    followRewrites({
      get source() {
        return wanted().source;
      },
      rewrite,
    }),
  );

  return {
    messages,
    hasOlder: readonly(hasOlder),
    hasNewer: readonly(hasNewer),
    opening: readonly(opening),
    failedEnd: readonly(failedEnd),
    open: () => open(),
    openNewest: () => open({ ...wanted(), hit: undefined }),
    load,
    keepNewest,
  };
}

async function firstPage({ conversationId, source, hit, searched }: Wanted): Promise<Page | undefined> {
  if (searched) return { records: await searched(undefined), hasNewer: false };
  const count = pageSize(source);
  if (!hit) {
    const records = await getConversationMessages(conversationId, { count });
    return records && { records, hasNewer: false };
  }
  const [older, found, newer] = await Promise.all([
    getConversationMessages(conversationId, { firstMessageId: hit, count }),
    getMessagesByIds([hit]),
    getConversationMessages(conversationId, { firstMessageId: hit, count, isNew: true }),
  ]);
  return older && newer && { records: [...older, ...found, ...newer], hasNewer: newer.length >= count };
}
