import { computed, onMounted, ref } from "vue";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import {
  isExternalConv,
  isGroupConversation,
  isSelfConversation,
  isSingleConversation,
} from "../../../lib/conversation/rules.ts";
import { loadSendKey } from "../../../lib/sendKey.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";

/** Settings of the organisation that concern the text box. */
export function useSettings() {
  const store = useMessage();
  const user = useUser();
  const hasReceipts = ref(false);

  onMounted(async () => {
    loadSendKey(); // a window in reserve has read it long ago
    hasReceipts.value = Boolean(await getSwitch(FeatureSwitchKey.messageReceipt));
  });

  /** Read receipts can only be requested from colleagues, and only where not every message has one. */
  const isReceiptOffered = computed(() => {
    const conversation = store.currentConversation;
    const { userId } = user.currUserInfo;
    if (!hasReceipts.value || store.isReadReceiptMode || !userId || isExternalConv(conversation)) return false;
    if (isGroupConversation(conversation)) return true;
    return isSingleConversation(conversation) && !isSelfConversation(conversation, userId);
  });

  return { isReceiptOffered };
}
