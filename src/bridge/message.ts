import type { ContentType } from "../common/codes/message.ts";
import type { LeftOut } from "../common/largeRecords.ts";
import type { ConversationId, MessageId, UserId } from "./ids.ts";

/** A message as one person sees it. The kind decides which further fields it has. Times are in seconds. */
export type MessageRecord = MessageFields & MessageContent;

export interface MessageFields {
  messageId: MessageId;
  /** "0" until the engine has accepted the message. */
  serverId: string;
  conversationId: ConversationId;
  /** Bits of `MessageFlag`. */
  flag: number;
  sender: UserId;
  senderType: number;
  senderName: string;
  senderCorpanyId: string;
  senderCorpanyName: string;
  corpanyId: string;
  sendTime: number;
  receivedTime: number;
  /** Only set for messages that the reader has sent. */
  sendStatus: "" | "sending" | "compressFile" | "sendOk" | "sendFail";
  /** For voice messages and call records: whether they were heard or seen. */
  hasRead: 0 | 1;
  readCount: number;
  unreadCount: number;
  /** 0: no restriction. Otherwise the network from which it was sent. */
  netStatus: number;
  isForwardableMessage: boolean;
  isCombinedableMessage: boolean;
  isSaasMessage: boolean;
  revokeTime?: number;
  msgErrorCode: number;
  clientId: string;
  sequence: number;
  serviceId: string;
  isContainSensitiveWords: boolean;
  /** The finding of the safety check that has stopped the file. 0 or absent: none. */
  checkFileResultType?: number;
  checkFileResultInfo?: string;
  checkFileResultDetail?: FileFindings | null;
}

export type MessageContent =
  | TextContent
  | PictureContent
  | FileContent
  | VideoContent
  | VoiceContent
  | StickerContent
  | LocationContent
  | LinkContent
  | ForwardContent
  | DriveFileContent
  | PersonalCardContent
  | CallContent
  | ArticlesContent
  | AppCardContent
  | AdministrationContent
  | TaskCardContent
  | AccessReplyContent
  | DriveNoticeContent
  | MentionContent
  | MeetingContent
  | MeetingInviteContent
  | EmergencyContent
  | ChatApplicationContent
  | AuthorisationContent
  | SystemContent
  | ControlContent
  | { contentType: Kind["UNREADABLE" | "UNSUPPORTED" | "kMinProgrameShareMsg"] };

type Kind = typeof ContentType;

/** The user id "0" stands for everybody. */
export type TextItem = { text: string } | { emotion: string } | { atUserId: UserId };

export interface TextContent {
  contentType: Kind["TEXT"] | Kind["RICH_TEXT"];
  richMessage: TextItem[];
}

export interface PictureContent {
  contentType: Kind["IMAGE"] | Kind["CONTENT_IMAGEE"] | Kind["CONTENT_IMAGE_CDN"] | Kind["MV_IMAGE"];
  url: string;
  /** The path of the sender's own file. */
  path: string;
  name: string;
  size: number;
  width: number;
  height: number;
}

/** What the safety check has found, by `FileVerdict`: malware, and contents that must not leave the organisation. */
export interface FileFindings {
  virusState: number;
  virusInfo: string;
  dlpState: number;
  dlpInfo: string;
}

export interface FileContent {
  contentType: Kind["FILE"] | Kind["CONTENT_FLODER"] | Kind["kContentFileP2P"] | Kind["MV_FILE"];
  fileId: string;
  url: string;
  name: string;
  path: string;
  size: number;
  fileState: number;
  isFileExpired: boolean;
  onlyOnlinePreview: boolean;
  canOnlinePreview: boolean;
}

export interface VideoContent {
  contentType: Kind["VIDEO"];
  videoId: string;
  url: string;
  previewImgUrl: string;
  name: string;
  path: string;
  videoDuration: number;
  videoWidth: number;
  videoHeight: number;
  size: number;
}

export interface VoiceContent {
  contentType: Kind["VOICE"];
  voiceTime: number;
  url: string;
  fileId: string;
}

export interface StickerContent {
  contentType: Kind["EMOTION"];
  emotionUrl: string;
  emotionDescription: string;
  /** Empty for a sticker that the sender has collected. */
  emotionGroupId: string;
  width: number;
  height: number;
}

export interface LocationContent {
  contentType: Kind["LOCATION"];
  title: string;
  address: string;
  latitude: number;
  longitude: number;
  zoom: number;
}

export interface LinkContent {
  contentType: Kind["LINK"];
  title: string;
  description: string;
  url: string;
  previewImageUrl: string;
  /** Only set for an online document. */
  notaro?: { documentType: number; documentId?: string; mainid: string; mainidDesc: string };
}

export interface ForwardContent {
  contentType: Kind["FORWARD"] | Kind["MVFORWARD"];
  forwardMessage: ForwardedRecord;
}

