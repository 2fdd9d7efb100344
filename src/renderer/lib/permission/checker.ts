import type { DialogResult } from "../../../bridge/dialog.ts";
import type { UserId, WindowId } from "../../../bridge/ids.ts";
import type { UserInRow } from "../../../bridge/people.ts";
import { AUTH_TYPE } from "../../../common/codes/authorisation.ts";
import { kMvCorpId } from "../../../common/codes/user.ts";
import { inTime } from "../../../common/inTime.ts";
import { t } from "../translator.ts";
import { userPool } from "../userPool.ts";
import { authorise } from "./authorisation.ts";
import { type ChatResult, checkChatPermission } from "./chat.ts";
import {
  checkAuthorized,
  checkExternalPermission,
  checkMeetingSwitch,
  checkVoipSwitch,
  queryIsOnlyOtherSideFriend,
  queryIsStranger,
} from "./cloud.ts";
import {
  ACTION,
  type Action,
  CODE,
  type Code,
  getAuthTypeByAction,
  getMessageByCode,
  getNoExternalPermissionMessage,
  NEED_AUTH_TYPE,
  type NeedAuthType,
} from "./constant.ts";
import { addContact } from "./contacts.ts";
import { showPermissionDialog, showPermissionToast } from "./util.ts";

export interface CheckParams {
  action: Action;
  userId?: UserId;
  user?: UserInRow;
  users?: UserInRow[];
  /** Only checks whether the cloud service is authorised. */
  onlyAuth?: boolean;
  /** The engine has reported that the authorisation has expired. */
  authExpired?: boolean;
  showAuthorizedToast?: boolean;
  meetingId?: string;
  /** The window for dialogs about chats. */
  window?: WindowId;
  forSendMsg?: boolean;
  serverOnly?: boolean;
  handle?: boolean;
  /** The new contact, if the id is not enough, and where they were found. */
  openId?: string;
  corpanyId?: string;
  addFrom?: number;
  senderUserId?: UserId;
  conversationId?: string;
}

export interface CheckResult extends Partial<ChatResult> {
  code: Code;
  message?: string;
}

export interface CloudState {
  isUpdatedCloudServer: boolean;
  isOpenedCloudService: boolean;
  /** The engine has not answered. */
  isSilent: boolean;
}

interface Run extends CheckParams {
  users: UserInRow[];
}

/** One step of a check. Any result but success ends the check; the person has been told why. */
type Step = (run: Run) => Promise<CheckResult>;

const WITHOUT_CLOUD: Action[] = [ACTION.goChat, ACTION.addGroupMember];
const CALLS: Action[] = [ACTION.voip, ACTION.voipRoom, ACTION.voipWithPicker];
const WITHOUT_USER: Action[] = [
  ACTION.meeting,
  ACTION.voipRoom,
  ACTION.externalChat,
  ACTION.externalContact,
  ACTION.externalConv,
  ACTION.addContact,
  ACTION.cloud,
];

export async function check(params: CheckParams, cloud: CloudState): Promise<CheckResult> {
  const { action, onlyAuth } = params;
  if (cloud.isSilent) return tell(CODE.noAnswer);
  const hasCloud = cloud.isUpdatedCloudServer && cloud.isOpenedCloudService;
  if (!hasCloud && !WITHOUT_CLOUD.includes(action)) {
    if (!onlyAuth && CALLS.includes(action)) return refuseCall(cloud);
    // The engine also adds people without the cloud service, so the contact has to be added here and not only allowed.
    if (onlyAuth || action !== ACTION.addContact) return { code: CODE.success };
  }
  const users = await inTime(usersOf(params));
  if (!users) return tell(CODE.noAnswer);
  if (!onlyAuth && users.length === 0 && !WITHOUT_USER.includes(action)) return refusal(CODE.paramsError);
  const run = { ...params, users };
  let result: CheckResult = { code: CODE.success };
  for (const step of stepsOf(run, hasCloud)) {
    result = await step(run);
    if (result.code !== CODE.success) return result;
  }
  return result;
}

async function usersOf({ user, userId, users }: CheckParams): Promise<UserInRow[]> {
  if (user) return [user];
  if (users?.length) return users;
  const found = userId && (await userPool.getByUserId(userId));
  return found ? [found] : [];
}

function stepsOf({ action, onlyAuth, users }: Run, hasCloud: boolean): Step[] {
  if (onlyAuth) return [checkAuthStep];
  const isExternal = users.length === 1 && users[0]?.isExternal;
  const acquaintance = isExternal ? checkExternalStep : checkChatStep;
  switch (action) {
    case ACTION.voip:
      return [checkEmployedStep, checkAuthStep, checkVoipSwitchStep, acquaintance, checkAcquaintedStep];
    case ACTION.remote:
      return [checkEmployedStep, checkAuthStep, acquaintance];
    case ACTION.voipRoom:
      return [checkAuthStep, checkVoipSwitchStep];
    case ACTION.meeting:
      return [checkAuthStep, checkMeetingSwitchStep];
    case ACTION.goChat:
      return isExternal ? [checkExternalStep, checkChatStep, checkAcceptedStep] : [checkChatStep];
    case ACTION.addGroupMember:
    case ACTION.meetingWithPicker:
      return isExternal ? [checkAuthStep, checkExternalStep] : [checkChatStep];
    case ACTION.voipWithPicker:
      return [...(isExternal ? [checkAuthStep, checkExternalStep] : [checkChatStep]), checkMessengerStep];
    case ACTION.addContact:
      return hasCloud ? [checkAuthStep, checkExternalStep, addContactStep] : [addContactStep];
    case ACTION.cloud:
      return [checkAuthStep];
    default:
      return [checkAuthStep, checkExternalStep];
  }
}

