import { readonly, ref, shallowRef, watch } from "vue";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { getConversationMessages, getMessagesByIds } from "../../../lib/messageTool/messages.ts";
import { processMessages } from "../../../lib/messageTool/processing.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { createTurns } from "../../../store/modules/message/turns.ts";
import { currentViewer } from "../../../store/viewer.ts";

export type PastMessage = PageMessage & { uniqid: string };

/** Hits instead of what is in the conversation: the newest ones, then those before the one that is named. */
export type Searched = (before: MessageId | undefined) => Promise<PageMessage[]>;

interface Wanted {
  conversationId: ConversationId;
  source: MessageSource;
  /** Among its neighbours, not the newest messages. */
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

/** Past messages, the oldest first, as far as somebody has read on from where they began. */
export function usePastMessages(wanted: () => Wanted, opened: (hit: MessageId | undefined) => void) {
  const store = useMessage();
  const turns = createTurns();
  const messages = shallowRef<readonly PastMessage[]>([]);
  const hasOlder = ref(false);
  const hasNewer = ref(false);
  const opening = ref<"running" | "done" | "failed">("running");
  /** Where reading on has failed. */
  const failedEnd = ref<"older" | "newer">();
  let listedId: ConversationId | undefined;

  async function madeReady(records: PageMessage[], source: MessageSource): Promise<PastMessage[]> {
    return (await processMessages(records, currentViewer(), { source })) as PastMessage[];
  }

  /** Whatever was on its way for something else is dropped. */
  async function open(asked: Wanted = wanted()): Promise<void> {
    const { conversationId, source, hit } = asked;
    turns.end();
    turns.begin();
    if (listedId !== conversationId) messages.value = [];
    listedId = conversationId;
    opening.value = "running";
    failedEnd.value = undefined;
    await turns.take(
      async () => {
        const page = await firstPage(asked).catch(() => undefined);
        return page && { ...page, ready: await madeReady(page.records, source) };
      },
      (page) => {
        opening.value = page ? "done" : "failed";
        if (!page) return;
        messages.value = page.ready;
        hasOlder.value = page.ready.length > 0;
        hasNewer.value = page.hasNewer;
        store.completeMessages(page.ready, source);
        opened(hit);
      },
    );
  }
  watch(
    () => Object.values(wanted()),
    () => open(),
    { immediate: true },
  );

  const openNewest = () => open({ ...wanted(), hit: undefined });

  /** One page after the other: each begins where the one before has ended. */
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
        return records && madeReady(records, source);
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

  return {
    messages,
    hasOlder: readonly(hasOlder),
    hasNewer: readonly(hasNewer),
    opening: readonly(opening),
    failedEnd: readonly(failedEnd),
    open: () => open(),
    openNewest,
    load,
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