export interface ForwardedRecord {
  title: string;
  count: number;
  isShareHistory: boolean;
  messages: ForwardedMessage[];
  /** Only set when the record was asked for in its short form. */
  leftOut?: LeftOut;
}

/** Sender, time and place of a forwarded message. */
export interface ForwardedOrigin {
  type: number;
  time: number;
  sender: UserId;
  uin: string;
  saasUin: string;
  from: string;
  name: string;
  corpanyId: string;
  corpanyName: string;
  conversationId: ConversationId;
  avatarUrl: string;
  showConvNickName: boolean;
  netStatus: number;
}

/** The origin, and the fields of the message's kind. */
export interface ForwardedMessage extends ForwardedOrigin {
  forwardMessage?: ForwardedRecord;
  [field: string]: unknown;
}

export interface DriveFileContent {
  contentType: Kind["kContentFileQZTARNZoqDisk"];
  cabora: { storeId: string; encryKey: string };
  name: string;
  size: number;
  fileId: string;
}

export interface PersonalCardContent {
  contentType: Kind["PersonalCard"];
  vid: UserId;
  name: string;
  englishName: string;
  corpName: string;
  job: string;
  imageUrl: string;
  isExternal: boolean;
}

export interface CallContent {
  contentType: Kind["kPVMergeSingleMsg"];
  word: string;
  inviteType: number;
  /** 1 cancelled, 2 rejected, 3 missed, 4 accepted, 5 finished */
  recordType: 1 | 2 | 3 | 4 | 5;
}

export interface ArticlesContent {
  contentType: Kind["APPNEWS"];
  articles: { title: string; content: string; url: string; previewImageUrl: string; uniqid: string }[];
}

export interface AppCardContent {
  contentType: Kind["APP_TEXT_CARD"];
  title: string;
  description: string;
  url: string;
  btnText: string;
}

/** A message from the organisation's administration. */
export interface AdministrationContent {
  contentType: Kind["ADMIN"];
  /** One of `AdminMessage`. */
  messageType: number;
  title: string;
  description: string;
  url: string;
  loginType: string;
}

export interface TaskCardContent {
  contentType: Kind["kDocPermissionApplyCard"] | Kind["kDiskPermissionApplyCard"];
  taskId: string;
  /** Whoever asks: `title` is their name. Empty in older messages. */
  vid: UserId;
  imageUrl: string;
  title: string;
  description: string;
  reason: string;
  approveText: string;
  finishInfo: string;
  menus: { key: string; text: string }[];
  buttons: { name: string; key: string; mobile_name: string; is_reject: boolean }[];
  isFinish: boolean;
  isReject: boolean;
  extraInfo: { image_url: string; title: string; detailItems: { key: string; value: string; jumpUrl: string }[] };
}

/** The answer to a request for access to a document or a file. */
export interface AccessReplyContent {
  contentType: Kind["kDocPermissionReplyCard"] | Kind["kDiskPermissionReplyCard"];
  row1: string;
  row2: string;
  row3: string;
  /** Only for a document. The fields below are only for a file. */
  doc_url: string;
  name: string;
  icon_url: string;
  cabora: { storeId: string };
  fileId: string;
  size: number;
}

/** A notice of the drive about an event there. */
export interface DriveNoticeContent {
  contentType: Kind["kZOQCloudDiskMessageV2"];
  /** Without `fileId` the notice is about the space. `destId` is the folder of the file. */
  cabora: { row1: string; row2: string; row3: string; fileId: string; spaceId: string; destId: string };
}

/** A notice that somebody was mentioned in a document. */
export interface MentionContent {
  contentType: Kind["kDocAssistantAtCard"];
  /** Whoever has mentioned them. Empty in older messages. */
  vid: UserId;
  userName: string;
  userAvator: string;
  title: string;
  content: string;
  docUrl: string;
}

export interface MeetingContent {
  contentType:
    | Kind["kVoipMeetingTextCard"]
    | Kind["kVoipMeetingMisscallCard"]
    | Kind["kVoipTovanaTextCard"]
    | Kind["kVoipTovanaMisscallCard"]
    | Kind["kVoipMeetingVideoTextCard"]
    | Kind["kVoipMeetingVideoMisscallCard"]
    | Kind["kVoipMeetingAttach"];
  meetingId: string;
  meetingTitle: string;
  theme: string;
  creator: string;
  creatorId: UserId;
  creatorAvatorUrl: string;
  remark: string;
  isVideo: boolean;
  meetingBeginTime: number;
  meetingEndTime: number;
  meetingMembers: { memberId: UserId; memberName: string; memberFlag: number }[];
  meetingMvIdList: string[];
  attach_list: unknown[];
  meetingStatus: number;
  meetingAppoingType: number;
}

