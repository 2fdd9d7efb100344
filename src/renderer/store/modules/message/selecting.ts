import { computed, ref, watch } from "vue";
import type { MessageEntry } from "./messageList.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { MessageState } from "./state.ts";

/** Several messages are picked to do something with all of them. */
export function selectingActions(state: MessageState, messages: OpenMessages) {
  const showMultiSelectCheckbox = ref(false);
  const multiSelectedMessages = computed(() => messages.currMessages.value.filter(({ isChecked }) => isChecked));

  function setShowMultiSelectCheckbox(isShown: boolean): void {
    showMultiSelectCheckbox.value = isShown;
    if (isShown) return;
    messages.UPDATE_MSG_KVS(multiSelectedMessages.value.map(({ uniqid }) => ({ uniqid, kvs: { isChecked: false } })));
  }

  watch(
    () => state.currentConversationId,
    () => setShowMultiSelectCheckbox(false),
    { flush: "sync" },
  );

  return {
    showMultiSelectCheckbox: computed(() => showMultiSelectCheckbox.value),
    multiSelectedMessages,
    setShowMultiSelectCheckbox,
    setMessageItemChecked({ uniqid }: MessageEntry, isChecked: boolean): void {
      messages.UPDATE_MSG_KVS([{ uniqid, kvs: { isChecked } }]);
    },
  };
}
