import { computed, ref, watch } from "vue";
import { request } from "../../../../bridge/ipcBridge.ts";
import { isMvNotiConv, isSingleConversation } from "../../../lib/conversation/rules.ts";
import { usePushes } from "../../../lib/listening.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";

const texts: Record<number, () => string> = {
  0: () => "",
  1: () => t("对方正在输入..."),
  2: () => t("对方正在讲话..."),
};

/** What the other person of a single conversation is doing. Empty when they do nothing. */
export function useTyping() {
  const store = useMessage();
  const status = ref(0);
  const chatId = computed(() => {
    const conversation = store.currentConversation;
    const isWithPerson = isSingleConversation(conversation) && !isMvNotiConv(conversation);
    return isWithPerson && !store.showMultiSelectCheckbox ? conversation?.conversationId : undefined;
  });

  /** Counts the pushes, because one that comes during a request is newer than its answer. */
  let news = 0;

  /** A received message ends the writing, in case the push about that was lost. */
  watch(
    [chatId, () => store.currentConversation?.lastMessageId],
    async ([conversationId]) => {
      status.value = 0;
      const known = ++news;
      if (!conversationId) return;
      const { code, data } = await request("conversation/getMemberTypingStatusInConversation", { conversationId });
      if (code === 0 && news === known) status.value = data.userTypeStatus[0]?.typeStatus ?? 0;
    },
    { immediate: true },
  );

  usePushes(({ eventName, eventData }) => {
    if (eventName !== "conversation/memberTypingStatusDidChange") return;
    news++;
    if (eventData.conversationId !== chatId.value) status.value = 0;
    else if (eventData.typeStatus in texts) status.value = eventData.typeStatus;
  });

  return computed(() => texts[status.value]?.() ?? "");
}
