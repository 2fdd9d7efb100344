import type { ConversationMember, ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { FeatureSwitchKey } from "../../../common/codes/organisation.ts";
import { UserType } from "../../../common/codes/user.ts";
import { type GroupStanding, isNamedByManagers, may } from "../../../common/groupRights.ts";
import { conversation_cache } from "../conversationCache.ts";
import { corpConfig } from "../corpConfig.ts";
import { t } from "../translator.ts";
import { hasFlag, isConversationForbiddenTalk, isExternalConv, isOuterGroup } from "./rules.ts";

/** The source of content that comes from favourites. */
export const FAVOURITES = "favoriteType";

function memberOf(conversation: ConversationRecord | undefined, userId: UserId): ConversationMember | undefined {
  return conversation?.memberList?.find((member) => member.userId === userId);
}

/** Owner of the group. */
export function isMaster(conversation: ConversationRecord | undefined, userId: UserId): boolean {
  return conversation !== undefined && conversation.creatorId === userId;
}

export { isMaster as checkCurrUserIsMaster };

/** Owner or administrator. */
export function checkCurrUserIsAdmin(conversation: ConversationRecord | undefined, userId: UserId): boolean {
  return isMaster(conversation, userId) || memberOf(conversation, userId)?.isAdmin === true;
}

/**
 * The person's role for `may`. Nothing for people outside the group, or when the group is dissolved. The engine checks
 * again.
 */
export function standingOf(conversation: ConversationRecord | undefined, userId: UserId): GroupStanding | undefined {
  const member = memberOf(conversation, userId);
  if (!conversation || !member || hasFlag(conversation, "fMaskDismiss")) return undefined;
  const { flag, isForbidModify: keepsName } = conversation;
  const role = isMaster(conversation, userId) ? "owner" : member.isAdmin ? "administrator" : "member";
  return { role, flag, isOutside: isOuterGroup(conversation), keepsName, gag: member.gagType };
}

/**
 * `result`: whether the person is muted. `isBlacklist`: muted alone, not together with everybody. False for people
 * outside the group.
 */
export function isCurrUserForbiddenTalk(
  userId: UserId,
  conversation: ConversationRecord | undefined,
): false | { result: boolean; isBlacklist: boolean } {
  const standing = standingOf(conversation, userId);
  if (!standing) return false;
  return { result: !may("speak", standing), isBlacklist: !isConversationForbiddenTalk(standing.flag) };
}

/** Muted people cannot edit the group's notice. This text is shown before a window opens. */
export function whyNoNotice(userId: UserId, conversation: ConversationRecord | undefined): string {
  const { result = false, isBlacklist = false } = isCurrUserForbiddenTalk(userId, conversation) || {};
  if (!result) return "";
  return isBlacklist
    ? t("你已经被群主或群管理员禁言，不能编辑群公告")
    : t("群主或群管理员已开启 “全员禁言” ，不能编辑群公告");
}

/** Tells people who may not rename a group whom to ask. */
export async function checkEditNameInConv(
  conversation: ConversationRecord,
  userId: UserId,
  getUser: (userId: UserId) => Promise<UserRecord | undefined>,
): Promise<{ canEdit: true } | { canEdit: false; owner: UserRecord | undefined }> {
  const isLarge = isNamedByManagers({ isOutside: isOuterGroup(conversation), size: conversation.count });
  if (!isLarge || checkCurrUserIsAdmin(conversation, userId)) return { canEdit: true };
  return { canEdit: false, owner: await getUser(conversation.creatorId) };
}

/** Content must not go from one company to another. */
export function canSendMsgFromConvToConv(
  fromId: ConversationId | typeof FAVOURITES | undefined,
  toId: ConversationId | undefined,
): { canSend: boolean } {
  if (!fromId || !toId) return { canSend: true };
  const target = conversation_cache.getConv(toId);
  const source = fromId === FAVOURITES ? undefined : conversation_cache.getConv(fromId);
  if (!target || (!source && fromId !== FAVOURITES)) return { canSend: false };
  return { canSend: fromId === toId || isExternalConv(source) === isExternalConv(target) };
}

/** The organisation's warning before something is shared outside. */
export async function isNeedShowExternalShareTips(
  force = false,
  conversationId?: ConversationId,
): Promise<{ isNeed: false } | { isNeed: true; tip: string }> {
  const isOutside = force || (conversationId && isExternalConv(conversation_cache.getConv(conversationId)));
  const tip = isOutside && (await corpConfig.get(FeatureSwitchKey.externalShareTips));
  return tip ? { isNeed: true, tip: String(tip) } : { isNeed: false };
}

/** Whether the person uses the consumer messenger. */
export function isMvOuterCorpany(user: Partial<UserRecord> | undefined): boolean {
  return user?.userType === UserType.kOuterUser;
}
