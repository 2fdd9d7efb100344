import { randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { LoginResult, SignInMethod } from "../../bridge/signIn.ts";
import { Obstacle } from "../../common/codes/signIn.ts";
import { i18n } from "../../common/translator.ts";
import { isOlder } from "../../common/versions.ts";
import { FAILED, Refusal, UNREACHABLE } from "../answers.ts";
import type { Context } from "../context.ts";
import { type Account, accountOf, isLocked } from "./accounts.ts";
import { policy } from "./policies.ts";
import { deviceOf, openSession } from "./session.ts";
import { EVERY_DEVICE } from "./tables.ts";

/** A sign-in on its way. Its later steps name no account: a client has one at a time. */
export interface SignIn {
  userId: UserId;
  /** What was typed to sign in, to be offered the next time. */
  account: string;
  method: SignInMethod;
  /** The person is who they say: their password, or a code sent to their phone, was right. */
  isProven: boolean;
  knowsPassword?: boolean;
  /** Passed the identity check of a new device. */
  isChecked?: boolean;
  /** Knows a colleague's number, and may bind a phone or mail address of their own to pass the check. */
  knowsColleague?: boolean;
  /** Binds nothing now, which the organisation allows. */
  skipsBinding?: boolean;
  /** Goes on with a session from before: no password was asked for, so a lock against guessing does not count. */
  isResumed?: boolean;
  /** Comes back with the new password that this sign-in asked for. */
  token?: string;
}

/** A code, a colleague's number or an administrator lets such a device in. */
export const DEVICE_CHECKS = new Set<number>([
  Obstacle.newDeviceWithPhone,
  Obstacle.newDeviceWithMail,
  Obstacle.newDevice,
]);

const WRONG_CHECKS = 3;
const DEVICE_LOCK_MS = 24 * 60 * 60_000;

/** Goes on as far as nothing is in the way: to the open session, or to what the person has to do first. */
export function proceed(context: Context, open = openSession): LoginResult {
  const result = stateOfSignIn(context);
  if (!result.isNeedChangePassword && !result.isUnlockResetPasswordKey) open(context, provenSignIn(context));
  return result;
}

/** What a sign-in still needs. Refused when that has to be done before anything else. */
export function stateOfSignIn(context: Context): LoginResult {
  const signIn = provenSignIn(context);
  const account = accountOf(context.organisation, signIn.userId);
  signIn.token ??= randomUUID();
  const obstacle = obstacleOf(context, signIn, account);
  if (obstacle) throw obstacle;
  return {
    ...knownOf(account, signIn),
    isNeedChangePassword: account.passwordState === "initial",
    isUnlockResetPasswordKey: isLocked(account) && !signIn.isResumed,
    isNeedBindMobile: account.binding !== "free" && !isBound(account),
  };
}

export function provenSignIn({ session }: Context): SignIn {
  if (session.signIn?.isProven) return session.signIn;
  throw signInLost();
}

export function signInLost(): Refusal {
  return new Refusal(FAILED, i18n.t("登录已失效，请重新登录"));
}

/** The first thing that stands between a person and the session. */
export function obstacleOf(context: Context, signIn: SignIn, account: Account): Refusal | undefined {
  const refusal = (code: number, message = "", details: LoginResult = {}) =>
    new Refusal(code, message, { ...knownOf(account, signIn), ...details });

  if (account.isAway) return new Refusal(UNREACHABLE);
  if (account.isDisabled || account.status === "left") return new Refusal(Obstacle.disabled, i18n.t("帐号已禁用"));
  if (isOlder(context.version, account.leastVersion)) {
    const title = i18n.t("版本过低");
    const content = i18n.t("当前版本已停止使用，请更新后登录");
    return refusal(Obstacle.tooOld, content, { title, content, url: policy(context.organisation, "updateUrl") });
  }
  if (signIn.method === "dynamicVerifyCode" && account.phoneRefusal && !signIn.knowsPassword) {
    return refusal(account.phoneRefusal, i18n.t("请验证登录密码"));
  }
  if (account.checksDevices && !signIn.isChecked && !isKnownDevice(context, account)) {
    if (isDeviceLocked(context, account.userId)) return refusal(Obstacle.deviceLocked, deviceLocked().message);
    const check = account.mobile ? "newDeviceWithPhone" : account.email ? "newDeviceWithMail" : "newDevice";
    return refusal(Obstacle[check], i18n.t("请先进行安全验证"));
  }
  const { passwordState } = account;
  if (passwordState === "expired" || passwordState === "reset" || passwordState === "weak") {
    return refusal(Obstacle[passwordState], i18n.t("请先设置新密码"));
  }
  const isPasswordNext = passwordState === "initial" || isLocked(account);
  if (account.binding === "needed" && !isBound(account) && !signIn.skipsBinding && !isPasswordNext) {
    return refusal(Obstacle.binding, i18n.t("请先绑定手机号或邮箱"));
  }
  return undefined;
}

function knownOf({ userId, userName, mobile, email, callingCode }: Account, { token }: SignIn): LoginResult {
  return {
    loginUserId: userId,
    userName,
    mobile,
    email,
    internationCode: callingCode,
    firstChangePswThirdToken: token,
  };
}

function isBound({ mobile, email }: Account): boolean {
  return mobile !== "" || email !== "";
}

function isKnownDevice({ organisation, installation }: Context, { userId }: Account): boolean {
  const device = deviceOf(installation);
  return Boolean(organisation.row`SELECT 1 FROM devices WHERE person = ${userId} AND device = ${device} AND is_known`);
}

export function deviceLocked(): Refusal {
  return new Refusal(Obstacle.deviceLocked, i18n.t("设备已锁定，请24小时后重试"));
}

export function isDeviceLocked({ organisation, installation }: Context, userId: UserId): boolean {
  return Boolean(organisation.row`
    SELECT 1 FROM devices WHERE person = ${userId} AND device IN (${deviceOf(installation)}, ${EVERY_DEVICE})
      AND wrong_checks >= ${WRONG_CHECKS} AND last_wrong_check > ${Date.now() - DEVICE_LOCK_MS}`);
}
