/*
 * Asks the engine what the organisation and the person may do, and turns its answers into codes or
 * booleans. The functions that return a code keep a missing answer apart from a refusal, so that
 * the person can be told which it was. The questions about strangers and friends fold a failure
 * into false.
 */
import type { UserId } from "../../../bridge/ids.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { requestInTime } from "../requestInTime.ts";
import { CODE, type Code, NEED_AUTH_TYPE, type NeedAuthType } from "./constant.ts";

// Questions to the engine about permissions. Without an answer nothing is allowed.

/** Nothing when the engine does not answer. */
export async function isCloudServiceSwitchOpen(): Promise<boolean | undefined> {
  const { code, data } = await requestInTime("features/switch", { key: "isOpenQZ248CloudService" });
  // Undefined, unlike false, makes askForCloud drop its stored state, so that the next call asks
  // again.
  return code === UNREACHABLE ? undefined : code === 0 && Boolean(data.data);
}

export async function checkVoipSwitch(): Promise<Code> {
  const { code, data } = await requestInTime("profile/canUseVoip", {});
  if (code === UNREACHABLE) return CODE.noAnswer;
  return code === 0 && data.isSupportVoip ? CODE.success : CODE.noVoipPermission;
}

export async function checkMeetingSwitch(): Promise<Code> {
  const { code, data } = await requestInTime("profile/canUseVoipMeeting", {});
  if (code === UNREACHABLE) return CODE.noAnswer;
  return code === 0 && data.canUseMeeting ? CODE.success : CODE.noMeetingPermission;
}

export async function checkExternalPermission(): Promise<Code> {
  const { code, data } = await requestInTime("profile/canChartWithOutContract", {});
  if (code === UNREACHABLE) return CODE.noAnswer;
  if (code !== 0 || !data) return CODE.noExternalPermission;
  // The organisation's setting goes first. If only the person's own one is off, the code is
  // outContactOpenedButSelfClose, which isExternalContactOpened still counts as open.
  if (!data.isOpenOutContact) return CODE.outContactClosed;
  return data.isSelfOpenOutContact ? CODE.success : CODE.outContactOpenedButSelfClose;
}

export async function queryIsStranger(userId: UserId): Promise<boolean> {
  const { code, data } = await requestInTime("profile/isStranger", { userId });
  return code === 0 && data.isStranger;
}

export async function queryIsOnlyOtherSideFriend(userId: UserId): Promise<boolean> {
  const { code, data } = await requestInTime("profile/isOnlyOtherSideFriend", { userId });
  // A failure gives false, so needsWords then has the person write an application.
  return code === 0 && data.isOnlyOtherSideFriend;
}

/** Each person authorises the cloud service once. */
export async function checkAuthorized(type: NeedAuthType = NEED_AUTH_TYPE.others, meetingId = ""): Promise<Code> {
  const asked = type === NEED_AUTH_TYPE.meeting && meetingId ? { type, meetingId } : { type };
  const { code, needAuth } = await requestInTime("profile/needActiveAuthorization", asked);
  if (code === UNREACHABLE) return CODE.noAnswer;
  // A needed authorisation ends the check at once. Otherwise the login, if that question is
  // answered, decides between success and unAuthorized.
  if (code === 0 && needAuth) return CODE.unAuthorized;
  const login = await requestInTime("profile/isSaasServiceLogin", {});
  if (login.code === UNREACHABLE) return CODE.noAnswer;
  return login.code === 0 && login.data.isLogin ? CODE.success : CODE.unAuthorized;
}
