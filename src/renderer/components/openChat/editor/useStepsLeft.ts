/*
 * A watcher empties the shared list stepsLeft and hands its steps, one by one, to insertSoon
 * together with the id of their chat.
 */
import { watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { sendDraft } from "../../../store/switching/addingToChat.ts";
import { type Step, stepsLeft } from "../../../store/switching/writingAhead.ts";
import { readPasted } from "./clipboard.ts";
import type { useAttachments } from "./useAttachments.ts";
import type { InsertSoon } from "./useInsertions.ts";

/** Does in its order what somebody has done for a chat and left before that was open. Any text box can. */
export function useStepsLeft(insertSoon: InsertSoon, attachments: ReturnType<typeof useAttachments>): void {
  function take(step: Step, into: ConversationId): void {
    insertSoon(() => {
      if ("words" in step) return step.words ? [{ insert: step.words }] : [];
      const pasted = readPasted(step.pasted, conversation_cache.peekConv(into), attachments);
      return typeof pasted === "function" ? pasted() : pasted;
    }, into);
    // Sending is queued as a step of its own that inserts nothing, so that it follows the words it
    // has to send.
    if ("words" in step && step.isEnded) {
      insertSoon(() => {
        sendDraft(into);
        return [];
      }, into);
    }
  }

  watch(
    stepsLeft,
    (left) => {
      if (left.length === 0) return;
      // Emptied before the steps are taken, so that none is inserted twice. This triggers the
      // watcher again, which returns at the empty list.
      stepsLeft.value = [];
      for (const { steps, id } of left) for (const step of steps) take(step, id);
    },
    { immediate: true, flush: "post" },
  );
}
