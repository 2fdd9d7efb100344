/*
 * Starts voice and video calls that a page asks for, with one person or with several.
 * `openUserVoip` settles the application's id and the person's consent first, then hands over to
 * `callOne` or `callSeveral`. A single call gives the page no answer. A group call passes a chain
 * of checks, the last of them in `callAll`, and the first that fails decides the reason the page
 * gets; a call that starts is not answered either.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import type { UserInRow, UserRecord } from "../../../../bridge/people.ts";
import { MOST_IN_CALL } from "../../../../common/limits.ts";
import type { CheckResult } from "../../../lib/permission/checker.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { userPool } from "../../../lib/userPool.ts";
import { checkAndOpenVoip, checkAuthAndOpenMultiVoip } from "../../../store/voipUtil.ts";
import { failed, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textOf } from "./fields.ts";
import { idsIn, peopleCalled } from "./people.ts";

/** Fixed texts, because pages compare them. */
const REASONS = {
  1: "管理后台未开启云服务",
  2: "管理后台未开启音视频通话",
  3: "接收人为空",
  4: "输入的接收人userid不存在",
  5: "VoIP接收人不在应用可见范围",
  6: "输入的接收人userid状态异常（被禁用、已离职）",
  7: "VoIP接收人不可聊",
  8: "VoIP接收人需要申请可聊",
  9: `拉起的人数多于${MOST_IN_CALL}人`,
} as const;
const UNKNOWN = "未知错误";

/**
 * Without a reason the page gets the text for an unknown error. `data` is left out when there is
 * nothing to list.
 */
const refused = (why?: keyof typeof REASONS, data: string[] = []) =>
  failed(undefined, { err_info: why ? REASONS[why] : UNKNOWN, ...(data.length > 0 && { data }) });

/** Calls somebody. For sites outside of the organisation the person has to allow it. */
export async function openUserVoip(call: ScriptCall, host: ScriptHost): Promise<ScriptAnswer | undefined> {
  const { params, origin } = call;
  const { mode = "single" } = params;
  // Another mode is ignored without an answer, before the person is asked anything.
  if (mode !== "single" && mode !== "multi") return undefined;
  const agentId = await host.agents.idFor(origin);
  // An id of 0 may go on; undefined means that the site had to identify itself and has not.
  // Without a view there is nobody to ask, which counts as a refusal.
  if (agentId === undefined || !(await host.view()?.mayUse(origin, "calls"))) return failed();
  return mode === "single" ? callOne(params, agentId) : callSeveral(params, agentId);
}

/** The kind of ids in `userId`, by the value of `type`. */
const KINDS: Record<string, "userIds" | "openIds"> = { 1: "userIds", 2: "openIds" };

/** The page gets no answer. Failures are shown to the person. */
async function callOne({ userId, type, isVideo }: ScriptCall["params"], agentId: number): Promise<undefined> {
  // `type` can be 1 or "1", as both become the same key. With another number nobody is looked up,
  // and the call ends in the `novid` case below.
  const kind = KINDS[textOf(type)];
  const { userIds, openIds } = await peopleCalled(kind ? { [kind]: idsIn([userId]) } : {}, agentId);
  const [found] = [...userIds, ...openIds];
  await checkAndOpenVoip(found ? { userId: found, type: Number(type), isVideo } : { novid: true });
}

async function callSeveral(params: ScriptCall["params"], agentId: number): Promise<ScriptAnswer | undefined> {
  // Read before the checks, but an empty list is reported after the two settings, so a page learns
  // first that calls are switched off.
  const names = idsIn(params.userIds);
  if (!(await $permission.isSupportCloudService())) return refused(1);
  if (!(await $permission.isVoipPermissionOpened())) return refused(2);
  if (names.length === 0) return refused(3);
  const { code, data } = await request("workbench/checkAgentUsersVisible", { userList: names, agentId });
  if (code !== 0) return refused();
  const { invalid_list, invisible_list, visible_list } = data;
  // Ids that do not exist are reported before those outside of the application's reach. If a list
  // has both kinds, the page hears of the first kind alone.
  if (invalid_list.length > 0) return refused(4, invalid_list);
  if (invisible_list.length > 0) return refused(5, invisible_list);
  const { userIds } = await peopleCalled({ userIds: visible_list }, 0);
  const people = await userPool.getsByUserIdArr(userIds, { arraytype: true });
  const gone = people.filter(({ isUserDeleted }) => isUserDeleted);
  if (gone.length > 0) return refused(6, namesOf(gone));
  return callAll(people, params.isVideo);
}

/** The organisation's rules decide who may be called, and who has to be asked first. */
async function callAll(users: UserRecord[], isVideo: unknown): Promise<ScriptAnswer | undefined> {
  const { ACTION, CODE, checkPermission } = $permission;
  // The checker reports through a callback; the promise turns that into a result that can be
  // awaited.
  const { promise, resolve } = Promise.withResolvers<CheckResult>();
  checkPermission({ action: ACTION.goChat, users, forSendMsg: false, handle: false }, resolve);
  const { code, noPermissionUsers = [] } = await promise;
  if (code === CODE.success && users.length >= MOST_IN_CALL) return refused(9);
  if (code === CODE.success) {
    const called = users.map(({ userId }) => userId);
    await checkAuthAndOpenMultiVoip(isVideo, called);
    return undefined;
  }
  // Splits the refused people in two: those whom the request returns cannot be called, the others
  // can be asked for a chat. If A and B are refused and the request returns A, the page gets
  // reason 7 with A's name, and B is not mentioned.
  const userIds = noPermissionUsers.map(({ userId }) => userId);
  const { noPermissionUserIds = [] } = await request("profile/filterApplyChatUserIds", { userIds });
  const forbidden = noPermissionUsers.filter(({ userId }) => noPermissionUserIds.includes(userId));
  if (forbidden.length > 0) return refused(7, namesOf(forbidden));
  return noPermissionUsers.length > 0 ? refused(8, namesOf(noPermissionUsers)) : refused();
}

const namesOf = (people: UserInRow[]) => people.map(({ name }) => name);
