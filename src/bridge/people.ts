import type { CorpAuthType, UserQuerySource, UserType } from "../common/codes/user.ts";
import type { UserId } from "./ids.ts";

/** 0 stands for the whole directory. */
export type DepartmentId = number;

/** A person, with the fields that the person who asks may see. */
export interface UserRecord {
  userId: UserId;
  account: string;
  userType: UserType;
  /** The person has left the organisation. The record can still be read. */
  isUserDeleted: boolean;
  joinTime: number;
  name: string;
  englishName: string;
  /** The name in pinyin, with a space between syllables: without them "cheng yi" would come before "chen zhi". */
  py: string;
  /** The name and the note that the person who asks has given this person. */
  remarkName: string;
  description: string;
  /** 1 male, 2 female */
  gender: 0 | 1 | 2;
  /** The key of a picture for `profile/getUserAvatar`, no address that a page can load. It changes with the picture. */
  avatarUrl: string;
  /** The absolute path of that picture, if it is on this machine. */
  localAvatar?: string;
  mobile: string;
  internationCode: string;
  phone: string;
  emailAddr: string;
  position: string;
  hasMobile: boolean;
  isMobileVerified: boolean;
  /** The number is hidden: `mobile` is empty, and `profile/queryUserMobile` reveals it. */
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
  /** "0": the person has not authorised the cloud service. */
  saasUserId: string;
  hasVerifiedRealName: boolean;
  realName?: string;
  isExternal: boolean;

  // Only set for people of other companies. Pages recognise them by `corpany`.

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

  // Added by pages when they know it.

  allDepartmentInfo?: DepartmentChain[];
  avatarLocalPath?: string;
  nickName?: string;
  saasRealName?: string;
  hasVerifiedRealName_saas?: boolean;
  externalFieldSetting?: ExternalFieldSetting;
  /** The person who has sent the personal card by which this one was found. */
  senderOfPersonalCard?: UserId;
}

/**
 * The fields that rows and permission checks need. Members of large departments have only these, and no empty, false or
 * usual values.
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

/** The fields that a person shows to people of other companies. */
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
  /** The field can be shown to people of other companies. */
  isExternalField: boolean;
}

export interface FriendSourceInfo {
  sourceTips: string;
}

/** One department of a person, with those above it. The main department comes first. */
export interface DepartmentChain {
  /** The top department comes first. */
  departmentIds: DepartmentId[];
  /** The names of these departments, joined by "/". */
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
  /** Only set for a department that a search on the server has found. The server needs it to list the department. */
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

/** Some callers read the entry itself, others its `user`. */
export type ExternalContactEntry = UserRecord & { user: UserRecord };

/** A record with the fields that the person shows to other companies. */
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

/** Which fields of a person are needed, and how recent they have to be. */
export interface UserQuery {
  needAvatar?: boolean;
  needDeparts?: boolean;
  /** Read the signed-in person anew. */
  needRefreshSelf?: boolean;
  /** Read everybody anew. */
  isQueryUserInfo?: boolean;
  isForceIpcGet?: boolean;
  isSaasUsers?: boolean;
  simpleUser?: boolean;
  source?: UserQuerySource;
}