/** Invites a whole chat to a meeting. */
export interface MeetingInviteContent {
  contentType: Kind["kPersonalFormMeetingStartNow"];
  meetingId: string;
  /** The topic of the meeting. */
  msg: string;
  imageUrl: string;
}

export interface EmergencyContent {
  contentType: Kind["kContentEmergency"];
  mainTitle: string;
  mainDesc: string;
  cardImageUrl: string;
  cardImageRatio: number;
  imageTextArea: { imageUrl: string; title: string; desc: string; type: number; url: string };
  verticalContentList: { title: string; desc: string }[];
  horizontalContentList: { keyName: string; value: string; type: number; url: string }[];
  jumpList: { title: string; url: string }[];
  cardAction: { type: number; url: string };
}

export interface ChatApplicationContent {
  contentType: Kind["kChatPermissionsApply"];
  applyUserId: UserId;
  applyTitle: string;
  applyContent: string;
  /** 0 open, 1 approved */
  applyState: 0 | 1;
}

export interface AuthorisationContent {
  contentType: Kind["kContentCloudServiceOpenTips"];
  /** The name of the service. */
  tipsType: string;
  tipsTitle: string;
}

/** A message of the service itself to a person. */
export interface SystemContent {
  contentType: Kind["BRIX_TEAM"];
  /** Of `BRIX_TEAM_TYPE`. */
  messageType: number;
  /** May hold simple markup. */
  content: string;
  /** Set for a request to sign in on a new device. The fields below describe that. */
  hasDeviceInfo: boolean;
  title: string;
  applyName: string;
  deviceName: string;
  osVersion: string;
  reason: string;
  /** Of `ApplicationState`. */
  state: number;
  vid: UserId;
  id: string;
}

/** A line about an event in the conversation. It has no bubble. The sender is the person who has caused the event. */
export type ControlContent =
  | { contentType: Kind["kChangeRoomName"] | Kind["kKickMember"] | Kind["kExitRoom"]; controlContent: string }
  | { contentType: Kind["kContentRoomDismissGeneral"]; controlContent: string }
  /** A group call has begun or ended. Both texts are the same. */
  | { contentType: Kind["kPVMergeMultiMsg"]; controlContent: string; word: string }
  | MembersContent
  | {
      contentType: Kind["kContentTextControl"];
      controlContent: string;
      controlType: number;
      linkText: string;
      extraContent: string;
    }
  | {
      contentType: Kind["kContentRoomTips"];
      controlContent: string;
      /** One entry for each company. */
      inviteeCorps: { users: MemberCompany[] }[];
    }
  | {
      /** A request to join, which only the owner and the administrators get. */
      contentType: Kind["kContentRoomConfirmMsg"];
      controlContent: string;
      confirmAddMemberMessageInfo: { fromvid: UserId; memberList: UserId[]; reason: string };
      ticket: string;
    }
  | {
      contentType: Kind["kRoomAdminModifyMessage"];
      controlContent: string;
      /** `cmdType` 0: these people have become administrators. */
      modifyAdminInfo: { adminList: UserId[]; cmdType: number; masterId: UserId };
    }
  | {
      contentType:
        | Kind["kAgreeChatPermissionsApplyNotify"]
        | Kind["kApprovedChatPermissionsApplyNotify"]
        | Kind["kYouHaveNotChatPermissionsToSendMessage"]
        | Kind["kAddFriendTips"]
        | Kind["kRedPacket"]
        | Kind["kMchRedPacketMsg"];
      controlContent: string;
    };

/** Members were added or removed, or the group was created with them. Pages make the sentence. */
export interface MembersContent {
  contentType: Kind["kAddRoomMember"] | Kind["kDeleteRoomMember"] | Kind["kCreateRoom"];
  controlContent: "";
  /** Ids joined by ";". */
  invitees: string;
  inviteeCorps: MemberCompany[];
  conversationInvite: number;
  /** Only set for the person who has added them. */
  isShareHistoryMsg?: boolean;
  /** The chat of two people from which the group was made. */
  singleConversationId?: ConversationId;
  originUidOfSConv?: UserId;
}

export interface MemberCompany {
  userId: UserId;
  corpanyId: string;
  corpanyName: string;
}

/** An entry in a list of files. An online document is an entry too, without size and path. */
export interface FileEntry<FileId> {
  messageId: MessageId;
  /** 1: a picture. 3: a file or video of a message. */
  messageType: 1 | 3;
  fileId: FileId;
  url: string;
  path: string;
  name: string;
  /** Empty when the file is not on this machine. */
  fileLocalPath: string;
  size: number;
  width: number;
  height: number;
  netStatus: number;
  sender: UserId;
  sendTime: number;
  receivedTime: number;
  conversationId: ConversationId;
  onlyOnlinePreview: boolean;
  canOnlinePreview: boolean;
  /** Only set for an online document. */
  notaro?: LinkContent["notaro"];
}
