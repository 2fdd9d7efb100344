import { onScopeDispose, watch } from "vue";
import { request } from "../../../../bridge/ipcBridge.ts";
import { isMvNotiConv, isSingleConversation } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { useMessage } from "../../../store/modules/Message.ts";

const [ENTERED, LEFT, BEGUN, STOPPED] = [0, 1, 2, 3] as const;
const REPORTED_EVERY_MS = 1000;
/** A conversation that is open for a shorter time is not reported. */
const STAYS_AFTER_MS = 500;

/** Tells the other person of a single conversation that somebody is writing to them. */
export function useTypingReport() {
  const store = useMessage();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let reportedAt = Number.NEGATIVE_INFINITY;

  function report(conversationTypingStatus: 0 | 1 | 2 | 3, id = store.currentConversationId): void {
    const conversation = id && conversation_cache.getConv(id);
    if (!conversation || !isSingleConversation(conversation) || isMvNotiConv(conversation)) return;
    request("conversation/setTypingConversationStatus", {
      conversationId: conversation.conversationId,
      conversationTypingStatus,
    });
  }

  watch(
    () => store.currentConversationId,
    (_, left) => {
      if (left) report(LEFT, left);
      reportedAt = Number.NEGATIVE_INFINITY;
      clearTimeout(timer);
      timer = setTimeout(() => report(ENTERED), STAYS_AFTER_MS);
    },
    { immediate: true },
  );
  onScopeDispose(() => {
    clearTimeout(timer);
    report(LEFT);
  });

  return (isBlank: boolean): void => {
    // Cancels the report that the conversation is open, which the one about writing replaces.
    clearTimeout(timer);
    if (isBlank) {
      reportedAt = Number.NEGATIVE_INFINITY;
      report(STOPPED);
    } else if (performance.now() - reportedAt >= REPORTED_EVERY_MS) {
      reportedAt = performance.now();
      report(BEGUN);
    }
  };
}
