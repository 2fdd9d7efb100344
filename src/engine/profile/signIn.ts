import { randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { LoginResult, SignInMethod } from "../../bridge/signIn.ts";
import { Obstacle } from "../../common/codes/signIn.ts";
import { DEVICE_LOCK } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { isOlder } from "../../common/versions.ts";
import { FAILED, Refusal, UNREACHABLE } from "../answers.ts";
import type { Context } from "../context.ts";
import { steadyClock } from "../timekeeping.ts";
import { type Account, accountOf, isLocked } from "./accounts.ts";
import { policy } from "./policies.ts";
import { deviceOf, openSession } from "./session.ts";
import { EVERY_DEVICE } from "./tables.ts";

/** A sign-in that is not complete yet. There is one at a time, so its later steps do not name the account. */
export interface SignIn {
  userId: UserId;
  /** The name as it was typed. It is offered at the next sign-in. */
  account: string;
  method: SignInMethod;
  /** The password, or a code sent to the phone, was right. */
  isProven: boolean;
  knowsPassword?: boolean;
  /** The identity check for a new device was passed. */
  isChecked?: boolean;
  /** Has named a colleague's number, and may bind a phone or mail address to pass the check. */
  knowsColleague?: boolean;
  /** Has chosen to bind nothing yet. Possible where the organisation only suggests it. */
  skipsBinding?: boolean;
  /** Continues an earlier session without a password. A lock after wrong passwords does not apply. */
  isResumed?: boolean;
  /** What was stored as the account's password when this began. */
  password?: string;
  /** Has to be sent along with the new password that this sign-in asks for. */
  token?: string;
}

/** Codes for a device that has to be allowed first: by a code, a colleague's number or an administrator. */
export const DEVICE_CHECKS = new Set<number>([
  Obstacle.newDeviceWithPhone,
  Obstacle.newDeviceWithMail,
  Obstacle.newDevice,
]);

/** Continues the sign-in: opens the session, or returns what the person has to do first. */
export function continueSignIn(context: Context, open = openSession): LoginResult {
  const result = stateOfSignIn(context);
  if (!result.isNeedChangePassword && !result.isUnlockResetPasswordKey) open(context, provenSignIn(context));
  return result;
}

/** What the sign-in still needs. Throws if that has to be done before anything else. */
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

export function provenSignIn({ session, organisation }: Context): SignIn {
  const { signIn } = session;
  if (!signIn?.isProven) throw signInLost();
  const { password } = accountOf(organisation, signIn.userId);
  signIn.password ??= password;
  if (signIn.password === password) return signIn;
  // Whoever has changed the password elsewhere wants nobody to go on who knew the old one.
  session.signIn = undefined;
  throw signInLost();
}

export function signInLost(): Refusal {
  return new Refusal(FAILED, i18n.t("登录已失效，请重新登录"));
}

/** The first reason why the session cannot be opened yet, if there is one. */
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
  return new Refusal(Obstacle.deviceLocked, i18n.t("设备已锁定，请{a}小时后重试", { a: DEVICE_LOCK.hours }));
}

export function isDeviceLocked({ organisation, installation }: Context, userId: UserId): boolean {
  const lockedSince = steadyClock.now() - DEVICE_LOCK.hours * 60 * 60_000;
  return Boolean(organisation.row`
    SELECT 1 FROM devices WHERE person = ${userId} AND device IN (${deviceOf(installation)}, ${EVERY_DEVICE})
      AND wrong_checks >= ${DEVICE_LOCK.wrongChecks} AND last_wrong_check > ${lockedSince}`);
}
