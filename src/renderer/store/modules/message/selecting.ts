import { computed, ref, shallowRef, watch } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageEntry } from "./messageList.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { MessageState } from "./state.ts";

interface Clicked {
  scene: number;
  msg: PageMessage;
}

interface MessageTips {
  msg: PageMessage;
  type: string;
  msgStr: string;
}

/** Several messages are picked to do something with all of them. */
export function selectingActions(state: MessageState, messages: OpenMessages) {
  const showMultiSelectCheckbox = ref(false);
  /** Those that were clicked last, with the kind of list in which they stand. */
  const clickOnMessage = shallowRef<readonly Clicked[]>([]);
  /** Shown at a message after something was done with it. */
  const messageTips = shallowRef<MessageTips>();
  const multiSelectedMessages = computed(() => messages.currMessages.value.filter(({ isChecked }) => isChecked));

  function setShowMultiSelectCheckbox(isShown: boolean): void {
    showMultiSelectCheckbox.value = isShown;
    if (isShown) return;
    messages.UPDATE_MSG_KVS(multiSelectedMessages.value.map(({ uniqid }) => ({ uniqid, kvs: { isChecked: false } })));
  }

  watch(
    () => state.currentConversationId,
    () => {
      setShowMultiSelectCheckbox(false);
      clickOnMessage.value = [];
      messageTips.value = undefined;
    },
    { flush: "sync" },
  );

  return {
    showMultiSelectCheckbox: computed(() => showMultiSelectCheckbox.value),
    multiSelectedMessages,
    clickOnMessage: computed(() => clickOnMessage.value),
    setOnClickMessage(clicked: Clicked | Clicked[] = []): void {
      clickOnMessage.value = [clicked].flat();
    },
    messageTips: computed(() => messageTips.value),
    setFavoriteMsg(tips?: MessageTips): void {
      messageTips.value = tips;
    },
    setShowMultiSelectCheckbox,
    setMessageItemChecked({ uniqid }: MessageEntry, isChecked: boolean): void {
      messages.UPDATE_MSG_KVS([{ uniqid, kvs: { isChecked } }]);
    },
  };
}
