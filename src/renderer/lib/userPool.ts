import type { UserId } from "../../bridge/ids.ts";
import { broadcast, onPush } from "../../bridge/ipcBridge.ts";
import { ipcGetMainWinId, ipcOnWithReturn, ipcSendToWithCallback } from "../../bridge/pageHelpers.ts";
import type { UserQuery, UserRecord } from "../../bridge/people.ts";
import { byId } from "../../common/byId.ts";
import { UserQuerySource } from "../../common/codes/user.ts";
import { defaultAvatar, fileCache } from "./fileCache.ts";
import { fileInLocal } from "./filePathUtil.ts";
import { RecentMap } from "./recentMap.ts";

export type UsersById = Partial<Record<UserId, UserRecord>>;

/** Implemented by the store, which asks the engine. */
export interface UserSource {
  currentUserId(): UserId | undefined;
  getUser(query: UserQuery & { userId: UserId }): Promise<UserRecord | undefined>;
  getUsers(query: UserQuery & { userIds: UserId[]; arraytype: true }): Promise<UserRecord[]>;
}

const GET = "MAIN_RENDER_USERPOOL";
const ANSWERED_WITHIN_MS = 10_000;
/** The user id that stands for everybody. */
const NOBODY = "0";

const users = new RecentMap<UserId, UserRecord>(500);
const polledIds = new Set<UserId>();
let source: UserSource | undefined;
let isOwner = false;
/** Counted up when the pool is emptied: answers to earlier requests are dropped. */
let session = 0;

/** Records of all people that this window has shown. The main window asks the engine for all windows. */
export const userPool = {
  buildDefaultOption: () => ({
    arraytype: false,
    needAvatar: false,
    isQueryUserInfo: false,
    needDeparts: false,
    needRefreshSelf: false,
    isForceIpcGet: false,
    source: UserQuerySource.kUNKNOWN as UserQuerySource,
  }),

  async getByUserId(userId: UserId, query: UserQuery = {}): Promise<UserRecord | undefined> {
    return (await find([userId], query)).get(userId);
  },

  getsByUserIdArr,

  getCachedByUserId: (userId: UserId): UserRecord | undefined => users.get(userId),

  /** Merges the record into the known one, and answers the result. */
  set(record: UserRecord): UserRecord {
    const known = users.get(record.userId);
    const merged = known && known !== record ? merge(known, record) : record;
    users.set(record.userId, merged);
    return merged;
  },

  /** Sends new records to all windows. */
  updateToUserPool(...records: UserRecord[]): void {
    const named = records.filter(({ userId }) => userId);
    if (named.length === 0) return;
    tell("customevent/updateUserPool", Object.fromEntries(named.map((record) => [record.userId, record])));
  },

  userUpdateBroadcast(changed: UsersById): void {
    if (Object.keys(changed).length > 0) tell("customevent/userUpdated", changed);
  },

  // Only people whom the store has loaded; changes of others need not be read.

  addIpcPolledUserId: (userId: UserId) => void polledIds.add(userId),
  hasIpcPolledUserId: (userId: UserId): boolean => polledIds.has(userId),
  removeIpcPolledUserId: (userId: UserId) => void polledIds.delete(userId),
  clearIpcPolledUserIds: () => polledIds.clear(),

  clear(): void {
    session += 1;
    users.clear();
    polledIds.clear();
  },

  /** Called once by the store. */
  connect(store: UserSource): void {
    source = store;
    onPush((push) => {
      if (push.eventName === "profile/organizationUpdateEnd") forgetDepartments();
      if (push.eventName !== "customevent/updateUserPool") return;
      const changed = push.eventData.users;
      for (const record of Object.values(changed)) if (record?.userId) users.set(record.userId, record);
      // All windows have got the records, so only one of them tells the views.
      if (isOwner) userPool.userUpdateBroadcast(changed);
    }, "userPool");
  },

  /** Makes this window the one that others ask. */
  register(): void {
    if (isOwner) return;
    isOwner = true;
    ipcOnWithReturn(GET, async (reply, userIds, query) => {
      reply([...(await find(userIds, query)).values()]);
    });
  },
};

/**
 * Each person is asked for once. With `arraytype` the answer is a list in the order of the ids, without unknown people.
 */
