import { computed, onMounted, ref } from "vue";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import {
  isExternalConv,
  isGroupConversation,
  isSelfConversation,
  isSingleConversation,
} from "../../../lib/conversation/rules.ts";
import { useWindowMessage } from "../../../lib/listening.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { getWith } from "../../../lib/userSetting.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useUser } from "../../../store/modules/User.ts";

/** Settings of the person and the organisation that concern the text box. */
export function useSettings() {
  const store = useMessage();
  const user = useUser();
  const sendsWithControl = ref(false);
  const hasReceipts = ref(false);

  const takeSendKey = (key: unknown) => {
    sendsWithControl.value = key === "2";
  };
  useWindowMessage("changedSendMsgKey", takeSendKey);

  onMounted(async () => {
    takeSendKey(await getWith("sendMessageKey"));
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

  return { sendsWithControl, isReceiptOffered };
}
