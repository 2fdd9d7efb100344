import type { ValueOf } from "../valueOf.ts";

/** Kinds of conversations. The id of a conversation tells its kind. */
export const ConversationType = {
  Single: "S",
  Group: "R",
  App: "App",
  Admin: "Admin",
  Announce: "Announce",
  Approval: "Approval",
  CalendaAssistant: "CalendaAssistant",
  ChatPermissionsApply: "ChatPermissionsApply",
  CloudDisk: "CloudDisk",
  FileAssist: "FileAssist",
  HiddenAppConverge: "HiddenAppConverge",
  IndustryNews: "IndustryNews",
  Mail: "Mail",
  OpenAPIConversation: "OpenAPIConversation",
  Payment: "Payment",
  ServiceNotification: "ServiceNotification",
  ShieldConversationGroup: "ShieldConversationGroup",
  SMS: "SMS",
  SubApp: "SubApp",
  MarloRestStatus: "MarloRestStatus",
  WorkJournal: "WorkJournal",
  Meeting: "Meeting",
  /** The folder of all conversations with other companies. */
  OuterConv: "OuterConv",
  Cabora: "Cabora",
  Notaro: "Notaro",
  /** The folder of hidden applications; `HiddenAppConverge` is no conversation's kind. */
  AppFolder: "HIDDEN_APP_CONVERGE",
  Emergency: "Emergency",
} as const;
export type ConversationType = ValueOf<typeof ConversationType>;

/** Conversations of the built-in applications, by application id. That of any other application is "O:" and its id. */
export const SpecialConversationId: Readonly<Record<string, string>> = {
  ADMIN: "ADMIN",
  FILEASSIST: "FILEASSIST",
  MAIL: "MAIL",
  ANNOUNCE: "ANNOUNCE",
  APPROVAL: "APPROVAL",
  CALENDAR_ASSISTANT: "CALENDAR_ASSISTANT",
  SERVICE_NOTIFICATION: "SERVICE_NOTIFICATION",
  OpenAPIConversation: "OpenAPIConversation",
  CLOUD_DISK_ASSIST: "CLOUD_DISK_ASSIST",
  WORK_JOURNAL: "WORK_JOURNAL",
  PAYMENT: "PAYMENT",
  10059: "Y:10059",
  10058: "Y:10058",
  10055: "Y:10055",
  10085: "Y:10085",
  10050: "Y:10050",
  11002: "Y:11002",
  10081: "Y:10081",
  10082: "Y:10082",
  10077: "Y:10077",
};

/** How somebody has joined a group. */
export const ConversationInviteType = {
  kNormal: 0,
  kMivoraH5: 1,
  kRoomQrcode: 2,
  kFromSingle: 3,
  kFromGroup: 4,
} as const;
export type ConversationInviteType = ValueOf<typeof ConversationInviteType>;

/** Bits of a conversation's `flag`. */
export const RoomFlag = {
  fMaskValuable: 1 << 0,
  fMaskCorpRoom: 1 << 1,
  fMaskDismiss: 1 << 2,
  fMaskFeedback: 1 << 3,
  fMaskCorpClose: 1 << 4,
  fMaskIsDepartment: 1 << 5,
  fMaskIsPushFull: 1 << 6,
  fMaskIsOutContact: 1 << 7,
  fMaskMasterControl: 1 << 8,
  fMaskAllBan: 1 << 9,
  fMaskIsDismissGeneral: 1 << 10,
  fMaskReceipt: 1 << 12,
  fMaskConirmAddMember: 1 << 15,
  fMaskMivoraExternalRoom: 1 << 18,
  fMaskOldExternalRoomLarge: 1 << 19,
  fMaskIsPartyRoomClose: 1 << 25,
  fMaskSaveToContacts: 1 << 27,
  fMaskOpenNickName: 1 << 28,
  fMaskRobiddenQuitRoom: 1 << 30,
} as const;

/** Above this many members, external groups are named by those who manage them. */
export const NAMED_BY_ALL = 100;

export const ConversationStatusEnum = {
  kConversationActiveStatus: 0,
  kConversationInactiveStatus: 1,
  kConversationExitStatus: 2,
  kConversationDeadStatus: 3,
} as const;
export type ConversationStatusEnum = ValueOf<typeof ConversationStatusEnum>;

/** What is shown beside an open conversation. */
export const ConversationWinState = {
  normal: 0,
  showHistorySideBar: 1,
  showGroupMember: 2,
} as const;
export type ConversationWinState = ValueOf<typeof ConversationWinState>;

export const CHAT_APPLY_STATUS = {
  kApplyDisagree: 0,
  kApplyAlreadyAgree: 1,
} as const;
export type CHAT_APPLY_STATUS = ValueOf<typeof CHAT_APPLY_STATUS>;

/** Why a command for a conversation was refused. */
export const ConversationRefusal = {
  /** These people have no conversation yet. */
  notCreated: 2,
  /** Some of the people cannot join. The person decides whether the group begins without them. */
  someCannotJoin: 4,
  /** This person has left the group, or it was dismissed. */
  notMember: 72,
  /** A switch had the wanted state already. Pages treat it as a success. */
  unchanged: 151,
} as const;