async function getsByUserIdArr(userIds: UserId[], query: UserQuery & { arraytype: true }): Promise<UserRecord[]>;
async function getsByUserIdArr(userIds: UserId[], query?: UserQuery & { arraytype?: false }): Promise<UsersById>;
async function getsByUserIdArr(
  userIds: UserId[],
  { arraytype, ...query }: UserQuery & { arraytype?: boolean } = {},
): Promise<UserRecord[] | UsersById> {
  const found = await find(userIds, query);
  return arraytype ? [...found.values()] : byId(found);
}

/** The result has the given ids as keys, some of which may be ids of the cloud service. */
async function find(userIds: UserId[], query: UserQuery): Promise<Map<UserId, UserRecord>> {
  const wanted = [...new Set(userIds)].filter((id) => id && String(id) !== NOBODY);
  const found = new Map<UserId, UserRecord>();
  for (const id of wanted) {
    const known = users.get(id);
    if (known && isGoodEnough(known, query)) found.set(id, known);
  }
  const missing = wanted.filter((id) => !found.has(id));
  if (missing.length > 0) {
    const asked = session;
    for (const record of await fetchUsers(missing, query)) {
      const kept = asked === session ? userPool.set(record) : record;
      for (const id of [record.userId, record.saasUserId as UserId]) if (missing.includes(id)) found.set(id, kept);
    }
  }
  return new Map(wanted.flatMap((id) => (found.has(id) ? [[id, found.get(id)!]] : [])));
}

async function fetchUsers(userIds: UserId[], query: UserQuery): Promise<UserRecord[]> {
  const mainId = isOwner ? undefined : await ipcGetMainWinId();
  if (!mainId) return askSource(userIds, query);
  return new Promise((resolve) => {
    // If the main window does not answer, this window asks the engine itself.
    const late = setTimeout(() => resolve(askSource(userIds, query)), ANSWERED_WITHIN_MS);
    ipcSendToWithCallback(mainId, GET, userIds, query).then((records) => {
      clearTimeout(late);
      resolve(records);
    });
  });
}

async function askSource(userIds: UserId[], query: UserQuery): Promise<UserRecord[]> {
  const [userId, ...others] = userIds;
  if (!userId || others.length > 0) return (await source?.getUsers({ ...query, userIds, arraytype: true })) ?? [];
  const record = await source?.getUser({ ...query, userId });
  return record ? [record] : [];
}

function isGoodEnough(record: UserRecord, query: UserQuery): boolean {
  if (query.isForceIpcGet || query.isQueryUserInfo) return false;
  if (query.needRefreshSelf && record.userId === source?.currentUserId()) return false;
  if (query.needDeparts && !record.allDepartmentInfo) return false;
  return !query.needAvatar || !record.avatarUrl || hasOwnAvatar(record);
}

/** Removes departments from all records, because they may have been renamed or changed. */
function forgetDepartments(): void {
  for (const record of [...users.values()]) users.set(record.userId, { ...record, allDepartmentInfo: undefined });
}

/** Whether the record has a picture. It may have been loaded after the record. */
function hasOwnAvatar(record: UserRecord): boolean {
  const fetched = fileCache.getAvatar(record.avatarUrl);
  if (fetched) record.avatarLocalPath = fileInLocal(fetched);
  const path = record.avatarLocalPath || record.localAvatar;
  return path !== undefined && path !== "" && path !== defaultAvatar;
}

/** Keeps known fields that the new record lacks. */
function merge(known: UserRecord, news: UserRecord): UserRecord {
  const kept: Partial<UserRecord> = { joinTime: known.joinTime };
  for (const field of ["corpName", "unitName"] as const) if (!news[field]) kept[field] = known[field];
  // Keeps a hidden phone number that the person has already seen.
  if (!news.mobile && news.isMobileFilterModeOn && news.hasMobile) kept.mobile = known.mobile;
  const told = Object.entries(news).filter(
    ([, value]) => value !== undefined && !(Array.isArray(value) && !value.length),
  );
  return { ...news, ...known, ...Object.fromEntries(told), ...kept };
}

function tell(eventName: "customevent/updateUserPool" | "customevent/userUpdated", changed: UsersById): void {
  broadcast({ eventName, eventData: { users: changed }, pushSeq: Date.now() });
}
