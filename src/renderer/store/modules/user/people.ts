/*
 * Fetches people's records over the bridge and completes them in place with a local picture and
 * departments when the query asks for these. Single reads and batched reads share the same two
 * completing steps, which write into the record objects, so a record is complete only once both
 * have been awaited. The record of the signed-in person is also kept in the state and is replaced
 * through one function that protects its departments. Searching goes through `userPool` and not
 * directly through the readers here.
 */
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { ArgsOf } from "../../../../bridge/native.ts";
import type { ExternalFieldSetting, SaasUserRecord, UserQuery, UserRecord } from "../../../../bridge/people.ts";
import { byId } from "../../../../common/byId.ts";
import { defaultAvatar, fileCache } from "../../../lib/fileCache.ts";
import { fileInLocal } from "../../../lib/filePathUtil.ts";
import { error } from "../../../lib/log.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { type UsersById, userPool } from "../../../lib/userPool.ts";
import { getUserAllDepartmentChains } from "./departments.ts";
import type { UserMutations, UserState } from "./state.ts";

type ManyUsersQuery = UserQuery & { userIds: UserId[] };

/** How many people the engine reads at once. */
const LARGEST_BATCH = 500;

/** Reads people's records. Most pages ask `userPool` instead, which calls this. */
export function peopleActions(state: UserState, { SET_CURRUSER, SEARCH_USERS }: UserMutations) {
  function setCurrUserInfo(user: UserRecord | undefined): void {
    if (!user) {
      error("setCurrUserInfo invalid param");
      return;
    }
    const { userId, allDepartmentInfo } = state.currUserInfo;
    // A record read without departments would wipe the ones already known, so they are carried
    // over, but only for the same person. When the id differs, the new record is stored as it
    // came.
    SET_CURRUSER(user.userId === userId && !user.allDepartmentInfo ? { ...user, allDepartmentInfo } : user);
  }

  async function getUser(query: UserQuery & { userId: UserId }): Promise<UserRecord | undefined> {
    const { userId } = query;
    if (!userId) return void error("getUser invalid param");
    const me = state.currUserInfo;
    // The stored record of the signed-in person answers without a request, unless one of the two
    // flags asks for a fresh read.
    if (isPerson(me) && me.userId === userId && !query.isQueryUserInfo && !query.isForceIpcGet) return me;

    userPool.addIpcPolledUserId(userId);
    // The query is spread last, so its fields win over the pool's defaults.
    const { code, data: user } = await request("profile/getUser", { ...userPool.buildDefaultOption(), ...query });
    if (code !== 0 || !user) return void error(`[getuser] ${userId}: ${code}`);
    // The two steps fill different fields of the same object and can run side by side. A step that
    // was not asked for leaves a falsy entry, which `Promise.all` lets through.
    await Promise.all([query.needAvatar && getAavarLocal(user), query.needDeparts && addDepartments([user])]);
    // The id is compared with the state as it is now, after the waits, and not with the one seen
    // at the start.
    if (query.needAvatar && userId === state.currUserInfo.userId) setCurrUserInfo(user);
    return user;
  }

  /** With `arraytype` a list in the order asked. People whom the engine does not know are left out. */
  async function getUsers(query: ManyUsersQuery & { arraytype: true }): Promise<UserRecord[]>;
  async function getUsers(query: ManyUsersQuery & { arraytype?: false }): Promise<UsersById>;
  async function getUsers({
    arraytype,
    ...query
  }: ManyUsersQuery & { arraytype?: boolean }): Promise<UserRecord[] | UsersById> {
    for (const id of query.userIds) userPool.addIpcPolledUserId(id);
    // Batches run at the same time, yet `Promise.all` returns them in the order they were cut, so
    // `flat` keeps that order. A batch whose request is answered with an error code adds nobody,
    // and the others still count.
    const users = (await Promise.all(batches(query.userIds).map((userIds) => readBatch({ ...query, userIds })))).flat();
    const me = users.find(({ userId }) => userId === state.currUserInfo.userId);
    if (me && query.needAvatar && query.needRefreshSelf) setCurrUserInfo(me);
    return arraytype ? users : byId(users.map((user) => [user.userId, user]));
  }

  async function searchUser({ keyword, userCount }: { keyword: string; userCount: number }): Promise<void> {
    const { code, data } = await request("profile/search", { searchType: "user", keyword, userCount });
    const userIds = (code === 0 && data.userIdList) || [];
    SEARCH_USERS(await userPool.getsByUserIdArr(userIds, { needDeparts: true, arraytype: true }));
  }

  return {
    setCurrUserInfo,
    getUser,
    getUsers,
    getAavarLocal,
    ipcGetAavarLocal,
    searchUser,
    changeColleagueRemark,
    changeExternalDescription,
    queryUserMobile,
    getExternalFieldSetting,
    getExternalUser,
  };
}

