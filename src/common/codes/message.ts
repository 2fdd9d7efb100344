import type { ValueOf } from "../valueOf.ts";

/** Kinds of messages. Those from 1001 on report events and were written by nobody. */
export const ContentType = {
  TEXT: 0,
  IMAGE: 1,
  RICH_TEXT: 2,
  FILE: 3,
  FORWARD: 4,
  VIDEO: 5,
  LOCATION: 6,
  CONTENT_IMAGEE: 7,
  CONTENT_FILE: 8,
  VOICE: 9,
  CONTENT_APP: 10,
  LINK: 13,
  CONTENT_IMAGE_CDN: 14,
  CONTENT_FILE_CDN: 15,
  VOICE_CDN: 16,
  VIDEO_CDN: 17,
  APPROVAL: 18,
  kContentFileNewTarn: 20,
  kVideoNewTarn: 22,
  kVideoFullCND: 23,
  kRedPacket: 26,
  EMOTION: 29,
  CARD_PC: 32,
  kContentFileP2P: 34,
  APPNEWS: 35,
  MVFORWARD: 36,
  APP_TEXT_CARD: 38,
  kPVMergeSingleMsg: 40,
  PersonalCard: 41,
  kCompanyRedPacket: 45,
  IMAGE_QZTARN_ENCRYPT: 48,
  kContentVideoQZTARNEncrypt: 51,
  kChatPermissionsApply: 63,
  kSendChatApply: 64,
  kMchRedPacketMsg: 76,
  kMinProgrameShareMsg: 78,
  kJobSummarySuperAdminMsg: 81,
  kVoipMeetingTextCard: 95,
  kVoipMeetingMisscallCard: 96,
  kVoipTovanaTextCard: 97,
  kVoipTovanaMisscallCard: 98,
  kVoipMeetingVideoTextCard: 99,
  kVoipMeetingVideoMisscallCard: 100,
  MV_IMAGE: 101,
  MV_FILE: 102,
  kContentMvCdnVideo: 103,
  kDocAssistantAtCard: 120,
  kVoipMeetingAttach: 133,
  READANDBURN: 202,
  kContentFileQZTARNZoqDisk: 221,
  ADMIN: 501,
  BRIX_TEAM: 502,
  kZOQCloudDiskMessageV2: 520,
  kDocPermissionApplyCard: 525,
  kDocPermissionReplyCard: 526,
  kDiskPermissionApplyCard: 530,
  kDiskPermissionReplyCard: 531,
  kPersonalFormMeetingStartNow: 533,
  kContentEmergency: 601,
  /** Only in records for pages: stands for a kind that this client does not know. A newer one may have sent it. */
  UNSUPPORTED: 997,
  /** Only in records for pages: replaces a content that is invalid or that no page can show. */
  UNREADABLE: 998,
  CONTENT_FLODER: 999,
  kChangeRoomName: 1001,
  kAddRoomMember: 1002,
  kDeleteRoomMember: 1003,
  kKickMember: 1004,
  kExitRoom: 1005,
  kCreateRoom: 1006,
  kConfirmMessageSender: 1007,
  kConfirmMessageReceive: 1008,
  kContentTextControl: 1011,
  kRedPacketAck: 1013,
  kCorpRoomControl: 1016,
  kCorpRoomInvite: 1017,
  kPVMergeMultiMsg: 1018,
  kContentRoomTips: 1022,
  kContentRoomDismissGeneral: 1023,
  kContentRoomConfirmMsg: 1029,
  kContentIdSysTips: 1037,
  kRoomAdminModifyMessage: 1043,
  kAgreeChatPermissionsApplyNotify: 1090,
  kApprovedChatPermissionsApplyNotify: 1091,
  kYouHaveNotChatPermissionsToSendMessage: 1092,
  kChatHasExpiredAndNotPermissionToSendMessage: 1093,
  kWaitingForOtherApproveChatPermissionApply: 1094,
  kWaitForOutContactsAgreeJoinRoom: 1095,
  kLocalDefineControlText: 1997,
  kAddFriendTips: 1998,
  kFileAssistControlLogin: 2101,
  kContentCloudServiceOpenTips: 2980,
  kHasExternalCorpanyUserInRoom: 10002,
} as const;
export type ContentType = ValueOf<typeof ContentType>;

/** Bits of a message's `flag`. */
export const MessageFlag = {
  kDel: 1 << 0,
  kIsReceipt: 1 << 1,
  kHasRead: 1 << 2,
  kHasAtMe: 1 << 3,
  kHasConfirm: 1 << 4,
  kIsRevoke: 1 << 5,
  kIsPersonClock: 1 << 6,
  kIsPublicClock: 1 << 7,
  kQuotoMessage: 1 << 9,
  /** Includes the bit of `kIsRevoke`, so that testing for that finds these messages too. */
  kRevokeByAck: (1 << 5) | (1 << 12),
  kEnterNeedReadMode: 1 << 14,
  kThirdPartyEncrypt: 1 << 15,
  kRoomNotice: 1 << 16,
  kReadModeReceipt: 1 << 17,
  kBurnAfterRead: 1 << 18,
  kReadBurnt: 1 << 19,
  kMessageSendFailed: 1 << 22,
  kOutContactFileForbidResend: 1 << 23,

  // These two are no bits, but compared with the `contentType` of a message.
  kKickMember: ContentType.kKickMember,
  kContentRoomDismissGeneral: ContentType.kContentRoomDismissGeneral,
} as const;

