/*
 * Tells what kind a message is, mostly from its content type. Small rules are built once from
 * lists of types; some also look at other fields, such as the mark of the cloud service or the
 * details of a document. Kinds overlap, and a message can match several rules or none, so the
 * order of checks matters to a caller who wants a single answer.
 */
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { ContentType } from "../../../common/codes/message.ts";

/** Messages inside a forwarded record have fewer fields, and a message may be missing. */
export type SomeMessage = Partial<PageMessage> | undefined;
/**
 * The rules here answer false for a missing message, so callers need not check first. They return
 * a plain boolean, so the compiler still treats the fields as optional after a match.
 */
export type MessageRule = (message: SomeMessage) => boolean;

/** The mark of several messages that were dragged or copied together. */
const DRAGGED_SELECTION = 1001;

/**
 * The type is compared with undefined and not tested for truth, because 0 is a valid content type
 * and would otherwise match nothing.
 */
export function kinds(...types: ContentType[]): MessageRule {
  return (message) => message?.contentType !== undefined && types.includes(message.contentType);
}

/** The cloud service has no drive and no documents, so messages from there never are such cards. */
function ownKinds(...types: ContentType[]): MessageRule {
  const isOfKind = kinds(...types);
  return (message) => isOfKind(message) && !message?.isSaasMessage;
}

/**
 * Rich text counts as text too, so whoever treats it differently has to ask isRichTextMsg first.
 */
export const isTextMsg = kinds(ContentType.TEXT, ContentType.RICH_TEXT);
export const isRichTextMsg = kinds(ContentType.RICH_TEXT);
export const isImageMsg = kinds(
  ContentType.IMAGE,
  ContentType.CONTENT_IMAGEE,
  ContentType.CONTENT_IMAGE_CDN,
  ContentType.IMAGE_QZTARN_ENCRYPT,
  ContentType.MV_IMAGE,
);
/**
 * Folders and files sent between devices are included. Code with a special case for them must
 * check isFolderMsg or isP2pFile before this rule.
 */
export const isFileMsg = kinds(
  ContentType.FILE,
  ContentType.CONTENT_FILE,
  ContentType.CONTENT_FILE_CDN,
  ContentType.CONTENT_FLODER,
  ContentType.MV_FILE,
  ContentType.kContentFileNewTarn,
  ContentType.kContentFileP2P,
);
export const isFolderMsg = kinds(ContentType.CONTENT_FLODER);
/** Sent directly from device to device, without a server. */
export const isP2pFile = kinds(ContentType.kContentFileP2P);
export const isVideoMsg = kinds(
  ContentType.VIDEO,
  ContentType.VIDEO_CDN,
  ContentType.kVideoFullCND,
  ContentType.kVideoNewTarn,
  ContentType.kContentVideoQZTARNEncrypt,
  ContentType.kContentMvCdnVideo,
);
export const isVoiceMsg = kinds(ContentType.VOICE, ContentType.VOICE_CDN);
export const isCustomEmotionMsg = kinds(ContentType.EMOTION);
/**
 * A second name for the same function, so a change to the list of types affects both.
 */
export { isCustomEmotionMsg as isStickerMsg };
export const isLocationMsg = kinds(ContentType.LOCATION);
export const isUnreadableMsg = kinds(ContentType.UNREADABLE);
/** Only a line of this client stands for their content. */
export const isWithoutContent = kinds(
  ContentType.UNREADABLE,
  ContentType.UNSUPPORTED,
  ContentType.kMinProgrameShareMsg,
);
export const isEmergencyMsg = kinds(ContentType.kContentEmergency);
export const isArticleMsg = kinds(ContentType.APPNEWS);
/**
 * Messages of this type are also matched by isForwardMsg.
 */
export const isMVForwardMsg = kinds(ContentType.MVFORWARD);
export const isAdminMsg = kinds(ContentType.ADMIN);
export const isAppTextCardMsg = kinds(ContentType.APP_TEXT_CARD);
export const isBRIXTeamMsg = kinds(ContentType.BRIX_TEAM);
export const isPersonalCardMsg = kinds(ContentType.PersonalCard);
/**
 * canPastDragBlueMsg refuses both types, and canForwardMsg does so through it.
 */