function isPerson(user: Partial<UserRecord>): user is UserRecord {
  return Boolean(user.userId);
}

/**
 * Cuts the ids into runs of at most `LARGEST_BATCH`. With 1200 ids the count is 3 and the slices
 * cover 0 to 499, 500 to 999 and 1000 to 1199. An empty list gives no batches and therefore no
 * request.
 */
function batches(userIds: UserId[]): UserId[][] {
  const count = Math.ceil(userIds.length / LARGEST_BATCH);
  return Array.from({ length: count }, (_, at) => userIds.slice(at * LARGEST_BATCH, (at + 1) * LARGEST_BATCH));
}

async function readBatch({
  userIds,
  needAvatar = false,
  needDeparts,
  ...query
}: ManyUsersQuery): Promise<UserRecord[]> {
  const { isQueryUserInfo = false, simpleUser = false, isSaasUsers = false } = query;
  // Departments are not part of this request. They are added afterwards, with one further request
  // for the whole batch.
  const wanted = { userIds, isQueryUserInfo, simpleUser, isSaasUsers, payload: needAvatar };
  const { code, data } = await request("profile/getUserList", { ...wanted, avatarExpectSize: 0, sourceType: 0 });
  if (code !== 0 || !data?.users) return [];
  const { users } = data;
  await Promise.all([needAvatar && Promise.all(users.map(getAavarLocal)), needDeparts && addDepartments(users)]);
  return users;
}

async function addDepartments(users: UserRecord[]): Promise<void> {
  const chains = await getUserAllDepartmentChains(users.map(({ userId }) => userId));
  // Chains are matched by id, so the order of the answer does not matter. People without an entry
  // keep whatever their record had.
  const chainsOf = new Map(chains.map(({ userId, allDepartmentInfo }) => [userId, allDepartmentInfo]));
  for (const user of users) {
    const found = chainsOf.get(user.userId);
    if (found) user.allDepartmentInfo = found;
  }
}

/** Gives the record an address under which pages can show the person's picture. */
async function getAavarLocal(user: UserRecord): Promise<UserRecord> {
  const { avatarUrl } = user;
  // The default picture does not count as known. If `avatarLocalPath` is the default and
  // `localAvatar` is another path, the second one is taken; if both are missing or the default,
  // the cache is asked next.
  const known = [user.avatarLocalPath, user.localAvatar].find((path) => path && path !== defaultAvatar);
  fileCache.setAvatar(avatarUrl, known);
  // The default picture is used only when there is neither a known path nor an address to look up.
  const path = known ?? (avatarUrl ? await fileCache.getAvatarFromCache(avatarUrl) : defaultAvatar);
  user.avatarLocalPath = fileInLocal(path);
  return user;
}

async function ipcGetAavarLocal(avatarUrl: string): Promise<string> {
  return fileInLocal(await fileCache.getAvatarFromCache(avatarUrl, false)) ?? "";
}

const changeColleagueRemark = (change: ArgsOf<"profile/changeColleagueRemark">) =>
  requestInTime("profile/changeColleagueRemark", change);

const changeExternalDescription = (change: { userId: UserId; description: string }) =>
  requestInTime("profile/changeExternalDescription", { ...change, remark: "" });

const queryUserMobile = (asked: { userIds: UserId[] }) => requestInTime("profile/queryUserMobile", asked);

async function getExternalUser(userIds: UserId[]): Promise<SaasUserRecord[]> {
  if (userIds.length === 0) return [];
  const { code, data } = await request("profile/fetchSaasUser", { userIds, isSaasUsers: true });
  return (code === 0 && data?.userInfos) || [];
}

/** Which fields this person shows to other companies. */
async function getExternalFieldSetting(userId: UserId): Promise<ExternalFieldSetting> {
  const [user] = await getExternalUser([userId]);
  if (!user) {
    // Without a record every field counts as hidden, so a failed request does not reveal anything.
    return { isShowMobile_ex: false, isShowEmail_ex: false, isShowEnglishName_ex: false, isShowPosition_ex: false };
  }
  // The engine says what is hidden and callers ask what is shown, so each flag is turned round:
  // `isExternalHideMobile` true gives `isShowMobile_ex` false. A flag missing from the record
  // therefore counts as shown.
  return {
    isShowMobile_ex: !user.isExternalHideMobile,
    isShowEmail_ex: !user.isExternalHideEmail,
    isShowEnglishName_ex: !user.isExternalHideEnglishName,
    isShowPosition_ex: !user.isExternalHidePosition,
    hasVerifiedRealName_saas: user.hasVerifiedRealName ?? false,
    saasRealName: user.realName ?? "",
    userId: user.userId,
  };
}
