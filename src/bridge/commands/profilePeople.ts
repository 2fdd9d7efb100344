import type { UserId } from "../ids.ts";
import type {
  CorpRecord,
  DepartmentChain,
  DepartmentId,
  DepartmentRecord,
  SaasUserRecord,
  UserInRow,
  UserRecord,
} from "../people.ts";

export interface ChainsOfPerson {
  userId: UserId;
  allDepartmentInfo: DepartmentChain[];
}

/** Each entry has one field: the given id, with the matching id of the other kind. */
type IdPairs = Record<string, string | number>[];

export interface PeopleCommands {
  "profile/getUser": {
    args: {
      userId: UserId;
      isQueryUserInfo?: boolean;
      isForceIpcGet?: boolean;
      needAvatar?: boolean;
      needDeparts?: boolean;
      needRefreshSelf?: boolean;
      arraytype?: boolean;
      source?: string | number;
    };
    data: UserRecord;
  };
  /** At most 500 people, in the order of the given ids. */
  "profile/getUserList": {
    args: {
      userIds: UserId[];
      /** The ids may be those of the cloud service. */
      isSaasUsers?: boolean;
      isQueryUserInfo?: boolean;
      simpleUser?: boolean;
      payload?: boolean;
      avatarExpectSize?: number;
      sourceType?: number;
      source?: string;
    };
    data: { users: UserRecord[] };
  };
  "profile/fetchSaasUser": { args: { userIds: UserId[]; isSaasUsers: true }; data: { userInfos: SaasUserRecord[] } };
  "profile/search": {
    args: { searchType: "user"; keyword: string; userCount: number; needContainMemberIds?: UserId[] };
    data: { userIdList: UserId[]; userDescList: { userId: UserId; userDescription: string }[] };
  };
  "profile/getUserAvatar": {
    args: { avatarUrl: string; avatarExpectSize?: number };
    data: { avatarLocalPath: string };
  };
  "profile/getAvatarsByUserId": {
    args: { userIds: UserId[]; avatarExpectSize?: number };
    data: { userAvatars: { userId: UserId; avatarUrl: string; avatarLocalPath: string }[] };
  };
  "profile/queryUserMobile": {
    args: { userIds: UserId[] };
    data: { mobileMap: { userId: UserId; mobile: string }[]; overLimit: boolean; overLimitMessage: string };
  };
  "profile/ModifyUserInfo": {
    args: {
      name: string;
      englishName?: string;
      gender?: number;
      phone?: string;
      email?: string;
      mobile?: string;
      position?: string;
      unit?: string;
      customerFields?: {
        fieldId: string;
        fieldName: string;
        fieldValue: string;
        fieldType: number;
        isExternalField: boolean;
        urlName?: string;
        url?: string;
      }[];
    };
    data: void;
  };
  /** `avatarUrl` is the absolute path of a PNG file. */
  "profile/ModifyUserAvator": { args: { avatarUrl: string }; data: void };
  "profile/changeColleagueRemark": { args: { userId: UserId; remark: string; description: string }; data: void };
  /** Does not change the remark, although `remark` is given. */
  "profile/changeExternalDescription": { args: { userId: UserId; remark: string; description: string }; data: void };
  "profile/getCorpInfoByUserId": { args: { userId: UserId }; data: CorpRecord };
  "profile/replaceCorpCardUrl": { args: { userId: UserId; url: string }; data: { url: string } };
  "profile/exchangeUserId2Vid": {
    args: { userIds?: string[]; openIds?: string[]; partyIds?: (string | number)[]; agentId?: number };
    data: { zorbinUserId2UserId: IdPairs; openId2UserId: IdPairs; partyId2DepartmentId: IdPairs };
  };
  "profile/exchangeUserId2VidHasCorp": {
    args: { userIds: string[]; agentId?: number; corpId?: string };
    data: { zorbinUserId2UserId: IdPairs };
  };
  "profile/exchangeVid2UserId": {
    args: { userIds?: UserId[]; departmentIds?: DepartmentId[]; agentId?: number };
    data: { userId2ZorbinUserId: IdPairs; departmentId2PartyId: IdPairs };
  };
  "profile/getIsForceAgentConfig": { args: void; data: void; beside: { isForceAgentConfig: boolean } };
}

/**
 * Large lists are read in parts, so that other commands are answered in between. `total` is the length of the whole
 * list.
 */
export interface ListPart {
  from?: number;
  most?: number;
}

