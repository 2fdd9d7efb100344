import type { DialogResult } from "../../../bridge/dialog.ts";
import type { WindowId } from "../../../bridge/ids.ts";
import type { UserInRow } from "../../../bridge/people.ts";
import type { ApplicationEnd, ChatApplication } from "../../../bridge/permissionWindows.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { appHelper } from "../appHelper.ts";
import { askInWindow } from "../askingWindows.ts";
import { readableName } from "../conversation/userNames.ts";
import { requestInTime } from "../requestInTime.ts";
import { t } from "../translator.ts";
import type { UsersById } from "../userPool.ts";
import { ACTION, type Action, CODE, getMessageByCode } from "./constant.ts";
import { askHere } from "./dialogs.ts";
import { showPermissionDialog } from "./util.ts";

export interface ChatResult {
  permission:
    | typeof CODE.success
    | typeof CODE.noChatPermission
    | typeof CODE.needChatApply
    /** The engine has not answered. The chat is allowed then, because the engine checks each message itself. */
    | typeof CODE.noAnswer;
  /** People who cannot be in the chat. */
  noPermissionUsers: UserInRow[];
  noPermissionUserObj: { [Id in keyof UsersById]: Id };
}

export interface ChatQuestion {
  action: Action;
  users: UserInRow[];
  forSendMsg?: boolean;
  serverOnly?: boolean;
  /** With false, the caller tells the person about a refusal. */
  handle?: boolean;
  window?: WindowId;
}

const MOST_NAMES = 3;

export async function checkChatPermission(question: ChatQuestion): Promise<ChatResult> {
  const { action, users, handle = true, window } = question;
  const userIds = users.map(({ userId }) => userId);
  const known = await requestInTime("profile/filterApplyChatUserIds", { userIds });
  if (known.code === UNREACHABLE) {
    if (handle)
      showPermissionDialog({ message: getMessageByCode(CODE.noAnswer), buttons: [t("确定")] }, undefined, window);
    return { permission: CODE.noAnswer, noPermissionUsers: [], noPermissionUserObj: {} };
  }
  const { noPermissionUserIds = [], applyUserIds = [] } = known;
  const answers = users.map(async (user) => ({
    user,
    isRefused: noPermissionUserIds.includes(user.userId),
    hasToApply: applyUserIds.includes(user.userId) && (await hasToApply(question, user)),
  }));
  const refused = (await Promise.all(answers)).filter(({ isRefused, hasToApply }) => isRefused || hasToApply);
  const noPermissionUsers = refused.map(({ user }) => user);
  const isOneWhoCanBeAsked = users.length === 1 && refused[0]?.hasToApply;
  if (handle && isOneWhoCanBeAsked) offerApplication(action, refused[0]!.user, window);
  else if (handle && refused.length > 0) showRefusal(noPermissionUsers, window);
  return {
    permission: isOneWhoCanBeAsked ? CODE.needChatApply : refused.length > 0 ? CODE.noChatPermission : CODE.success,
    noPermissionUsers,
    noPermissionUserObj: Object.fromEntries(noPermissionUsers.map(({ userId }) => [userId, userId])),
  };
}

async function hasToApply(question: ChatQuestion, { userId }: UserInRow): Promise<boolean> {
  const { action, forSendMsg = true, serverOnly = false } = question;
  const needCheckTempPermission = action === ACTION.goChat || action === ACTION.voip;
  const asked = { userId, forSendMsg, serverOnly, needCheckTempPermission };
  const { code, data } = await requestInTime("profile/isNeedApplyChatPermission", asked);
  return code === 0 && data.result;
}

function showRefusal(users: UserInRow[], window?: WindowId): void {
  const { unitName } = appHelper.getContext();
  const names = users.slice(0, MOST_NAMES).flatMap((user) => (user.name ? readableName(user) + unitName(user) : []));
  const a = users.length < MOST_NAMES ? names.join(t("、")) : t("{a}等", { a: names.join(t("、")) });
  const hasLeft = users.length === 1 && users[0]?.isUserDeleted;
  const message = hasLeft ? t("管理员已将{a}从单位中删除", { a }) : t("你没有权限和{a}聊天/通话", { a });
  showPermissionDialog({ message, buttons: [t("确定")] }, undefined, window);
}

function offerApplication(action: Action, user: UserInRow, window?: WindowId): void {
  // Whoever goes to a chat is about to write in it.
  const isExpected = action === ACTION.goChat && !window ? false : undefined;
  const question = {
    message: whyToApply(action, user),
    buttons: [t("取消"), t("申请聊天")],
    showClose: true,
    isExpected,
  };
  const answered = (answer: DialogResult) => {
    if ("index" in answer && answer.index === 1) applyForChat({ userId: user.userId }, window);
  };
  showPermissionDialog(question, answered, window);
}

function whyToApply(action: Action, user: UserInRow): string {
  const person = { 0: user.remarkName || readableName(user) };
  switch (action) {
    case ACTION.addGroupMember:
      return t("你没有权限邀请{0}进入群聊", person);
    case ACTION.voipWithPicker:
      return t("你没有权限邀请{0}进入voip", person);
    case ACTION.meetingWithPicker:
      return t("你没有权限邀请{0}进入会议", person);
    default:
      return t("{0}通过你的申请后，才可以开始聊天", { 0: t("对方") });
  }
}

/** Lets the person write an application to chat, which the other one finds in the directory. */
export async function applyForChat(application: ChatApplication, window?: WindowId): Promise<ApplicationEnd> {
  const asked = window
    ? askInWindow(window, "showChatApplyDialog", application)
    : askHere("showChatApplyDialog", application);
  return (await asked) ?? { close: true };
}
