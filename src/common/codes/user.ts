import type { ValueOf } from "../valueOf.ts";

/** Types of accounts. `kApp` and higher values are no people. */
export const UserType = {
  kNormal: 0,
  kInnerCustomer: 1,
  kOuterExclusiveCustomer: 2,
  kOuterCallCenterCustomer: 3,
  /** A person who uses the consumer messenger. */
  kOuterUser: 4,
  kVip: 5,
  kApp: 6,
  kRobot: 7,
} as const;
export type UserType = ValueOf<typeof UserType>;

/** The company id of all people who use the consumer messenger. */
export const kMvCorpId = "1234567890123456";
/** The name of that messenger, in every language. */
export const MESSENGER_NAME = "Mivora";

export const CorpAuthType = {
  kUNAUTH_COMMON_CORP: 0,
  kUNAUTH_CORP_FAMOUS: 1,
  kAUTH_CORP: 2,
  kON_AUTH: 3,
  kAUTH_EXPIRED: 4,
  kAUTH_ANNUAL: 5,
} as const;
export type CorpAuthType = ValueOf<typeof CorpAuthType>;

/** The part of the client that asks for a person's record. */
export const UserQuerySource = {
  kUNKNOWN: "kUNKNOWN",
  kLOGIN: "kLOGIN",
  kPERMISSION_AUTH: "kPERMISSION_AUTH",
  kPROFILE: "kPROFILE",
  kPERSONALCARD: "kPERSONALCARD",
  kHISTORY_SEARCH: "kHISTORY_SEARCH",
  kVOIP: "kVOIP",
  kMEETING: "kMEETING",
  kCABORA: "kCABORA",
  kCHATLIST_PICKER: "kCHATLIST_PICKER",
  kEDITOR: "kEDITOR",
  kCONTACT: "kCONTACT",
  kCHAT: "kCHAT",
  kCHAT_MEMBERLIST: "kCHAT_MEMBERLIST",
  kCHAT_TOPBAR: "kCHAT_TOPBAR",
  kCHAT_GROUP_MANAGE: "kCHAT_GROUP_MANAGE",
} as const;
export type UserQuerySource = ValueOf<typeof UserQuerySource>;

/** Numbers by which the organisation names the fields of a profile that members cannot change. */
export const ProfileField = {
  name: 1,
  gender: 2,
  email: 4,
  englishName: 5,
  mobile: 6,
  phone: 7,
  position: 8,
  avatar: 9,
} as const;

/** Layouts of the profile card. */
export const UserProfileShowType = {
  InternalUserType: 0,
  ContactInternalDetailType: 1,
  ExternalUserType: 2,
  ContactExternalDetailType: 3,
} as const;
export type UserProfileShowType = ValueOf<typeof UserProfileShowType>;

/** Bits: the places that a profile card was opened from. */
export const UserProfileFromType = {
  normal: 1 << 0,
  addNewExternal: 1 << 1,
  contact: 1 << 2,
  group: 1 << 3,
  personCard: 1 << 4,
  newApply: 1 << 5,
  external: 1 << 6,
} as const;

export const UserForbiddenType = {
  canChat: "CAN_CHAT",
  canApply: "CAN_APPLY",
  canNot: "CAN_NOT",
} as const;
export type UserForbiddenType = ValueOf<typeof UserForbiddenType>;

/** Two sets of codes in one table: the same number can mean either. */
export const ContactType = {
  // Sources of a directory.
  FROM_TYPE_DEFAULT: 0,
  FROM_TYPE_DEPARTMENT: 1,
  FROM_TYPE_ORVANE_PARTNER: 2,
  FROM_TYPE_CIRCLE_CORP: 3,
  FROM_TYPE_GROUP_CORP: 4,

  // Kinds of entries.
  CONTACT_TYPE_USER: 1,
  CONTACT_TYPE_DEPARTMENT: 2,
  CONTACT_TYPE_CONVERSATION: 3,
  CONTACT_TYPE_SPECIAL_UI_CONTACT: 4,
  CONTACT_TYPE_PHONE_CONTACT: 5,
  CONTACT_TYPE_COLLECTION: 6,
  CONTACT_TYPE_MAIL: 7,
  CONTACT_TYPE_FRIEND: 8,
  CONTACT_TYPE_TEMP_PHONE_PSTN: 9,
  CONTACT_TYPE_MIVORA: 10,
  CONTACT_TYPE_APPLY: 11,
  CONTACT_TYPE_UNIT: 12,
} as const;

/** Operations on an external contact, or on a request to become one. */
export const ExternalOperateType = {
  kUnknow: 0,
  kAdd: 1,
  kAgree: 2,
  kDeleteFriend: 3,
  kDeleteApply: 4,
  kApplyRead: 5,
  kCheckContact: 6,
  kColleagueRead: 7,
  kUpdateInfo: 8,
  kDelWorkmate: 9,
  kUpdateRealMark: 10,
  kCheckDisMissContract: 11,
  kSwitchDisMissContact: 12,
  kRefuseDisMissContact: 13,
  kSendMsg: 14,
  kUpdateRemarkInfo: 17,
  kUpdateBothRemarks: 1000,
} as const;
export type ExternalOperateType = ValueOf<typeof ExternalOperateType>;

/** Where somebody from another company was met. */
export const ContactSource = { new: 1, search: 4, card: 101, group: 102, singleChat: 104, none: 1000 } as const;
export type ContactSource = ValueOf<typeof ContactSource>;

/** The presence that colleagues see. */
export const PresenceCode = { online: 1, offline: 2, away: 3 } as const;
export type PresenceCode = ValueOf<typeof PresenceCode>;

/** Actions after which somebody counts as a frequent contact. */
export const FreqContactSourceType = {
  single: 0,
  profile: 3,
} as const;
export type FreqContactSourceType = ValueOf<typeof FreqContactSourceType>;

/** Why a person is signed out. */
export const LogoutPushCode = {
  LOGOUT_SELF: 0,
  EXPIRED: 1,
  OUT_BY_PC: 2,
  OUT_BY_MOBILE: 3,
  RESET_PWD: 4,
  RESET_PWD_EXPIRED: 16,
} as const;
export type LogoutPushCode = ValueOf<typeof LogoutPushCode>;
