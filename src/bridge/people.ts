import type { CorpAuthType, UserQuerySource, UserType } from "../common/codes/user.ts";
import type { UserId } from "./ids.ts";

/** 0 is the whole directory. */
export type DepartmentId = number;

/** A person as the one who asks may see it: two people get two different records of a third. */
export interface UserRecord {
  userId: UserId;
  account: string;
  userType: UserType;
  /** Has left. The record stays readable. */
  isUserDeleted: boolean;
  joinTime: number;
  name: string;
  englishName: string;
  /** The name's spelling in Latin letters, without blanks. */
  py: string;
  /** The asker's own name and note for this person. */
  remarkName: string;
  description: string;
  /** 1 male, 2 female */
  gender: 0 | 1 | 2;
  /** Names a picture for `profile/getUserAvatar`; it is nothing that a page could load. A new picture has a new one. */
  avatarUrl: string;
  /** Absolute path of that picture, when it is on this machine already. */
  localAvatar?: string;
  mobile: string;
  internationCode: string;
  phone: string;
  emailAddr: string;
  position: string;
  hasMobile: boolean;
  isMobileVerified: boolean;
  /** `mobile` stays empty: `profile/queryUserMobile` reveals it. */
  isMobileFilterModeOn: boolean;
  isHideMobile: boolean;
  isHidePhone: boolean;
  isHideEmail: boolean;
  isHideEnglishName: boolean;
  isHidePosition: boolean;
  isHideUnit: boolean;
  unitName: string;
  unitLink: string;
  unitId?: DepartmentId;
  corpanyId: string;
  corpName: string;
  customFields: CustomField[];
  /** "0": the cloud service is not authorised. */
  saasUserId: string;
  hasVerifiedRealName: boolean;
  realName?: string;
  isExternal: boolean;

  // Only people of other companies have these. Clients take whoever has `corpany` for one of them.

  corpany?: CorpRecord;
  externalCompanyName?: string;
  externJob?: string;
  MVOpenId?: string;
  mv_open_id?: string;
  isAccepted?: boolean;
  isStranger?: boolean;
  isWaitConfirm?: boolean;
  applyReason?: string;
  friendSourceInfo?: FriendSourceInfo;

  // What pages add as they learn it.

  allDepartmentInfo?: DepartmentChain[];
  avatarLocalPath?: string;
  nickName?: string;
  saasRealName?: string;
  hasVerifiedRealName_saas?: boolean;
  externalFieldSetting?: ExternalFieldSetting;
  /** Who has shared the card that the person was found by. */
  senderOfPersonalCard?: UserId;
}

/**
 * What rows show of a person, and what permissions ask about. Departments of thousands come in these, without whatever
 * is empty, false or usual.
 */
export type UserInRow = Pick<UserRecord, "userId" | "name"> &
  Partial<
    Pick<
      UserRecord,
      | "englishName"
      | "remarkName"
      | "userType"
      | "unitName"
      | "isUserDeleted"
      | "isExternal"
      | "isAccepted"
      | "realName"
      | "corpany"
      | "corpanyId"
      | "externalCompanyName"
    >
  >;

/** What somebody shows to people of other companies. */
export interface ExternalFieldSetting {
  isShowMobile_ex: boolean;
  isShowEmail_ex: boolean;
  isShowEnglishName_ex: boolean;
  isShowPosition_ex: boolean;
  hasVerifiedRealName_saas?: boolean;
  saasRealName?: string;
  userId?: UserId;
}

export interface CustomField {
  fieldId: string;
  name: string;
  /** 0 text, 1 link */
  fieldType: number;
  value: string;
  urlInfo: { name: string; url: string };
  /** Meant for people of other companies. */
  isExternalField: boolean;
}

export interface FriendSourceInfo {
  sourceTips: string;
}

/** One department of a person. The main one comes first. */
export interface DepartmentChain {
  /** The outermost comes first. */
  departmentIds: DepartmentId[];
  /** The names on that way, joined by "/". */
  departmentChain: string;
  departmentChainDesc: string;
  departmentIdInfoArray: { departmentid: DepartmentId; job: string; is_main_department: boolean }[];
}

export interface DepartmentRecord {
  departmentId: DepartmentId;
  name: string;
  /** Absent on the top department. */
  superiorDepartmentId?: DepartmentId;
  superiorName: string;
  parentDepartmentName: string;
  /** Of a department that the server has found: it has to hear this before it can be looked into. */
  serverCode?: string;
}

export interface CorpRecord {
  corpanyId: string;
  corpShortName: string;
  name: string;
  corpanyInfoUrl: string;
  corpAuthType: CorpAuthType;
}

export interface ExternalApplyRecord {
  userId: UserId;
  user: UserRecord;
  isAccepted: boolean;
  applyReason: string;
  friendSourceInfo: FriendSourceInfo;
}

/** Some callers read the entry, others its `user`. */
export type ExternalContactEntry = UserRecord & { user: UserRecord };

/** With what the person shows to other companies. */
export interface SaasUserRecord extends UserRecord {
  isExternalHideMobile: boolean;
  isExternalHideEmail: boolean;
  isExternalHideEnglishName: boolean;
  isExternalHidePosition: boolean;
}

export interface ExternalSearchRecord {
  userId: UserId;
  name: string;
  /** Empty unless the person writes from the consumer messenger. */
  mv_open_id: string;
  corpany_id: string;
  avator_url: string;
  isContact: boolean;
}

/** How much is asked for about somebody, and how new it has to be. */
export interface UserQuery {
  needAvatar?: boolean;
  needDeparts?: boolean;
  /** What is known of the person signed in is too old. */
  needRefreshSelf?: boolean;
  /** What is known of anybody is too old. */
  isQueryUserInfo?: boolean;
  isForceIpcGet?: boolean;
  isSaasUsers?: boolean;
  simpleUser?: boolean;
  source?: UserQuerySource;
}