export const isRedPacket = kinds(ContentType.kRedPacket, ContentType.kMchRedPacketMsg);
export const isChatApplyMsg = kinds(ContentType.kChatPermissionsApply);
export const isChatPermissionNeedApply = kinds(ContentType.kYouHaveNotChatPermissionsToSendMessage);
export const isChatPermissionPassed = kinds(ContentType.kAgreeChatPermissionsApplyNotify);
export const isChatPermissionApproved = kinds(ContentType.kApprovedChatPermissionsApplyNotify);
export const isCloudServiceAuthMsg = kinds(ContentType.kContentCloudServiceOpenTips);
/** How a call between two people ended. */
export const isCommunicationMsg = kinds(ContentType.kPVMergeSingleMsg);
export { isCommunicationMsg as isRemoteMsg };
export const isCommunicationControlMsg = kinds(ContentType.kPVMergeMultiMsg);
export const isMinProgrameShareMsg = kinds(ContentType.kMinProgrameShareMsg);
export const isConfirmMessageSenderControlMsg = kinds(ContentType.kConfirmMessageSender);
export const isConfirmMessageReceiveControlMsg = kinds(ContentType.kConfirmMessageReceive);
/**
 * These three types are also listed in isMeetingMsg, so a new type of missed call has to be added
 * to both. meetingNews asks this rule first, before it looks at what happened to the meeting.
 */
export const isMeetingMsg_Prompt = kinds(
  ContentType.kVoipMeetingMisscallCard,
  ContentType.kVoipTovanaMisscallCard,
  ContentType.kVoipMeetingVideoMisscallCard,
);
export const isMeetingMsg = kinds(
  ContentType.kVoipMeetingTextCard,
  ContentType.kVoipTovanaTextCard,
  ContentType.kVoipMeetingVideoTextCard,
  ContentType.kVoipMeetingAttach,
  ContentType.kVoipMeetingMisscallCard,
  ContentType.kVoipTovanaMisscallCard,
  ContentType.kVoipMeetingVideoMisscallCard,
);
/**
 * Invitations are not covered by isMeetingMsg, which is why canForwardMsg asks for both.
 */
export const isMeetingInviteMsg = kinds(ContentType.kPersonalFormMeetingStartNow);
export const isGroupDissmissedByMsg = kinds(ContentType.kKickMember, ContentType.kContentRoomDismissGeneral);

export const isCaboraNotificationMsg = ownKinds(ContentType.kZOQCloudDiskMessageV2);
export const isDocAssistantAtCardMsg = ownKinds(ContentType.kDocAssistantAtCard);
export const isDocPermissionApplyCardMsg = ownKinds(
  ContentType.kDocPermissionApplyCard,
  ContentType.kDiskPermissionApplyCard,
);
export const isDocPermissionReplyCardMsg = ownKinds(
  ContentType.kDocPermissionReplyCard,
  ContentType.kDiskPermissionReplyCard,
);

const isDriveFile = ownKinds(ContentType.kContentFileQZTARNZoqDisk);
/**
 * The type alone is not enough: without a storeId the message is of no drive kind, and
 * checkMsgCanForward does not refuse it as one.
 */
export const isCaboraFileMsg: MessageRule = (message) => isDriveFile(message) && Boolean(message?.cabora?.storeId);

const isLink = kinds(ContentType.LINK);
/**
 * A link with document details is left to isNotaroMsg. If it also comes from the cloud service,
 * neither rule matches and only isSaasMsg does.
 */
export const isLinkMsg: MessageRule = (message) => isLink(message) && !message?.notaro;
/** An online document travels as a link. */
export const isNotaroMsg: MessageRule = (message) =>
  isLink(message) && Boolean(message?.notaro) && !message?.isSaasMessage;
export const isNotaroDiscussMsg: MessageRule = (message) => isNotaroMsg(message) && message?.notaro?.mainid !== "";

const isForwardedRecord = kinds(ContentType.FORWARD, ContentType.MVFORWARD);
/**
 * The mark makes a record of a message of any type: type 0 with the mark 1001 is text and a record
 * at once. Check this before the other kinds if the contents matter, as checkMsgCanForward does.
 */
export const isForwardMsg: MessageRule = (message) =>
  isForwardedRecord(message) || message?.innerCustomCopy === DRAGGED_SELECTION;

/**
 * Tells the origin and not the kind, so it can be true together with isTextMsg or isFileMsg.
 */
export const isSaasMsg: MessageRule = (message) => message?.isSaasMessage === true;

// Items of composed and copied content, not messages.

export const isAtMsg = (item: { type?: unknown } | undefined): boolean => item?.type === "mention";
/**
 * Items are told apart by the string in type, where messages have a contentType. Both strings
 * count as the same kind.
 */
export const isEmotionMsg = (item: { type?: unknown } | undefined): boolean =>
  item?.type === "pindo_emotion" || item?.type === "emoji";
