import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { isExternalConv, isGroupConversation, isSelfConversation } from "../../../lib/conversation/rules.ts";
import { isSending, isShowSendFailedBtn } from "../../../lib/message/state.ts";

/** Who has read a message. A number is shown for a part of a group, and "reader" if the viewer has to confirm it. */
export type Receipt = "nobody" | "everybody" | "reader" | number;

/** Nothing unless the message asks for a receipt. */
export function receiptOf(
  message: PageMessage,
  conversation: ConversationRecord,
  /** The organisation requests receipts for all messages. */
  isReadReceiptMode: boolean,
): Receipt | undefined {
  const { isSelf, sender, readCount, unreadCount, isReadMode, isEnterNeedReadMode, isReceipt } = message;
  if (readCount === undefined || unreadCount === undefined || isExternalConv(conversation)) return undefined;
  if (isSending(message) || isShowSendFailedBtn(message)) return undefined;
  if (!isSelf) return isEnterNeedReadMode && !isReadMode && !isReadReceiptMode ? "reader" : undefined;
  if (!(isReadMode || isEnterNeedReadMode || isReceipt) || isSelfConversation(conversation, sender)) return undefined;
  if (!unreadCount) return readCount ? "everybody" : undefined;
  return readCount && isGroupConversation(conversation) ? readCount : "nobody";
}

export const POPUP_SIZE = { width: 320, height: 440 };
const TO_MARK = 15;
const TO_EDGE = 10;

/** The place of the list of readers: left of the mark and inside the window. `arrow` is the distance from its top. */
export function popupPlace(mark: Pick<DOMRect, "left" | "top" | "height">, windowHeight: number) {
  const middle = mark.top + mark.height / 2;
  const top = Math.max(TO_EDGE, Math.min(middle - POPUP_SIZE.height / 2, windowHeight - POPUP_SIZE.height - TO_EDGE));
  return { left: Math.max(TO_EDGE, mark.left - POPUP_SIZE.width - TO_MARK), top, arrow: middle - top };
}
