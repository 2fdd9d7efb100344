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

/** Only those who can confirm an invitation see it. */
export function isInviteConfirmMsg(message: SomeMessage, currentUserId: UserId): boolean {
  return isInvitation(message) && isCurrUserIsAdmin(message, currentUserId);
}

export function isInviteConfirmMsgFromMaster(message: SomeMessage): boolean {
  const conversation = getCurrConv(message);
  return conversation !== undefined && message?.confirmAddMemberMessageInfo?.fromvid === conversation.creatorId;
}

/** All who were invited have come by another way since. */
export function isInviterInConversation(message: SomeMessage, users: { userId: UserId }[] = []): boolean {
  const invited = message?.confirmAddMemberMessageInfo?.memberList;
  if (!invited || !getCurrConv(message)) return false;
  return invited.every((id) => users.some(({ userId }) => userId === id));
}

const changesAdmins = kinds(ContentType.kRoomAdminModifyMessage);

/** Whether the details of a change of administrators are this person's business. */
export function isGroupManageInfoMsg(message: SomeMessage, currentUserId: UserId): boolean {
  if (!changesAdmins(message)) return false;
  const isConcerned = message?.modifyAdminInfo?.adminList.includes(currentUserId) ?? false;
  return isConcerned || isCurrUserIsAdmin(message, currentUserId);
}

/** A revoked text goes back into the editor of its own conversation only. */
export function isCanRedit(message: SomeMessage, openConversationId: ConversationId | ""): boolean {
  if (!isRevoke(message) || !isTextMsg(message)) return false;
  return message?.conversationId === openConversationId && Boolean(message.revokeTime);
}
