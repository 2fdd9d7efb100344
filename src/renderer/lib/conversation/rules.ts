/*
 * Answers questions about a conversation: its kind, whether it is external, what state a group is
 * in and what views offer in it. The kind has two sources: conversationKind prefers the type
 * stored in the record, while kindOfId reads the id alone, so a rule's answer can depend on which
 * of them it calls. Much of a group's state sits in the bits of `flag`, which are read through
 * hasFlag. The rules keep no state and change no record, and those typed with Some accept
 * undefined for a conversation that is gone. The last functions convert between application ids
 * and conversation ids.
 */
import type { ConversationInRow, ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import {
  ConversationStatusEnum,
  ConversationType,
  RoomFlag,
  SpecialConversationId,
} from "../../../common/codes/conversation.ts";
import { UserType } from "../../../common/codes/user.ts";
import {
  APP_FOLDER,
  CHAT_APPLICATIONS,
  EXTERNAL_FOLDER,
  getConversationTypeByConversationId,
  SERVICE_NOTIFICATIONS,
} from "../../../common/conversationKind.ts";

export { getConversationTypeByConversationId };

/**
 * Entries of lists have fewer fields than full records, and a conversation may be gone: so each rule names the fields
 * it needs.
 */
type Some<Field extends keyof ConversationRecord> = Pick<ConversationRecord, Field> | undefined;
type Identified = Some<"conversationId" | "conversationType">;

/** The account through which people of the consumer messenger write. */
const MESSENGER_ACCOUNT = "1620000000000021";

/** Kinds in which people answer. In all others programs write. */
const ANSWERED: (ConversationType | undefined)[] = [
  ConversationType.Single,
  ConversationType.Group,
  ConversationType.App,
  ConversationType.FileAssist,
];

// What a conversation is

/** The type in the record counts before the one that the id tells. */
export function conversationKind(conversation: Identified): ConversationType | undefined {
  // With ?? only a missing type falls back to the id. A stored type with the code 0 would still
  // count, which || would lose.
  return conversation?.conversationType ?? kindOfId(conversation);
}

function kindOfId(conversation: Some<"conversationId">): ConversationType | undefined {
  return conversation?.conversationId && getConversationTypeByConversationId(conversation.conversationId);
}

export const isGroupConversation = (conversation: Identified): boolean =>
  conversationKind(conversation) === ConversationType.Group;

export const isSingleConversation = (conversation: Identified): boolean =>
  conversationKind(conversation) === ConversationType.Single;

export const isAppConversation = (conversation: Identified): boolean =>
  conversationKind(conversation) === ConversationType.App;

export function isHiddenAppConversation(conversation: Some<"conversationId" | "isHiddenApp">): boolean {
  return isAppConversation(conversation) && conversation?.isHiddenApp === true;
}

/** For the organisation's applications and for built-in ones. */
export function isCorpAppConversation(conversation: Identified): boolean {
  // The second test looks the id up in the table of special ids, so a built-in application counts
  // even if its kind is not App.
  return isAppConversation(conversation) || isSystemApp(conversation);
}

export function isSystemApp(conversation: Some<"conversationId">): boolean {
  return Object.hasOwn(SpecialConversationId, idBehindKind(conversation));
}

/**
 * "Y:10085" gives "10085". An id without a colon is returned whole, and a missing conversation
 * gives an empty string.
 */
function idBehindKind(conversation: Some<"conversationId">): string {
  const [kind = "", id] = conversation?.conversationId.split(":") ?? [];
  return id ?? kind;
}

export const isAppFolderConv = (conversation: Some<"conversationId">): boolean =>
  conversation?.conversationId === APP_FOLDER;

export const isOutterConv = (conversation: Some<"conversationId">): boolean =>
  conversation?.conversationId === EXTERNAL_FOLDER;

/**
 * Only the id decides here. A type stored in the record is not consulted.
 */
export const isFileAssistConv = (conversation: Some<"conversationId">): boolean =>
  kindOfId(conversation) === ConversationType.FileAssist;

/** The chat of a person with themselves. */
export function isSelfConversation(
  conversation: Some<"conversationId" | "conversationType" | "creatorId" | "memberList">,
  userId: UserId,
): boolean {
  if (!conversation || !isSingleConversation(conversation) || conversation.creatorId !== userId) return false;
  const { memberList = [] } = conversation;
  // `every` is true for an empty list, so without the length check a chat whose members are not
  // known would count as a chat with oneself.
  return memberList.length > 0 && memberList.every((member) => member.userId === userId);
}

/** A conversation with people of other companies. */
export function isExternalConv(conversation: Some<"conversationId" | "externalType">): boolean {
  const kind = kindOfId(conversation);
  // Meetings and applications are left out even if their externalType is set. Unread counts depend
  // on this: such conversations are added up whether or not the external folder can be opened.
  return isOuter(conversation) && kind !== ConversationType.Meeting && kind !== ConversationType.App;
}

function isOuter(conversation: Partial<Pick<ConversationRecord, "externalType">> | undefined): boolean {
  // A missing or empty externalType counts as internal, just like "none".
  return Boolean(conversation?.externalType) && conversation?.externalType !== "none";
}

/**
 * The aliases are not interchangeable. For a meeting with an externalType such as "outerConv",
 * isOuterConversation is false, while isCurrConvOuter and isOuterGroup are true, because they do
 * not look at the kind.
 */
export { isExternalConv as isOuterConversation, isOuter as isCurrConvOuter, isOuter as isOuterGroup };

export function isMvNotiConv(conversation: Some<"conversationId" | "creatorId">): boolean {
  if (!conversation) return false;
  return conversation.creatorId === MESSENGER_ACCOUNT || conversation.conversationId.includes(MESSENGER_ACCOUNT);
}

// What state a group is in

export function isExitConversation(conversation: Some<"conversationId" | "status">): boolean {
  return isGroupConversation(conversation) && conversation?.status === ConversationStatusEnum.kConversationExitStatus;
}

/** A group with only one member counts as dissolved too. */
export function isDismissGroupConversation(
  conversation: (Some<"conversationId" | "flag"> & { memberList?: readonly unknown[] }) | undefined,
): boolean {
  if (!conversation || kindOfId(conversation) !== ConversationType.Group) return false;
  // A missing member list counts as empty, so a group record without one is reported as dissolved
  // even if its flag is not set. Callers need the list loaded before they rely on a true result.
  return hasFlag(conversation, "fMaskDismiss") || (conversation.memberList ?? []).length <= 1;
}

/**
 * A dissolved group shows no members, although its owner is still counted. Nor does a group that the person has left.
 */
export const showsMembers = (conversation: Some<"conversationId" | "flag" | "isNotInConversation">): boolean =>
  isGroupConversation(conversation) && !hasFlag(conversation, "fMaskDismiss") && !conversation?.isNotInConversation;

/** Without applications and robots. */
export function countPeople({ count, memberList }: Pick<ConversationInRow, "count" | "memberList">): number {
  // This relies on the order of the UserType codes: kApp and whatever is numbered above it are not
  // people. Only listed members can be subtracted, so a count of 10 with one robot in the list
  // gives 9, even if the list is shorter than the count.
  return count - memberList.filter(({ userType }) => userType >= UserType.kApp).length;
}

export function isMasterAloneAfterConvDismissed(
  conversation: Some<"conversationId" | "memberList" | "creatorId">,
): boolean {
  if (!isGroupConversation(conversation) || !conversation?.memberList) return false;
  const [first, second] = conversation.memberList;
  // An empty list counts as well as a list with the creator alone. One remaining member who is not
  // the creator gives false, and so does a missing list, which was sorted out above.
  return !first || (!second && first.userId === conversation.creatorId);
}

export function hasFlag(conversation: Some<"flag">, name: keyof typeof RoomFlag): boolean {
  // A missing flag is read as 0, so no bit is set. The comparison is with !== 0 and not > 0,
  // because & yields a signed 32-bit number, which is negative if the mask is the highest bit.
  return ((conversation?.flag ?? 0) & RoomFlag[name]) !== 0;
}

/**
 * Builds a rule for one bit. The name must be a key of RoomFlag, so the odd spellings below have
 * to stay the same as in that table.
 */
const flagRule = (name: keyof typeof RoomFlag) => (conversation: Some<"flag">) => hasFlag(conversation, name);

export const isMvOuterConversation = flagRule("fMaskMivoraExternalRoom");
/** Only owner and administrators may manage the group. */
export const isGroupAuthLimitedEnabled = flagRule("fMaskMasterControl");
export const isForbiddenQuit = flagRule("fMaskRobiddenQuitRoom");
export const isGroupInviteConfirmEnabled = flagRule("fMaskConirmAddMember");
export const isGroupModifyNicknameEnabled = flagRule("fMaskOpenNickName");
export const isDepartmentGroupConversation = flagRule("fMaskIsDepartment");
export const isDepartmentGroupConversationClosed = flagRule("fMaskIsPartyRoomClose");

/** Everybody is muted. */
export const isConversationForbiddenTalk = (flag: number): boolean => hasFlag({ flag }, "fMaskAllBan");

// What views offer in it

export function isCanSendMsgConversation(conversation: Some<"conversationId" | "creatorId">): boolean {
  // Without a conversation the answer is true, so hiddenEditor is false then. An id of unknown
  // kind gives undefined, which is not in ANSWERED, so nothing can be sent there.
  return !conversation || (!isMvNotiConv(conversation) && ANSWERED.includes(kindOfId(conversation)));
}

export const hiddenEditor = (conversation: Some<"conversationId" | "creatorId">): boolean =>
  !isCanSendMsgConversation(conversation);

export const hiddenConversationHistory = (conversation: Some<"conversationId">): boolean =>
  kindOfId(conversation) === ConversationType.App;

// What an id alone tells

export const isWorkbenAppConversation = (id: string): boolean => id.startsWith("O");
export const isChatApplyConversation = (id: string): boolean => id === CHAT_APPLICATIONS;
export const isEmergencyConversation = (id: string): boolean => id === "Y:10077";
export const isMeetingConversation = (id: string): boolean => id === "Y:10085";
export const isServiceConversation = (id: string): boolean => id === SERVICE_NOTIFICATIONS;
export const isCaboraConversation = (id: string): boolean => id === "Y:10081";
export const isNotaroConversation = (id: string): boolean => id === "Y:10082";
export const isCaboraNotificationConversation = (id: string): boolean =>
  isCaboraConversation(id) || isNotaroConversation(id);

// Applications and their conversations

export function getAppConvIdByAppId(appId: string | number): ConversationId | undefined {
  // Both 0 and an empty string mean that there is no application.
  if (!appId) return undefined;
  // Object.hasOwn keeps inherited names such as "toString" from being found in the table.
  const fixed = Object.hasOwn(SpecialConversationId, appId) ? SpecialConversationId[appId] : undefined;
  // An id with an entry gets the conversation id from the table. Without one, 42 becomes "O:42".
  return (fixed ?? `O:${appId}`) as ConversationId;
}

export { getAppConvIdByAppId as getCorpAppConversationIdFromAppId };

/** 0 for conversations without an application that has a number. */
export function getAppIdFromAppConv(conversation: Identified): number {
  if (!isCorpAppConversation(conversation)) return 0;
  // A part behind the colon that is missing or not numeric gives NaN, which || turns into 0.
  // "O:42" gives 42.
  return Number(conversation?.conversationId.split(":")[1]) || 0;
}
