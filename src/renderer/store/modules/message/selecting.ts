import { computed, ref, shallowReactive, shallowRef, watch } from "vue";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { messageSort } from "../../../lib/message/order.ts";
import { isSelectable } from "../../../lib/message/selectable.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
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

/** Selects several messages for a common action. */
export function selectingActions(state: MessageState, messages: Pick<OpenMessages, "currMessages">) {
  const showMultiSelectCheckbox = ref(false);
  /** The messages that were clicked last, with the kind of list in which they are. */
  const clickOnMessage = shallowRef<readonly Clicked[]>([]);
  /** A short text that is shown at a message after an action. */
  const messageTips = shallowRef<MessageTips>();
  /** The selected messages. They are kept here, because the list may not hold them any more. */
  const checked = shallowReactive(new Map<string, PageMessage>());

  /** In the order of the conversation. */
  const multiSelectedMessages = computed((): readonly PageMessage[] => {
    const listed = new Set(messages.currMessages.value.map(({ uniqid }) => uniqid));
    const latest = ([uniqid, kept]: [string, PageMessage]) =>
      (listed.has(uniqid) && message_cache.getMessage(uniqid)) || kept;
    return [...checked].map(latest).sort(messageSort);
  });

  function setShowMultiSelectCheckbox(isShown: boolean): void {
    showMultiSelectCheckbox.value = isShown;
    if (!isShown) checked.clear();
  }

  function setMessageItemChecked({ uniqid = "" }: { uniqid?: string }, isChecked: boolean): void {
    const message = isChecked && message_cache.getMessage(uniqid);
    // Actions on several messages need their files, so expired ones cannot be selected.
    if (message && isSelectable(message) && !message.isFileExpired) checked.set(uniqid, message);
    else checked.delete(uniqid);
  }

  /** Removes recalled and deleted messages from the selection. */
  function handleSelectionPush({ eventName, eventData }: AnyPush): void {
    const gone: readonly string[] =
      eventName === "message/didRevoked"
        ? eventData.messages.map(({ messageId }) => messageId)
        : eventName === "message/didDelete"
          ? eventData.messageIds
          : [];
    for (const [uniqid, { messageId }] of gone.length > 0 ? checked : []) {
      if (gone.includes(messageId)) checked.delete(uniqid);
    }
    const isCleared = eventName === "conversation/batchMessagesDidDelete";
    if (isCleared && eventData.conversationId === state.currentConversationId) checked.clear();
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
    isMessageChecked: (uniqid: string): boolean => checked.has(uniqid),
    clickOnMessage: computed(() => clickOnMessage.value),
    setOnClickMessage(clicked: Clicked | Clicked[] = []): void {
      clickOnMessage.value = [clicked].flat();
    },
    messageTips: computed(() => messageTips.value),
    setFavoriteMsg(tips?: MessageTips): void {
      messageTips.value = tips;
    },
    setShowMultiSelectCheckbox,
    setMessageItemChecked,
    handleSelectionPush,
  };
}
