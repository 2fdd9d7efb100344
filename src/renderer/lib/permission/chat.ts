import type { WindowId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { t } from "../translator.ts";
import type { UsersById } from "../userPool.ts";
import { ACTION, type Action, CODE } from "./constant.ts";
import { showPermissionDialog } from "./util.ts";

export interface ChatResult {
  permission: typeof CODE.success | typeof CODE.noChatPermission | typeof CODE.needChatApply;
  /** Whom a chat has to do without. */
  noPermissionUsers: UserRecord[];
  noPermissionUserObj: { [Id in keyof UsersById]: Id };
}

export interface ChatQuestion {
  action: Action;
  users: UserRecord[];
  forSendMsg?: boolean;
  serverOnly?: boolean;
  /** False: a refusal is told by the caller. */
  handle?: boolean;
  window?: WindowId;
}

const MOST_NAMES = 3;

export async function checkChatPermission(question: ChatQuestion): Promise<ChatResult> {
  const { users, handle = true, window } = question;
  const { noPermissionUserIds = [], applyUserIds = [] } = await request("profile/filterApplyChatUserIds", {
    userIds: users.map(({ userId }) => userId),
  });
  const answers = users.map(async (user) => ({
    user,
    isRefused: noPermissionUserIds.includes(user.userId),
    hasToApply: applyUserIds.includes(user.userId) && (await hasToApply(question, user)),
  }));
  const refused = (await Promise.all(answers)).filter(({ isRefused, hasToApply }) => isRefused || hasToApply);
  const noPermissionUsers = refused.map(({ user }) => user);
  if (handle && refused.length > 0) showRefusal(noPermissionUsers, window);
  const isOneWhoCanBeAsked = users.length === 1 && refused[0]?.hasToApply;
  return {
    permission: isOneWhoCanBeAsked ? CODE.needChatApply : refused.length > 0 ? CODE.noChatPermission : CODE.success,
    noPermissionUsers,
    noPermissionUserObj: Object.fromEntries(noPermissionUsers.map(({ userId }) => [userId, userId])),
  };
}

async function hasToApply(question: ChatQuestion, { userId }: UserRecord): Promise<boolean> {
  const { action, forSendMsg = true, serverOnly = false } = question;
  const needCheckTempPermission = action === ACTION.goChat || action === ACTION.voip;
  const asked = { userId, forSendMsg, serverOnly, needCheckTempPermission };
  const { code, data } = await request("profile/isNeedApplyChatPermission", asked);
  return code === 0 && data.result;
}

function showRefusal(users: UserRecord[], window?: WindowId): void {
  const names = users.slice(0, MOST_NAMES).flatMap(({ name }) => name || []);
  const a = users.length < MOST_NAMES ? names.join("、") : t("{a}等", { a: names.join("、") });
  const hasLeft = users.length === 1 && users[0]?.isUserDeleted;
  const message = hasLeft ? t("管理员已将{a}从单位中删除", { a }) : t("你没有权限和{a}聊天/通话", { a });
  showPermissionDialog({ message, buttons: [t("确定")] }, undefined, window);
}
