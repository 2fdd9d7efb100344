import type { ChainsOfPerson, ListPart } from "../../bridge/commands/profilePeople.ts";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { ArgsOf, Command, DataOf } from "../../bridge/native.ts";
import type { DepartmentId, DepartmentRecord, UserInRow } from "../../bridge/people.ts";
import { DirectoryRefusal, FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { UserType } from "../../common/codes/user.ts";
import { createMemberListInfoForDisplay } from "./conversation/memberOrder.ts";
import { conversationSortFun } from "./conversation/order.ts";
import { isExternalConv, isGroupConversation } from "./conversation/rules.ts";
import { conversation_cache } from "./conversationCache.ts";
import { $permission } from "./permission/permission.ts";
import { requestInTime } from "./requestInTime.ts";
import { forceGetSwitch, getSwitch } from "./switches.ts";
import { userPool } from "./userPool.ts";

type Directory = (UserInRow | DepartmentRecord)[];

/**
 * Questions to the directory. Lists reject when they cannot be read, because an empty list would look like an empty
 * department. Questions with yes and no, and those for single records, answer no or nothing.
 */
export interface ContactApi extends SharedApi, DividedApi {}

/** Questions with different commands for organisations that are divided into units. */
interface DividedApi {
  getMainUnit(): Promise<DepartmentRecord | undefined>;
  getRootDepartment(): Promise<DepartmentRecord | undefined>;
  isContactVisible(): Promise<boolean>;
  /** People first. "notReady": the department is still being loaded, and a push tells when it is there. */
  getDepartmentChildren(id: DepartmentId): Promise<Directory | "notReady">;
  /** Everybody in the department and below it, each person once. */
  getDepartAllMembers(id: DepartmentId): Promise<UserInRow[]>;
  /** Whether the person at this client belongs to a unit. */
  isUnitDivision(userId?: UserId): Promise<boolean>;
  getCurrUserUnitId(userId?: UserId): Promise<DepartmentId | null>;
  getDepartmentInfo(id: DepartmentId): Promise<DepartmentRecord | undefined>;
  /** In the order of the ids, without departments that cannot be read. */
  getDepartmentsByIds(ids: DepartmentId[]): Promise<DepartmentRecord[]>;
  /** The departments that may be picked as a whole. */
  canSelectAllBatch(ids: DepartmentId[]): Promise<ReadonlySet<DepartmentId>>;
  /** Tells the engine of a department that only the server knows, so that it can be opened. */
  saveSearchParty(serverCode: string): Promise<void>;
  /**
   * The departments that have changed since they were read. Without units this is always empty, because pushes tell
   * everything.
   */
  getNeedRefreshIds(ids: DepartmentId[]): Promise<DepartmentId[]>;
  isPartyidsMatchUnitid(ids: DepartmentId[], unitId: DepartmentId): Promise<DepartmentId[]>;
}

type SharedApi = typeof shared;

class Unread extends Error {
  readonly code: number;

  constructor(command: Command, code: number) {
    super(`${command}: ${code}`);
    this.code = code;
  }
}

/** Rejects unless the engine has done it. */
async function read<Name extends Command>(command: Name, args: ArgsOf<Name>): Promise<DataOf<Name>> {
  const { code, data } = await requestInTime<Name>(command, args);
  if (code !== 0) throw new Unread(command, code);
  return data;
}

const PEOPLE_AT_A_TIME = 500;

/** Reads large departments in parts, so that messages need not wait for all of them. */
async function readPeople(readPart: (part: ListPart) => Promise<{ users: UserInRow[]; total: number }>) {
  const people: UserInRow[] = [];
  for (;;) {
    const { users, total } = await readPart({ from: people.length, most: PEOPLE_AT_A_TIME });
    people.push(...users);
    if (users.length === 0 || people.length >= total) return people;
  }
}

/** A refusal means that there is none. No answer at all rejects, because an empty directory would be wrong. */
function found<Answer extends { code: number; data: unknown }>({ code, data }: Answer): Answer["data"] | undefined {
  if (code === UNREACHABLE) throw new Error("The directory cannot be reached");
  return code === 0 ? data : undefined;
}

const shared = {
  /** Shown in place of a directory that is hidden. */
  async companyName(): Promise<string> {
    const { code, data } = await requestInTime("profile/getLoginConfig", { queryCanAutoLogin: false });
    return code === 0 ? data.corpName : "";
  },

  /** Whether there are people or groups for which the cloud service has to be authorised. */
  async hasCollectOutContact(): Promise<boolean> {
    const { code, data } = await requestInTime("conversation/containExternalFrequentContact");
    return code === 0 && data.result;
  },
  async hasCollectOutConversation(): Promise<boolean> {
    const { code, data } = await requestInTime("conversation/hasCollectSaasConversation");
    return code === 0 && data.result;
  },

  isAuthorized: async () => (await $permission.isSupportCloudService()) && (await $permission.isAuthorized()),
  isUnitExternalContactOpened: () => $permission.isExternalContactOpened(),
  isExternalContactOpened: () => $permission.isExternalPermissionOpened(),

  /** People first, then departments. */
  async getFrequentContacts(): Promise<Directory> {
    const [{ userIdList }, { departmentIdList }] = await Promise.all([
      read("conversation/getFrequentContacts", undefined),
      read("conversation/getFrequentDepartments", { isSort: true }),
    ]);
    const [people, departments] = await Promise.all([
      userPool.getsByUserIdArr(userIdList, { arraytype: true }),
      currentContactApi.getDepartmentsByIds(departmentIdList.map(Number)),
    ]);
    return [...people, ...departments];
  },
  getCollectedConv: async () => (await read("conversation/getAllCollected", {})).conversations,
  getExternalContacts: async (): Promise<UserInRow[]> => (await read("profile/getAllExternalUsers", undefined)).lists,

  /** Groups that this window knows, the newest first. */
  getAllConv: () => groups().filter((group) => !isExternalConv(group)),
  getAllOutConv: () => groups().filter(isExternalConv),

  /** People only, in the order of the member list. */
  async getConvUsers(conversationId: ConversationId): Promise<UserInRow[]> {
    const [{ users }, isEnglishNameFirst] = await Promise.all([
      read("profile/getGroupMembersDisplayInfo", { conversationId }),
      getSwitch(FeatureSwitchKey.isNickNameHasPriority),
    ]);
    const conversation = conversation_cache.peekConv(conversationId);
    const { mem } = createMemberListInfoForDisplay(
      {
        convid: conversationId,
        creatorId: conversation?.creatorId ?? "",
        memberListInfo: users,
        hasManualDispOrder: conversation?.orderType === 1,
      },
      { isEnglishNameFirst: Boolean(isEnglishNameFirst) },
    );
    return mem.filter(({ userType }) => userType < UserType.kApp);
  },

  async getApplyUnreadCount(): Promise<number> {
    const { code, data } = await requestInTime("profile/getUnReadExternalApplyCount");
    return code === 0 ? data.result : 0;
  },

  getUserPaths: (userIds: UserId[]): Promise<ChainsOfPerson[]> => read("profile/getAllDepartmentChains", { userIds }),

  /** The ids from the top department down to the person. For people without a department only their own id. */
  async getUserCompletePaths(userIds: UserId[]): Promise<Map<UserId, string[]>> {
    const paths = await read("profile/getAllDepartmentIdPaths", { userIds });
    return new Map(userIds.filter(Boolean).map((userId) => [userId, paths[userId] ?? [userId]]));
  },

  async getDepartmentUserCount(departmentId: DepartmentId): Promise<number> {
    return (await read("profile/getDepartmentUserCount", { departmentId, type: "recursive" })).count;
  },

  async needSyncInitData(): Promise<boolean> {
    const { needSyncUserOrDepartmentData } = await requestInTime("profile/needSyncUserOrDepartmentData", {
      departmentId: 0,
    });
    return Boolean(needSyncUserOrDepartmentData);
  },
  /** Pushes tell how far it is. False: it was refused, and there will be none. */
  async syncAllOrganizationInfo(): Promise<boolean> {
    return (await requestInTime("profile/syncAllOrganizationInfo")).code === 0;
  },
};

function groups(): Readonly<ConversationRecord>[] {
  return conversation_cache.peekAll().filter(isGroupConversation).toSorted(conversationSortFun);
}

const classic: ContactApi = {
  ...shared,

  async getMainUnit() {
    return found(await requestInTime("profile/getMainUnit"));
  },

  async getRootDepartment() {
    return found(await requestInTime("profile/getRootParty"));
  },

  async isContactVisible() {
    const { code, data } = await requestInTime("profile/organizationLimitDisplay", {});
    return code !== 0 || !data.limit;
  },

  async getDepartmentChildren(departmentId) {
    const [missing, outdated] = await Promise.all([
      requestInTime("profile/needSyncUserOrDepartmentData", { departmentId }),
      departmentId === 0 ? undefined : requestInTime("profile/hasNeedUpdateTypeUserByDepartment", { departmentId }),
    ]);
    if (missing.needSyncUserOrDepartmentData || outdated?.hasNeedUpdateTypeUserByDepartment) {
      await read("profile/syncSubUserAndDepartmentNodesData", { departmentIds: [departmentId] });
      return "notReady";
    }
    const [people, { departments }] = await Promise.all([
      readPeople((part) => read("profile/getDepartmentUsers", { departmentId, ...part })),
      read("profile/getDepartments", { departmentId }),
    ]);
    return [...people, ...departments];
  },

  getDepartAllMembers: (departmentId) =>
    readPeople((part) => read("profile/getDepartmentUsers", { departmentId, type: "recursive", ...part })),

  async isUnitDivision(userId) {
    const { code, data } = await requestInTime("profile/hasUnitOrAdminDivisionByUser", { userId: userId ?? "" });
    return code === 0 && data.res;
  },

  async getCurrUserUnitId(userId) {
    if (!(await classic.isUnitDivision(userId))) return null;
    const { code, data } = await requestInTime("profile/getLoginUserMainUnitId");
    return code === 0 ? data.departmentId : null;
  },

  async getDepartmentInfo(departmentId) {
    const { code, data } = await requestInTime("profile/getDepartmentInfo", { departmentId });
    return code === 0 ? data : undefined;
  },

  async getDepartmentsByIds(ids) {
    const departments = await Promise.all(ids.map(classic.getDepartmentInfo));
    return departments.filter((department) => department !== undefined);
  },

  canSelectAllBatch: async (ids) => new Set(ids),
  saveSearchParty: async () => {},
  getNeedRefreshIds: async () => [],
  isPartyidsMatchUnitid: async (ids) => ids,
};

const byUnits: ContactApi = {
  ...shared,

  async getMainUnit() {
    return found(await requestInTime("profile/bigarchGetMainUnit"))?.department;
  },

  async getRootDepartment() {
    return found(await requestInTime("profile/bigarchGetRootParty"))?.department;
  },

  isContactVisible: async () => (await requestInTime("profile/bigarchGetRootParty")).code !== DirectoryRefusal.hidden,

  async getDepartmentChildren(departmentId) {
    let departments: DepartmentRecord[] = [];
    try {
      const people = await readPeople(async (part) => {
        const answer = await read("profile/GetNodesByDepartment", { departmentId, ...part });
        departments = answer.departments;
        return answer;
      });
      return [...people, ...departments];
    } catch (cause) {
      if (cause instanceof Unread && cause.code === DirectoryRefusal.loading) return "notReady";
      throw cause;
    }
  },

  getDepartAllMembers: (departmentId) =>
    readPeople(async (part) => {
      const { userInfos: users, total } = await read("profile/GetAllUsersByParty", { departmentId, ...part });
      return { users, total };
    }),

  isUnitDivision: async () => (await byUnits.getCurrUserUnitId()) !== null,

  async getCurrUserUnitId() {
    const { code, data } = await requestInTime("profile/bigarchGetMainUnit");
    return code === 0 ? data.department.departmentId : null;
  },

  getDepartmentInfo: async (id) => (await byUnits.getDepartmentsByIds([id]))[0],

  async getDepartmentsByIds(departmentIds) {
    const { code, data } = await requestInTime("profile/bigarchBatchGetParty", { departmentIds });
    return code === 0 ? data.departments : [];
  },

  async canSelectAllBatch(departmentIds) {
    if (departmentIds.length === 0) return new Set();
    const { code, data } = await requestInTime("profile/CheckCanSelectAll", { departmentIds });
    return new Set(departmentIds.filter((id) => code === 0 && data[id]));
  },

  async saveSearchParty(serverCode) {
    await requestInTime("profile/saveServerSearchParty", { serverCode });
  },

  async getNeedRefreshIds(partyIds) {
    const { code, data } = await requestInTime("profile/bigarchClickTabReload", { partyIds });
    return code === 0 ? data.change_partyids : [];
  },

  async isPartyidsMatchUnitid(partyids, unitid) {
    if (partyids.length === 0) return [];
    const { code, data } = await requestInTime("profile/isPartyidsMatchUnitid", { partyids, unitid });
    return code === 0 ? data.match_partyids : [];
  },
};

export let currentContactApi = classic;
/** Resolves when the right variant is known. Calls right after the start wait for it. */
export let contactApiChosen = Promise.resolve();

/** Called after the sign-in, and when the organisation's structure may have changed. */
export function initContactApi(): Promise<void> {
  contactApiChosen = choose(getSwitch);
  return contactApiChosen;
}

/** The same without the value that the main window has stored. */
export function reinitContactApi(): Promise<void> {
  contactApiChosen = choose(forceGetSwitch);
  return contactApiChosen;
}

async function choose(readSwitch: typeof getSwitch): Promise<void> {
  currentContactApi = (await readSwitch(FeatureSwitchKey.qz254_unit_arch)) ? byUnits : classic;
}