export interface DirectoryCommands {
  "profile/needSyncUserOrDepartmentData": {
    args: { departmentId: DepartmentId };
    data: void;
    beside: { needSyncUserOrDepartmentData: boolean };
  };
  "profile/hasNeedUpdateTypeUserByDepartment": {
    args: { departmentId: DepartmentId };
    data: void;
    beside: { hasNeedUpdateTypeUserByDepartment: boolean };
  };
  "profile/syncSubUserAndDepartmentNodesData": { args: { departmentIds: DepartmentId[] }; data: void };
  "profile/syncAllOrganizationInfo": { args: void; data: void };
  "profile/refreshDepartments": { args: void | object; data: void };
  "profile/organizationLimitDisplay": { args: void | object; data: { limit: boolean } };
  "profile/getRootParty": { args: void; data: DepartmentRecord };
  /** Refused when the person belongs to no unit. */
  "profile/getMainUnit": { args: void; data: DepartmentRecord };
  "profile/hasUnitOrAdminDivisionByUser": { args: { userId: UserId | "" }; data: { res: boolean } };
  "profile/getLoginUserMainUnitId": { args: void; data: { departmentId: DepartmentId } };
  "profile/getLoginUserShownUnit": { args: void; data: { departmentIds: DepartmentId[] } };
  "profile/getDepartmentInfo": {
    args: { departmentId: DepartmentId; needSuperiorDept?: boolean };
    data: DepartmentRecord;
  };
  "profile/getDepartments": { args: { departmentId: DepartmentId }; data: { departments: DepartmentRecord[] } };
  "profile/getDepartmentUsers": {
    args: { departmentId: DepartmentId; type?: "recursive" } & ListPart;
    data: { users: UserInRow[]; total: number };
  };
  "profile/getDepartmentUserCount": {
    args: { departmentId: DepartmentId; type?: "recursive" };
    data: { count: number };
  };
  "profile/getDepartmentChain": { args: { userId: UserId }; data: ChainsOfPerson };
  "profile/getAllDepartmentChains": { args: { userIds: UserId[] }; data: ChainsOfPerson[] };
  "profile/getAllDepartmentIdPaths": { args: { userIds: UserId[] }; data: Record<UserId, string[]> };
  "profile/getDepartmentChainWithDepartmentId": {
    args: { departmentId: DepartmentId | "" };
    data: { departmentIds: DepartmentId[]; departmentChain: string };
  };
}

/** The same for organisations that are divided into units. */
export interface UnitCommands {
  "profile/bigarchGetRootParty": { args: void; data: { department: DepartmentRecord } };
  "profile/bigarchGetMainUnit": { args: void; data: { department: DepartmentRecord } };
  "profile/bigarchBatchGetParty": {
    args: { departmentIds: DepartmentId[] };
    data: { departments: DepartmentRecord[] };
  };
  "profile/GetNodesByDepartment": {
    args: { departmentId: DepartmentId } & ListPart;
    data: { users: UserInRow[]; total: number; departments: DepartmentRecord[] };
  };
  "profile/GetAllUsersByParty": {
    args: { departmentId: DepartmentId } & ListPart;
    data: { userInfos: UserInRow[]; total: number };
  };
  "profile/CheckCanSelectAll": { args: { departmentIds: DepartmentId[] }; data: Record<DepartmentId, boolean> };
  "profile/bigarchClickTabReload": { args: { partyIds: DepartmentId[] }; data: { change_partyids: DepartmentId[] } };
  "profile/isPartyidsMatchUnitid": {
    args: { partyids: DepartmentId[]; unitid: DepartmentId };
    data: { match_partyids: DepartmentId[] };
  };
  "profile/saveServerSearchParty": { args: { serverCode: string }; data: void };
}

/** What a person has marked in the directory. */
export interface FavouriteCommands {
  "conversation/changeFrequentContacts": { args: { userIds: UserId[]; isAdd: boolean }; data: void };
  "conversation/getFrequentContacts": { args: void; data: { userIdList: UserId[] } };
  "conversation/isFrequentContact": { args: { userId: UserId }; data: { result: boolean } };
  "conversation/containExternalFrequentContact": { args: void; data: { result: boolean } };
  "conversation/changeFrequentDepartments": {
    args: { departmentIds: (string | DepartmentId)[]; isAdd: boolean };
    data: void;
  };
  "conversation/getFrequentDepartments": { args: void | { isSort: boolean }; data: { departmentIdList: string[] } };
  "conversation/isFrequentDepartment": { args: { departmentId: string | DepartmentId }; data: { result: boolean } };
}
