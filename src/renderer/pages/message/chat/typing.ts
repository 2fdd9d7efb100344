/*
 * Gives a text for what the other person of the open single chat is doing. The status has two
 * sources, a request whenever the open conversation changes and pushes in between, and both write
 * the same ref. Call it inside an effect scope, because the push listener is removed when that
 * scope ends.
 */
import { computed, onScopeDispose, ref, watch } from "vue";
import { ipcBridge } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import { isMvNotiConv, isSingleConversation } from "../../../lib/conversation/rules.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";

/**
 * Functions, so that t runs when a text is needed and not once while the module loads.
 */
const texts = { 0: () => "", 1: () => t("对方正在输入..."), 2: () => t("对方正在讲话...") };

/** What the other person of a single chat is doing. Empty when they do nothing. */
export function useTyping() {
  const store = useMessage();
  const { request, onPush, removePushListener } = new ipcBridge();
  const status = ref<keyof typeof texts>(0);

  async function ask(): Promise<void> {
    // Reset before anything is awaited, or the former chat's text would stay until the answer, and
    // for good in a group.
    status.value = 0;
    const conversation = store.currentConversation;
    if (!conversation || !isSingleConversation(conversation) || isMvNotiConv(conversation)) return;
    const { conversationId } = conversation;
    const { code, data } = await request("conversation/getMemberTypingStatusInConversation", { conversationId });
    // Another chat may have been opened during the request, and a late answer must not be shown
    // there.
    if (code === 0 && store.currentConversationId === conversationId) {
      status.value = data.userTypeStatus[0]?.typeStatus ?? 0;
    }
  }

  function hear({ eventName, eventData }: AnyPush): void {
    if (eventName !== "conversation/memberTypingStatusDidChange") return;
    const conversation = store.currentConversation;
    if (eventData.conversationId !== conversation?.conversationId || !isSingleConversation(conversation)) return;
    status.value = eventData.typeStatus;
  }

  watch(() => store.currentConversationId, ask, { immediate: true });
  onPush(hear);
  onScopeDispose(() => removePushListener(hear));
  return computed(() => texts[status.value]());
}
