import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { checkCurrUserIsAdmin } from "../conversation/rights.ts";
import { conversation_cache } from "../conversationCache.ts";
import { isTextMsg, kinds, type SomeMessage } from "./kinds.ts";
import { isRevoke } from "./state.ts";

export function getCurrConv(message: SomeMessage): ConversationRecord | undefined {
  return message?.conversationId && conversation_cache.getConv(message.conversationId);
}

/** Owner or administrator of the message's group. */
export function isCurrUserIsAdmin(message: SomeMessage, currentUserId: UserId): boolean {
  return checkCurrUserIsAdmin(getCurrConv(message), currentUserId);
}

const isInvitation = kinds(ContentType.kContentRoomConfirmMsg);

/** An invitation that this person can confirm. */
export function isInviteConfirmMsg(message: SomeMessage, currentUserId: UserId): boolean {
  return isInvitation(message) && isCurrUserIsAdmin(message, currentUserId);
}

export function isInviteConfirmMsgFromMaster(message: SomeMessage): boolean {
  const conversation = getCurrConv(message);
  return conversation !== undefined && message?.confirmAddMemberMessageInfo?.fromvid === conversation.creatorId;
}

/** All invited people are members by now. */
export function isInviterInConversation(message: SomeMessage, users: { userId: UserId }[] = []): boolean {
  const invited = message?.confirmAddMemberMessageInfo?.memberList;
  if (!invited || !getCurrConv(message)) return false;
  return invited.every((id) => users.some(({ userId }) => userId === id));
}

const changesAdmins = kinds(ContentType.kRoomAdminModifyMessage);

/** Whether this person may see the details of a change of administrators. */
export function isGroupManageInfoMsg(message: SomeMessage, currentUserId: UserId): boolean {
  if (!changesAdmins(message)) return false;
  const isConcerned = message?.modifyAdminInfo?.adminList.includes(currentUserId) ?? false;
  return isConcerned || isCurrUserIsAdmin(message, currentUserId);
}

/** A recalled text can only be edited again in its own conversation. */
export function isCanRedit(message: SomeMessage, openConversationId: ConversationId | ""): boolean {
  if (!isRevoke(message) || !isTextMsg(message)) return false;
  return message?.conversationId === openConversationId && Boolean(message.revokeTime);
}
