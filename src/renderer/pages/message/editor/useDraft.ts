import { onScopeDispose, ref, watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { isBlank } from "../../../lib/content/content.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Box } from "./box.ts";

/** The box holds what belongs to the open conversation. It is kept with each letter, whatever happens to the program. */
export function useDraft(box: () => Box | undefined, conversationId: () => ConversationId) {
  const store = useMessage();
  const needConfirmMsg = ref(false);
  const isEmpty = ref(true);
  let isChanged = false;

  function load(): void {
    const draft = store.readDraft(conversationId());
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
    store.updateConversationDraft(conversationId(), { content, needConfirmMsg: needConfirmMsg.value });
  }

  function askForReceipt(isWanted: boolean): void {
    needConfirmMsg.value = isWanted;
    keep();
  }

  /** A conversation with a new draft goes to the top of the list once it is left. */
  function leave(id: ConversationId): void {
    if (!isChanged || isBlank(store.readDraft(id).content)) return;
    request("conversation/updateConversationTime", { conversationIds: [id] });
  }

  watch(
    conversationId,
    (_, left) => {
      leave(left);
      load();
    },
    { flush: "sync" },
  );
  watch(
    () => store.givenBack,
    (given) => {
      // An input method that is at work would lose its place.
      if (given?.conversationId === conversationId()) box()?.whenAtRest(load);
    },
  );
  onScopeDispose(() => leave(conversationId()));

  return { needConfirmMsg, isEmpty, askForReceipt, load, keep };
}