/** Changes to a message that pushes report. */
export const ReadPushMsgType = {
  kVoiceMessage: 0,
  kConfirmMessage: 1,
  kPVMergeMessage: 2,
  kAppTaskCardMessage: 3,
} as const;
export type ReadPushMsgType = ValueOf<typeof ReadPushMsgType>;

/** The list that shows a message. */
export const MessageSource = {
  main: 0,
  history: 1,
  sideHistoryMsg: 2,
  sideHistoryFile: 3,
  historyMsg: 4,
  historyFile: 5,
  forward: 6,
  favorite: 7,
  shareHistoryMsg: 8,
} as const;
export type MessageSource = ValueOf<typeof MessageSource>;

export const FileStatus = {
  normal: "normal",
  downloading: "downloading",
  downloadSuccess: "downloaded",
  downloadCancel: "downloadCancel",
  downloadFailed: "failed",
  compressProgress: "compressProgress",
  compressFinish: "compressFinish",
  uploading: "uploading",
  uploadFinish: "uploadFinish",
} as const;
export type FileStatus = ValueOf<typeof FileStatus>;

/** Results of the organisation's safety check of a file. Higher values mean that the check has failed. */
export const FileVerdict = { running: 0, passed: 1, blocked: 2, warning: 3 } as const;

export const RetryState = {
  Idle: 0,
  Handle: 1,
} as const;
export type RetryState = ValueOf<typeof RetryState>;

/** Kinds of messages to administrators. */
export const AdminMessage = {
  UNKNOWN_TYPE: 0,
  MEMBER_ENTER_INVITE_TYPE: 1001,
  PSTN_PAY_SUCCESS_TYPE: 1002,
  OPEN_APP_TYPE: 1003,
  ENTERPRISE_APP_TYPE: 1004,
  INVITE_MEMBER_ENTER_TYPE: 1005,
  PSTN_BLANCE_LACK_TYPE: 1006,
  PSTN_FREE_GIFT_TYPE: 1007,
  APPLY_ENTERPRISE_APP_TYPE: 1008,
  SECEDE_CORP_TYPE: 1009,
  TRANSFER_SUPERADMIN_TYPE: 1010,
  SET_SUBADMIN_TYPE: 1011,
  MEMBER_EXPAND_TYPE: 1012,
  APP_EVENT_START_TYPE: 1013,
  CORP_VERIFY_TYPE: 1014,
  PER_QUOTA_TYPE: 1015,
  INVITE_HONGBAO_TYPE: 1016,
  MARKET_APPINFO_TYPE: 1017,
  MEMBER_RECORD_ANALISYS: 1018,
  COMMON_TIBCARD_MESSAGE: 1019,
} as const;
export type AdminMessage = ValueOf<typeof AdminMessage>;

/** Kinds of messages from the service's own account. */
export const BRIX_TEAM_TYPE = {
  nweDeviceCheck: 1004,
  newUserEnterVirtualCorp: 1008,
  needModifyMobile: 1010,
  needModifyMobileAdminChange: 1011,
} as const;
export type BRIX_TEAM_TYPE = ValueOf<typeof BRIX_TEAM_TYPE>;

/** Kinds of favourites by which lists are filtered. */
export const CollectionType = {
  kCollectionText: 1,
  kCollectionImage: 2,
  kCollectionVoice: 3,
  kCollectionVideo: 4,
  kCollectionFile: 5,
  kCollectionChat: 6,
  kCollectionLocation: 7,
  KCollectionLink: 8,
  kCollectionEmotion: 9,
  kCollectionEncrypted: 10,
} as const;
export type CollectionType = ValueOf<typeof CollectionType>;

/** Why a picture was not added to somebody's stickers. */
export const StickerRefusal = { isThere: 23, full: 24 } as const;

/** Why a file was not sent or received. */
export const TransferFailure = {
  /** Also for failures that have no code of their own. */
  failed: 1,
  cancelled: 2,
  unsupported: 3,
  missing: 9,
  tooLarge: 11,
  expired: 15,
} as const;

/** In the ids of files that were sent while the safety check was on. They are finished only when it has ended. */
export const CHECKED_FILE = "!=!=:";

/**
 * Kinds of messages with which people send a file. Lists, searches and limits of files go by this. Online documents are
 * among the files too, but travel as links.
 */
export const FileKinds = {
  uploaded: [ContentType.FILE, ContentType.CONTENT_FLODER],
  fromDrive: [ContentType.kContentFileQZTARNZoqDisk],
  pictures: [ContentType.IMAGE],
  videos: [ContentType.VIDEO],
} as const;
