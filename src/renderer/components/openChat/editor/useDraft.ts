import { onScopeDispose, ref, watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { asLines, isBlank } from "../../../lib/content/content.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Box } from "./box.ts";

/** The box holds what belongs to the open conversation. It is kept with each letter, whatever happens to the program. */
export function useDraft(box: () => Box | undefined, conversationId: () => ConversationId) {
  const store = useMessage();
  const needConfirmMsg = ref(false);
  const isEmpty = ref(true);
  /** Whose text stands in the box. A word that is being composed still belongs to the conversation that was left. */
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

  /** What stands in the box is on its way. */
  function drop(): void {
    needConfirmMsg.value = false;
    isEmpty.value = true;
    store.updateConversationDraft(shownId, { content: { ops: [] }, needConfirmMsg: false });
  }

  function askForReceipt(isWanted: boolean): void {
    needConfirmMsg.value = isWanted;
    keep();
  }

  /** A conversation with a new draft goes to the top of the list once it is left. */
  function leave(): void {
    // One that has just been taken out of the list would come back.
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
      // An input method that is at work would lose its place.
      box()?.whenAtRest(() => {
        if (box()?.isEmpty()) box()?.write(given.content);
        else box()?.prepend(asLines(given.content));
        askForReceipt(needConfirmMsg.value || given.needConfirmMsg);
      });
    },
    { flush: "sync" },
  );
  watch(() => store.draftsRestored, load);
  // A chat may be open in two windows. What is written in one of them shows in both.
  watch(
    () => store.draftElsewhere,
    (changed) => {
      if (changed?.conversationId === shownId && !store.winIsFocused) load();
    },
  );
  onScopeDispose(leave);

  return { needConfirmMsg, isEmpty, askForReceipt, load, keep, drop };
}
