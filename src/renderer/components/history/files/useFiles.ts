import { onScopeDispose, ref, shallowRef, watch } from "vue";
import type { AnyPush, ArgsOf } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { useBus, usePushes, useShownAgain } from "../../../lib/listening.ts";
import { error } from "../../../lib/log.ts";
import { hasFile } from "../../../lib/message/files.ts";
import { isNotaroMsg } from "../../../lib/message/kinds.ts";
import { downloadMsg } from "../../../store/fileActions.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { followRewrites, type Rewrite } from "../../../store/modules/message/historyLists.ts";
import { createTurns } from "../../../store/modules/message/turns.ts";

/** The filters and the order of the list. */
export type Question = Omit<
  ArgsOf<"message/getConversationFilesByMatchConditions">,
  "requestKey" | "pageIndex" | "pageCount"
>;

/**
 * The files of a conversation in the engine's order, page by page. When a file is added or removed, the listed pages
 * are read again, because only the engine knows its place. Without a question nothing is read.
 */
export function useFiles(question: () => Question | undefined, pageCount: number, source: MessageSource) {
  const store = useMessage();
  const turns = createTurns();
  const files = shallowRef<readonly PageMessage[]>([]);
  const state = ref<"reading" | "failed" | "read">("reading");
  const hasAll = ref(false);
  /** Counted up when the answer to another question is listed. */
  const listing = ref(0);

  let asked: Question | undefined;
  let requestKey = "";
  let pages = 1;
  let isRenewing = false;
  /** Whether the listed files answer the current question. */
  let isAnswered = false;

  async function read(pageIndex: number, count: number): Promise<PageMessage[] | undefined> {
    state.value = "reading";
    const page = { requestKey, pageIndex, pageCount: count };
    try {
      return await store.ipcGetConversationFilesByMatchConditions({ ...asked!, ...page }, files.value);
    } catch (fault) {
      error(`[files] ${fault}`);
      return undefined;
    }
  }

  async function renew(): Promise<void> {
    if (isRenewing) return;
    isRenewing = true;
    await turns.take(
      () => {
        isRenewing = false; // later changes may be missing in the answer
        return read(1, (pages + 1) * pageCount);
      },
      (found) => {
        state.value = found ? "read" : "failed";
        if (!found) {
          if (!isAnswered) files.value = [];
          return;
        }
        // New files push others to the next page. These stay listed, because they may be in sight.
        const last = isAnswered ? files.value.at(-1)?.messageId : undefined;
        const place = found.findIndex(({ messageId }) => messageId === last);
        pages = Math.max(pages, Math.ceil((place + 1) / pageCount));
        files.value = found.slice(0, pages * pageCount);
        if (!isAnswered) listing.value += 1;
        isAnswered = true;
        hasAll.value = found.length < pages * pageCount;
      },
    );
  }

  async function more(): Promise<void> {
    await turns.take(
      () => read(pages + 1, pageCount),
      (page) => {
        state.value = page ? "read" : "failed";
        if (!page) return;
        pages += 1;
        hasAll.value = page.length === 0;
        const listed = new Set(files.value.map(({ messageId }) => messageId));
        files.value = [...files.value, ...page.filter(({ messageId }) => !listed.has(messageId))];
      },
    );
  }

  function begin(): void {
    turns.end();
    isRenewing = false;
    const next = question();
    if (!next) return;
    // If the question is the same as before, the list stays.
    if (JSON.stringify(next) !== JSON.stringify(asked)) {
      if (next.conversationId !== asked?.conversationId) files.value = [];
      asked = next;
      requestKey = String(Math.floor(Date.now() / 1000) * 1000);
      pages = 1;
      isAnswered = false;
      hasAll.value = false;
    }
    turns.begin();
    renew();
  }
  watch(() => JSON.stringify(question()), begin, { immediate: true });
  onScopeDispose(turns.end);

  /** A page that was requested before the deletion may still contain the file. */
  const mayBeListed = (id: string) =>
    state.value === "reading" || files.value.some(({ messageId }) => messageId === id);

  function concerns({ eventName, eventData }: AnyPush): boolean {
    const isHere = ({ conversationId }: { conversationId: string }) => conversationId === asked?.conversationId;
    switch (eventName) {
      case "message/receiveEnd":
      case "message/sendEnd":
        return (eventData.messages as PageMessage[]).some(
          (message) => isHere(message) && (hasFile(message) || isNotaroMsg(message)),
        );
      case "message/didRevoked":
        return eventData.messages.some(({ messageId }) => mayBeListed(messageId));
      case "message/didDelete":
        return eventData.messageIds.some(mayBeListed);
      case "conversation/batchMessagesDidDelete":
        return isHere(eventData);
      default:
        return false;
    }
  }

  usePushes((push) => {
    if (concerns(push)) renew();
  });
  useShownAgain(renew);

  function rewrite(change: Rewrite): boolean {
    const next = files.value.flatMap((file) => change(file) ?? []);
    const isSame = next.length === files.value.length && next.every((file, at) => file === files.value[at]);
    if (!isSame) files.value = next;
    return !isSame;
  }
  onScopeDispose(followRewrites({ source, rewrite }));

  /** The safety check has found something in a file that was fetched: the person is told, and asked. */
  useBus("downloadMessageCheckFileResult", (id) => {
    const message = files.value.find(({ messageId }) => messageId === id);
    if (message?.checkFileResultType) downloadMsg({ message, source });
  });

  return { files, state, hasAll, listing, more, renew };
}
