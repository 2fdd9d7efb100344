import { onScopeDispose, ref, watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { asLines, type Content, isBlank } from "../../../lib/content/content.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Box } from "./box.ts";

/**
 * Keeps the draft of the open conversation in the text box. It is stored after each letter, so that nothing is lost if
 * the program ends.
 */
export function useDraft(box: () => Box | undefined, conversationId: () => ConversationId) {
  const store = useMessage();
  const needConfirmMsg = ref(false);
  const isEmpty = ref(true);
  /**
   * The conversation whose text is in the box. This can still be the previous one, until the word being composed is
   * finished.
   */
  let shownId = conversationId();
  let isChanged = false;

  function load(): void {
    shownId = conversationId();
    const draft = store.readDraft(shownId);
    needConfirmMsg.value = draft.needConfirmMsg;
    box()?.write(draft.content);
    isEmpty.value = box()?.isEmpty() ?? true;
    isChanged = false;
  }

  function keep(): void {
    const content = box()?.read();
    if (!content) return;
    isChanged = true;
    isEmpty.value = box()?.isEmpty() ?? true;
    store.updateConversationDraft(shownId, { content, needConfirmMsg: needConfirmMsg.value });
  }

  /** Deletes the draft of a message that is being sent, except for what was written after it. */
  function drop(rest: Content): void {
    needConfirmMsg.value = false;
    isEmpty.value = rest.ops.length === 0;
    store.updateConversationDraft(shownId, { content: rest, needConfirmMsg: false });
  }

  function askForReceipt(isWanted: boolean): void {
    needConfirmMsg.value = isWanted;
    keep();
  }

  /** Moves a conversation with a changed draft to the top of the list when it is left. */
  function leave(): void {
    // This would bring back a conversation that was just removed from the list.
    if (!isChanged || !store.entryOf(shownId) || isBlank(store.readDraft(shownId).content)) return;
    request("conversation/updateConversationTime", { conversationIds: [shownId] });
  }

  watch(conversationId, () => {
    box()?.endComposing();
    box()?.whenAtRest(() => {
      leave();
      load();
    });
  });
  watch(
    () => store.givenBack,
    (given) => {
      if (given?.conversationId !== shownId) return;
      // Writing into the box would break off the input method.
      box()?.whenAtRest(() => {
        if (box()?.isEmpty()) box()?.write(given.content);
        else box()?.prepend(asLines(given.content));
        askForReceipt(needConfirmMsg.value || given.needConfirmMsg);
      });
    },
    { flush: "sync" },
  );
  watch(() => store.draftsRestored, load);
  // A conversation can be open in two windows, which then show the same draft.
  watch(
    () => store.draftElsewhere,
    (changed) => {
      if (changed?.conversationId === shownId && (changed.isOfThisWindow || !store.winIsFocused)) load();
    },
    { flush: "sync" },
  );
  onScopeDispose(leave);

  return { needConfirmMsg, isEmpty, askForReceipt, load, keep, drop };
}
