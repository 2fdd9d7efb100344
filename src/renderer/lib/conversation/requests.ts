import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { DataOf } from "../../../bridge/native.ts";
import { FILE_ASSISTANT, SERVICE_NOTIFICATIONS } from "../../../common/conversationKind.ts";
import { conversation_cache } from "../conversationCache.ts";
import { error } from "../log.ts";
import { requestInTime } from "../requestInTime.ts";
import { getConvName } from "./conversationNames.ts";

type Members = DataOf<"profile/getGroupMembersDisplayInfo">["users"];

/** In the order asked, whatever state they are in. Those that cannot be read are left out. */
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

/** Programs that the workbench does not know. */
function needsNoApp({ conversationId: id }: ConversationRecord, isForWorkbench: boolean): boolean {
  const isAssistant = id === FILE_ASSISTANT || id === SERVICE_NOTIFICATIONS;
  return id === "CALENDAR_ASSISTANT" || id.startsWith("Y") || (isAssistant && !isForWorkbench);
}

/** With their applications. Those of applications that are gone are left out. */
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
 * The answer says whose members these are: another conversation may be open by now. Nobody: they could not be read, for
 * whoever asks is a member too.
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

/** Counts as read at once: the engine is not waited for. */
export async function ipcClearConversationUnreadCountByConversationId(conversationId: ConversationId): Promise<void> {
  const { unreadCount = 0, markUnRead = false } = conversation_cache.peekConv(conversationId) ?? {};
  if (unreadCount > 0) conversation_cache.updateConvKvs(conversationId, { unreadCount: 0, markUnRead: false });
  const { code } = await request("conversation/clearConversationUnreadCount", { conversationId });
  // What counts as read here would never be told again.
  if (code !== 0 && conversation_cache.peekConv(conversationId)?.unreadCount === 0) {
    conversation_cache.updateConvKvs(conversationId, { unreadCount, markUnRead });
  }
}

/** Whether it worked. */
export async function ipcMarkUnReadByConversationId(conversationId: ConversationId): Promise<boolean> {
  const { code } = await request("conversation/markAsUnread", { conversationId });
  if (code === 0) conversation_cache.updateConvKvs(conversationId, { markUnRead: true });
  return code === 0;
}
