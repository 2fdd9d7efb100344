import type { ConversationRecord, TemplateConversation } from "../../../bridge/conversation.ts";
import { conversation_cache } from "../conversationCache.ts";
import { t } from "../translator.ts";
import { userPool } from "../userPool.ts";
import { lastMessageCache } from "./lastMessages.ts";
import { isExternalConv, isOutterConv } from "./rules.ts";
import { inConversation, type NameOrder, userShowName } from "./userNames.ts";

/** The number of unread messages. Conversations with other companies count only while their folder can be opened. */
export function calcUnreadCountFromConversations(
  conversations: TemplateConversation[],
  hasExternalService: boolean,
): number {
  const countsExternal = hasExternalService && conversations.some(isOutterConv);
  return conversations
    .filter((conversation) => countOf(conversation) > 0)
    .filter((conversation) => !isOutterConv(conversation) && (countsExternal || !isExternalConv(conversation)))
    .reduce((total, conversation) => total + countOf(conversation), 0);
}

type Counted = Pick<TemplateConversation, "unreadCount" | "isBlocked" | "mentionCount">;

/** How many new messages a conversation calls for. In a muted one only mentions do. */
export function countOf({ unreadCount, isBlocked, mentionCount = 0 }: Counted): number {
  return isBlocked ? Math.min(unreadCount, mentionCount) : unreadCount;
}

/** Whether the row has red marks that are removed when it is opened. */
export function needClearAllRedPoint(conversation: ConversationRecord): boolean {
  const { inviteMsgCount, hasAtMe, hasAtAll, hasRecieptMessage } = conversation;
  return inviteMsgCount > 0 || isHasVipMsg(conversation) || hasAtMe || hasAtAll || hasRecieptMessage;
}

export function isHasVipMsg({ vipInfos, importantUsers }: ConversationRecord): boolean {
  return Boolean(vipInfos?.length || importantUsers?.length);
}

/** Adds the marks for important contacts who have written to the record. */
export async function processConvVipInfo(conversation: ConversationRecord, order: NameOrder): Promise<string[]> {
  const source = writtenIn(conversation);
  const users = await userPool.getsByUserIdArr(source.importantUsers ?? [], { arraytype: true, needAvatar: false });
  // Only one name, to leave room for the message.
  const shown = { conversation: source, plain: true };
  const names = users.map((user) => userShowName(inConversation(user, source), order, shown));
  const marks = names.map((name) => t("[{a}的消息]", { a: name }));
  conversation.vipInfos = marks.length > 0 ? marks : null;
  return marks;
}

/** The conversation whose message a folder shows, with its marks. */
function writtenIn(conversation: ConversationRecord): ConversationRecord {
  if (!isOutterConv(conversation)) return conversation;
  const newest = lastMessageCache.get(conversation.conversationId);
  return (newest && conversation_cache.getConv(newest.conversationId)) ?? conversation;
}