const checkAuthStep: Step = async ({ action, meetingId, authExpired, showAuthorizedToast }) => {
  const known = authExpired ? CODE.authExpired : await checkAuthorized(needAuthTypeOf(action), meetingId);
  if (known === CODE.noAnswer) return tell(known);
  if (known === CODE.success) {
    if (showAuthorizedToast) showPermissionToast(t("已授权"));
    return { code: known };
  }
  return refusal(await authorise({ type: getAuthTypeByAction(action) ?? undefined, authExpired }));
};

function needAuthTypeOf(action: Action): NeedAuthType {
  if (CALLS.includes(action) || action === ACTION.remote) return NEED_AUTH_TYPE.voip;
  return action === ACTION.meeting ? NEED_AUTH_TYPE.meeting : NEED_AUTH_TYPE.chat;
}

const checkVoipSwitchStep: Step = async () => tell(await checkVoipSwitch());
const checkMeetingSwitchStep: Step = async () => tell(await checkMeetingSwitch());

/** People who have switched off external contacts can still see existing ones. */
const checkExternalStep: Step = async ({ action }) => {
  const code = await checkExternalPermission();
  const onlyLooks = action === ACTION.externalContact || action === ACTION.externalConv;
  if (code === CODE.outContactOpenedButSelfClose && onlyLooks) return { code: CODE.success };
  return tell(code, code === CODE.noAnswer ? undefined : getNoExternalPermissionMessage(action));
};

const checkChatStep: Step = async (run) => {
  const result = await checkChatPermission(run);
  return { ...result, code: result.permission, message: getMessageByCode(result.permission) };
};

const checkEmployedStep: Step = async ({ users }) =>
  users[0]?.isUserDeleted ? tell(CODE.noVoipPermissionByUserDeleted) : { code: CODE.success };

const checkAcceptedStep: Step = async ({ users }) =>
  users[0]?.isAccepted ? { code: CODE.success } : refusal(CODE.noChatPermissionByNotFriend);

/** People outside can only be called when both are contacts. */
const checkAcquaintedStep: Step = async ({ users: [user] }) => {
  if (!user?.isExternal) return { code: CODE.success };
  const isKnown = !(await queryIsOnlyOtherSideFriend(user.userId)) && !(await queryIsStranger(user.userId));
  if (isKnown) return { code: CODE.success };
  const name = user.remarkName || user.name;
  const text = t("你无权查看{0}的个人信息，也无权向{1}发起通话。", { 0: name, 1: name });
  return tell(CODE.noVoipPermission, text);
};

const checkMessengerStep: Step = async ({ users }) => {
  const isOnMessenger = users.some(({ corpany, corpanyId }) => [corpany?.corpanyId, corpanyId].includes(kMvCorpId));
  return isOnMessenger ? tell(CODE.noVoipWithMivoraInGroupRoom) : { code: CODE.success };
};

/** Sends an application to people who want to be asked first. An expired authorisation is renewed before. */
const addContactStep: Step = async (run) => {
  const { userId = run.users[0]?.userId, openId, corpanyId, senderUserId, conversationId, addFrom: from } = run;
  const request = { userId, openId, corpanyId, senderUserId, conversationId, from };
  const result = await addContact(request);
  if (result.code !== CODE.authExpired) return result;
  const message = t("外部沟通授权已过期，请重新授权后使用");
  const answer = await new Promise<DialogResult>((resolve) =>
    showPermissionDialog({ message, buttons: [t("取消"), t("授权")] }, resolve),
  );
  if (!("index" in answer && answer.index === 1)) return result;
  const code = await authorise({ type: AUTH_TYPE.external, authExpired: true });
  return code === CODE.success ? addContact(request) : refusal(code);
};

function refuseCall({ isUpdatedCloudServer }: CloudState): CheckResult {
  const result = isUpdatedCloudServer
    ? refusal(CODE.noSupportCloudByClosed, t("管理员已关闭音视频通话功能，无法发起通话，如有疑问请联系管理员"))
    : refusal(CODE.noSupportCloudByServer, t("后台版本过低，请更新后使用音视频通话"));
  showPermissionDialog({ message: result.message, buttons: [t("确定")] });
  return result;
}

function refusal(code: Code, message = getMessageByCode(code)): CheckResult {
  return { code, message };
}

/** Resolves when the person has closed the dialog. */
async function tell(code: Code, message = getMessageByCode(code)): Promise<CheckResult> {
  if (code === CODE.success) return { code };
  await new Promise((resolve) => showPermissionDialog({ message, buttons: [t("确定")] }, resolve));
  return { code, message };
}
