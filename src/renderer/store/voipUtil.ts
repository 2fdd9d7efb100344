import type { UserId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import { ipcGetCurrentIsMainWin, ipcInvoke } from "../../bridge/pageHelpers.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { UserQuerySource } from "../../common/codes/user.ts";
import { toast } from "../lib/appHelper.ts";
import { askedNow } from "../lib/askedNow.ts";
import { canCarryCalls } from "../lib/callMedia/ability.ts";
import type { CheckParams, CheckResult } from "../lib/permission/checker.ts";
import { $permission } from "../lib/permission/permission.ts";
import { reasonOf } from "../lib/reasonOf.ts";
import { requestInTime } from "../lib/requestInTime.ts";
import { checkMeetingStatus } from "../lib/runningTalk.ts";
import { t } from "../lib/translator.ts";
import { userPool } from "../lib/userPool.ts";
import { windowManager } from "../lib/windowManager.ts";
import { useMessage } from "./modules/Message.ts";
import { useUser } from "./modules/User.ts";

/* Starts calls, and tells the person if one cannot begin. */

interface CalledPerson {
  userId?: UserId | "";
  /** The kind of id: 1 is a user id, 2 an open id. */
  type?: number;
  isVideo?: unknown;
  /** There is no such person. */
  novid?: boolean;
}

interface CalledByApp {
  /** The application's own id of the person. */
  user_id: string;
  vid: UserId | "";
}

/** Lets the conversation be painted before the window of the call covers it. */
const CHAT_SHOWS_FIRST_MS = 500;

/** Links pass the value as text. */
const wantsVideo = (isVideo: unknown = 0) => Number(isVideo) !== 0;

/** What the person takes part in now. */
export async function busyWith(): Promise<"call" | "remote" | "meeting" | undefined> {
  const { code, roomType = VoipRoomType.kSingleVoiceType } = await request("voip/getCurrentRoom", {});
  if (code === 0 && roomType <= VoipRoomType.kMultiVoiceType) return "call";
  if (code === 0 && roomType <= VoipRoomType.kRemoteAssistInvite) return "remote";
  const meeting = await checkMeetingStatus();
  return meeting.code === 0 && meeting.message ? "meeting" : undefined;
}

/** Answers whether a call can begin. If not, the person is told why. */
export async function canCallNow(): Promise<boolean> {
  if (!canCarryCalls()) {
    toast(t("暂不支持"));
    return false;
  }
  const busy = await busyWith();
  if (busy) explain(busy === "meeting" ? t("当前正在会议中") : t("当前正在通话中"));
  return !busy;
}

async function isPermitted(params: CheckParams): Promise<boolean> {
  const { code } = await new Promise<CheckResult>((resolve) => $permission.checkPermission(params, resolve));
  return code === $permission.CODE.success;
}

export const mayCall = (userId: UserId) => isPermitted({ action: $permission.ACTION.voip, userId, forSendMsg: false });
export const mayCallGroup = () => isPermitted({ action: $permission.ACTION.voipRoom });
export const mayHelp = (userId: UserId) =>
  isPermitted({ action: $permission.ACTION.remote, userId, forSendMsg: false });

/** Starts a voice call with a person. */
export async function callPerson(userId: UserId): Promise<void> {
  if (!(await mayCall(userId))) return;
  const convId = await chatWith(userId);
  if (convId) await windowManager.showVoipWin({ meetingType: VoipRoomType.kSingleVoiceType, convId });
}

/** Starts calls for web pages and links. */
export async function checkAndOpenVoip({ userId, type, isVideo, novid }: CalledPerson): Promise<void> {
  if (novid) return explain(t("不存在该用户，无法发起音视频通话"));
  if (type !== 1 && type !== 2) return toast(t("暂不支持"));
  if (!(await $permission.isVoipPermissionOpened())) return explain(t("管理员未开启音视频通话功能"));
  if (!(await canCallNow())) return;
  if (userId === useUser().currUserInfo.userId) return explain(t("无法对自己发起音视频通话"));
  const query = { isQueryUserInfo: true, source: UserQuerySource.kVOIP };
  const person = userId ? await userPool.getByUserId(userId, query) : undefined;
  if (!person?.userId) return explain(t("不存在该用户，无法发起音视频通话"));

  const convId = (await mayCall(person.userId)) && (await chatWith(person.userId));
  if (!convId) return;
  await new Promise((resolve) => setTimeout(resolve, CHAT_SHOWS_FIRST_MS));
  await windowManager.showVoipWin({ meetingType: kindOf(isVideo), convId });
}

/**
 * Starts a call with several people who have already been checked. It belongs to the conversation with the first one.
 */
export async function checkAuthAndOpenMultiVoip(isVideo: unknown, userIds: UserId[]): Promise<void> {
  if (!(await canCallNow())) return;
  const me = useUser().currUserInfo.userId;
  const [first, ...others] = userIds.filter((id) => id !== me);
  if (!first || !me) return;
  const convId = await chatWith(first);
  if (!convId) return;
  await windowManager.showVoipWin({
    meetingType: kindOf(isVideo),
    convId,
    userIds: [first, ...others, me],
    isMulti: true,
  });
}

/** Applications can only call people to whom they are available. */
export async function checkAndOpenMultiVoip(
  people: CalledByApp[],
  agentId: string | number,
  isVideo: unknown,
): Promise<void> {
  if (!(await $permission.isVoipPermissionOpened())) return explain(t("管理员未开启音视频通话功能"));
  const asked = { userList: people.map(({ user_id }) => user_id), agentId: Number(agentId) };
  const answer = await requestInTime("workbench/checkAgentUsersVisible", asked);
  if (answer.code !== 0) return explain(reasonOf(answer, t("网络连接错误，请检查网络")));
  const { data } = answer;
  if (data.invisible_list.length > 0 || data.invalid_list.length > 0) return;
  await checkAuthAndOpenMultiVoip(
    isVideo,
    people.flatMap(({ vid }) => vid || []),
  );
}

const kindOf = (isVideo: unknown) =>
  wantsVideo(isVideo) ? VoipRoomType.kSingleVideoType : VoipRoomType.kSingleVoiceType;

/** The main window also opens the conversation. Other windows have no place for it. */
async function chatWith(userId: UserId) {
  const me = useUser().currUserInfo.userId;
  const userIds = me ? [userId, me] : [userId];
  const jumpTo = await ipcGetCurrentIsMainWin();
  return (await useMessage().createConversation({ userIds, jumpTo }))?.conversationId;
}

/** Always shown in the main window, whichever window has asked. */
function explain(message: string): void {
  const dialog = { type: "info", title: t("提示"), message, buttons: [t("确定")], showMask: true } as const;
  ipcInvoke("show_common_dailog_in_main", { param: askedNow(dialog) });
}
