import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { DataOf, ResultOf } from "../../../bridge/native.ts";
import { FILE_ASSISTANT, SERVICE_NOTIFICATIONS } from "../../../common/conversationKind.ts";
import { conversation_cache } from "../conversationCache.ts";
import { error } from "../log.ts";
import { requestInTime } from "../requestInTime.ts";
import { getConvName } from "./conversationNames.ts";

type Members = DataOf<"profile/getGroupMembersDisplayInfo">["users"];

/** In the order of the ids, in any state. Conversations that cannot be read are left out. */
export async function ipcGetConversationsByIds(conversationIds: ConversationId[]): Promise<ConversationRecord[]> {
  if (conversationIds.length === 0) return [];
  const { code, data } = await requestInTime("conversation/getConversations", { filterType: "ids", conversationIds });
  if (code !== 0) error(`[ipcGetConversationsByIds] ${code}`);
  return code === 0 ? data.conversations : [];
}

export async function ipcGetConversationById(id: ConversationId): Promise<ConversationRecord | undefined> {
  const [conversation] = await ipcGetConversationsByIds([id]);
  if (!conversation) error(`[getConversationById] not found conv by: ${id}`);
  return conversation;
}

/** Conversations of programs that are no applications of the workbench. */
function needsNoApp({ conversationId: id }: ConversationRecord, isForWorkbench: boolean): boolean {
  const isAssistant = id === FILE_ASSISTANT || id === SERVICE_NOTIFICATIONS;
  return id === "CALENDAR_ASSISTANT" || id.startsWith("Y") || (isAssistant && !isForWorkbench);
}

/** With the records of their applications. Conversations of removed applications are left out. */
export async function ipcGetAppConversationsByIds(ids: ConversationId[], tag = ""): Promise<ConversationRecord[]> {
  const found = (await ipcGetConversationsByIds(ids)).map(async (conversation) => {
    const { code, data } = await request("workbench/getCorpAppInfo", { appid: conversation.creatorId });
    const named = { ...conversation, name: getConvName(conversation) };
    if (code === 0) return [{ ...named, appInfo: { ...data, appId: String(data.appId) } }];
    return needsNoApp(conversation, tag === "workbench") ? [named] : [];
  });
  return (await Promise.all(found)).flat();
}

/**
 * The answer names the conversation, because another one may be open by now. An empty list means that the members could
 * not be read: the person who asks is always one.
 */
export async function getGroupMember(
  conversationId: ConversationId,
): Promise<{ users: Members; conversationId: ConversationId }> {
  const { code, data } = await requestInTime("profile/getGroupMembersDisplayInfo", { conversationId });
  return { users: (code === 0 && data?.users) || [], conversationId };
}

export async function ipcGetConversationUnreadCountByConversationId(conversationId: ConversationId): Promise<number> {
  const { code, data } = await request("conversation/getConversationUnreadCount", { conversationId });
  return code === 0 ? data.unreadCount : 0;
}

/** Counts as read at once, without waiting for the engine. */
export async function ipcClearConversationUnreadCountByConversationId(conversationId: ConversationId): Promise<void> {
  const { unreadCount = 0, markUnRead = false } = conversation_cache.peekConv(conversationId) ?? {};
  if (unreadCount > 0) conversation_cache.updateConvKvs(conversationId, { unreadCount: 0, markUnRead: false });
  const { code } = await request("conversation/clearConversationUnreadCount", { conversationId });
  // The engine has refused, and no push would bring back the number: it has to be restored here.
  if (code !== 0 && conversation_cache.peekConv(conversationId)?.unreadCount === 0) {
    conversation_cache.updateConvKvs(conversationId, { unreadCount, markUnRead });
  }
}

/** Takes back the mark "unread" that was set by hand. What was not seen stays unread. */
export function takeBackUnreadMark(conversationId: ConversationId): void {
  conversation_cache.updateConvKvs(conversationId, { markUnRead: false });
  request("conversation/takeBackUnreadMark", { conversationId });
}

export async function ipcMarkUnReadByConversationId(
  conversationId: ConversationId,
): Promise<ResultOf<"conversation/markAsUnread">> {
  const answer = await requestInTime("conversation/markAsUnread", { conversationId });
  if (answer.code === 0) conversation_cache.updateConvKvs(conversationId, { markUnRead: true });
  return answer;
}
