import { ContentType } from "../../../common/codes/message.ts";
import { t } from "../translator.ts";
import { kinds, type MessageRule, type SomeMessage } from "./kinds.ts";

/** Events, which are shown as a line in the middle of the chat, without a bubble. */
const CONTROL: ReadonlySet<number | undefined> = new Set([
  ContentType.kChangeRoomName,
  ContentType.kAddRoomMember,
  ContentType.kDeleteRoomMember,
  ContentType.kKickMember,
  ContentType.kExitRoom,
  ContentType.kCreateRoom,
  ContentType.kContentTextControl,
  ContentType.kContentRoomTips,
  ContentType.kContentRoomDismissGeneral,
  ContentType.kContentRoomConfirmMsg,
  ContentType.kRoomAdminModifyMessage,
  ContentType.kFileAssistControlLogin,
  ContentType.kAgreeChatPermissionsApplyNotify,
  ContentType.kApprovedChatPermissionsApplyNotify,
  ContentType.kYouHaveNotChatPermissionsToSendMessage,
  ContentType.kChatHasExpiredAndNotPermissionToSendMessage,
  ContentType.kWaitingForOtherApproveChatPermissionApply,
  ContentType.kRedPacket,
  ContentType.kMchRedPacketMsg,
  ContentType.kCorpRoomInvite,
  ContentType.kCorpRoomControl,
  ContentType.kPVMergeMultiMsg,
  ContentType.kAddFriendTips,
  ContentType.kLocalDefineControlText,
  ContentType.kContentIdSysTips,
  ContentType.READANDBURN,
  ContentType.kJobSummarySuperAdminMsg,
  ContentType.kConfirmMessageSender,
]);

export const getIsControlMsg = (type: ContentType | undefined): boolean => CONTROL.has(type);
export const isCreateRoomControlMsg = (type: ContentType | undefined): boolean => type === ContentType.kCreateRoom;
export const isAddRoomMemberControlMsg = (type: ContentType | undefined): boolean =>
  type === ContentType.kAddRoomMember;

/** Their sentences contain names, which can change: see `groupEventLine`. */
export const shouldRenderWithUserCorpMessage = kinds(
  ContentType.kCreateRoom,
  ContentType.kAddRoomMember,
  ContentType.kContentIdSysTips,
  ContentType.kContentRoomTips,
  ContentType.kDeleteRoomMember,
  ContentType.kRoomAdminModifyMessage,
);

const changesMembers = kinds(ContentType.kAddRoomMember, ContentType.kCreateRoom);
export const isShareHistoryMsg: MessageRule = (message) =>
  changesMembers(message) && message?.isShareHistoryMsg === true;

const isTextControl = kinds(ContentType.kContentTextControl);
export const isLearnMore: MessageRule = (message) => isTextControl(message) && message?.controlType === 1;

const isFriendAdvice = kinds(ContentType.kAddFriendTips);
export const isNeedAddFriendsMsg: MessageRule = (message) =>
  isFriendAdvice(message) || (isTextControl(message) && message?.extraContent?.includes("kelvo://notfriend") === true);

/** The first of these fields that has a text. */
export function checkControlContent(message: SomeMessage): string {
  return message?.controlContent || message?.linkText || message?.confirmTips || "";
}

/** The attributes of the link at the end of an event. */
export function getAlinkText(message: SomeMessage): string | false {
  return /<a ([^>]*)>/.exec(message?.linkText ?? "")?.[1] ?? false;
}

/** The people whose names are a fixed part of the text. It is not updated when they change their names. */
export function peopleWrittenIn(message: SomeMessage): string[] {
  const { sender, controlContent, inviteeCorps = [], richMessage = [] } = message ?? {};
  if (!controlContent) return richMessage.flatMap((item) => ("atUserId" in item ? item.atUserId : []));
  const concerned = inviteeCorps.flatMap((entry) => ("users" in entry ? entry.users : entry));
  return [...(sender ? [sender] : []), ...concerned.map(({ userId }) => userId)];
}

const FAVOURITES = "收藏联系人";

/** The parts of a sentence that leads to the favourites: these words are a link. */
export function aroundFavourites(sentence = ""): { before: string; label: string; after: string } | undefined {
  const label = t(FAVOURITES);
  // A text that has no translation is in simplified Chinese.
  const written = sentence.includes(label) ? label : FAVOURITES;
  const at = sentence.indexOf(written);
  if (at < 0) return undefined;
  return { before: sentence.slice(0, at), label, after: sentence.slice(at + written.length) };
}
