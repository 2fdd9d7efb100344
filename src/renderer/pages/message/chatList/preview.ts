import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { GroupEvent } from "../../../../bridge/pageMessage.ts";
import type { LastMessage } from "../../../lib/conversation/lastMessages.ts";
import { isCaboraNotificationConversation, isOutterConv } from "../../../lib/conversation/rules.ts";
import { isDocPermissionApplyCardMsg } from "../../../lib/message/kinds.ts";
import { t } from "../../../lib/translator.ts";

export interface RowState {
  conversation: ConversationRecord;
  lastMessage?: LastMessage;
  draft: string;
  /** The text of the last message that could not be sent. */
  unsent?: string;
  /** One mark for each important contact who has written. */
  importantMarks: readonly string[];
  isOpen: boolean;
  /** Its newest messages are in sight, and none calls that was not. */
  isRead: boolean;
  /** The cloud service is not authorised, so the folder of other companies cannot be opened. */
  isLocked: boolean;
}

/** The second line of a row. */
export interface Preview {
  /** Shown in red, before the text. */
  marks: string[];
  text: string;
  isUnheard: boolean;
  status: "sending" | "sendFail" | "";
}

interface Speakers {
  nameOf(id: UserId): string;
  sentenceOf(event: GroupEvent): string;
}

export function previewOf(state: RowState, me: UserId | undefined, speakers: Speakers): Preview {
  const { conversation, lastMessage, isRead, isOpen, isLocked } = state;
  const nothing = { marks: [], text: "", isUnheard: false, status: "" } as const;
  if (isLocked) return { ...nothing, marks: [], text: t("授权以使用外部聊天") };

  const draft = isOpen || isOutterConv(conversation) ? "" : state.draft;
  const marks = isRead ? [] : marksOf(state);
  const draftMark = draft ? [t("[草稿]")] : [];
  if (state.unsent) return { ...nothing, marks: [...marks, t("[未发送]")], text: state.unsent };
  if (draft && marks.length === 0) return { ...nothing, marks: draftMark, text: draft };
  return { ...spoken(lastMessage, me, speakers), marks: [...marks, ...draftMark] };
}

function marksOf({ conversation, lastMessage, importantMarks, isOpen }: RowState): string[] {
  const { conversationId, unreadCount, hasRecieptMessage, hasAtMe, hasAtAll, inviteMsgCount } = conversation;
  const { mentionIds = [], receiptIds = [] } = conversation;
  const isUnread = unreadCount > 0;
  // Whoever has seen newer messages is called on, until they have seen that one.
  const isMentioned = isUnread || mentionIds.length > 0;
  const isApplication =
    isUnread && isCaboraNotificationConversation(conversationId) && isDocPermissionApplyCardMsg(lastMessage);
  const invitations = isOutterConv(conversation) ? t("[进群申请]") : t("[{a}条进群申请]", { a: inviteMsgCount });
  return [
    ...(isUnread ? importantMarks : []),
    ...(inviteMsgCount > 0 && !isOpen ? [invitations] : []),
    ...((isUnread || receiptIds.length > 0) && hasRecieptMessage ? [t("[回执消息]")] : []),
    ...(isMentioned && hasAtMe ? [t("[有人@我]")] : []),
    ...(isMentioned && hasAtAll ? [t("[@所有人]")] : []),
    ...(isApplication ? [t("[权限申请]")] : []),
  ];
}

/** The last message, with its sender. */
function spoken(
  message: LastMessage | undefined,
  me: UserId | undefined,
  { nameOf, sentenceOf }: Speakers,
): Omit<Preview, "marks"> {
  if (!message) return { text: "", isUnheard: false, status: "" };
  const { sender, sendStatus, lastMessageText } = message;
  const { text = "", userid, showConvName = "", showInviteControlMessage, msg, isUnheard = false } = lastMessageText;
  const hasFailed = sendStatus === "sendFail" && sender === me;
  return {
    text: showConvName + (userid ? nameOf(userid) : "") + (showInviteControlMessage && msg ? sentenceOf(msg) : text),
    isUnheard,
    status: sendStatus === "sending" || hasFailed ? sendStatus : "",
  };
}
