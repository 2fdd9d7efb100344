import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { isExternalConv, isGroupConversation, isSelfConversation } from "../../../lib/conversation/rules.ts";
import { isSending, isShowSendFailedBtn } from "../../../lib/message/state.ts";

/** How many have read a message: a number stands for some of a group. Nothing when nobody was asked to say. */
export function receiptOf(
  message: PageMessage,
  conversation: ConversationRecord,
): "nobody" | "everybody" | number | undefined {
  const { isSelf, sender, readCount, unreadCount, isReadMode, isEnterNeedReadMode, isReceipt } = message;
  const asks = isReadMode || isEnterNeedReadMode || isReceipt;
  if (!isSelf || !asks || isSending(message) || isShowSendFailedBtn(message)) return undefined;
  if (isSelfConversation(conversation, sender) || isExternalConv(conversation)) return undefined;
  if (!unreadCount) return readCount ? "everybody" : undefined;
  return readCount && isGroupConversation(conversation) ? readCount : "nobody";
}
