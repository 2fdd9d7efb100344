import type { CheckCommands } from "../../bridge/commands/profileSignIn.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { LoginResult } from "../../bridge/signIn.ts";
import { Obstacle } from "../../common/codes/signIn.ts";
import { ProfileField } from "../../common/codes/user.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { switchValue } from "../data/switches.ts";
import { steadyClock } from "../timekeeping.ts";
import { type Account, accountOf } from "./accounts.ts";
import { digitsOf, isCode, phoneTarget, sendCode, wrongCode } from "./codes.ts";
import { policy } from "./policies.ts";
import { deviceOf } from "./session.ts";
import {
  continueSignIn,
  DEVICE_CHECKS,
  deviceLocked,
  isDeviceLocked,
  obstacleOf,
  provenSignIn,
  type SignIn,
} from "./signIn.ts";

const DAY_MS = 24 * 60 * 60_000;

type BindingCommand =
  | "profile/SendModifyMobileCheckCode"
  | "profile/MobifyMobile"
  | "profile/SendModifyUserEmailCode"
  | "profile/ModifyUserEmail"
  | "profile/skipMobileCheck";

/** Commands that bind a phone number or mail address to an account, during a sign-in or later. */
export const binding: Handlers<Pick<CheckCommands, BindingCommand>> = {
  "profile/SendModifyMobileCheckCode": ({ internationCode, mobile }, context) => {
    const userId = whoBinds(context);
    refuseFixed(context, userId);
    refuseTaken(context, userId, mobile);
    sendCode(context, "binding", phoneTarget(internationCode, mobile));
  },

  "profile/MobifyMobile": ({ internationCode, mobile, checkCode }, context) => {
    const userId = whoBinds(context);
    refuseFixed(context, userId);
    refuseTaken(context, userId, mobile);
    if (!isCode(context, "binding", phoneTarget(internationCode, mobile), checkCode)) throw wrongCode();
    context.organisation.commit((change) => {
      change.run`
        UPDATE people SET mobile = ${digitsOf(mobile)}, calling_code = ${digitsOf(internationCode)}, is_mobile_verified = 1
        WHERE id = ${userId}`;
      change.announce("peopleChanged", { userIds: [userId] });
    });
    return afterBinding(context, userId);
  },

  "profile/SendModifyUserEmailCode": ({ email }, context) => {
    whoBinds(context);
    sendCode(context, "binding", mailTarget(email));
  },

  "profile/ModifyUserEmail": ({ email, code }, context) => {
    const userId = whoBinds(context);
    if (!isCode(context, "binding", mailTarget(email), code)) throw wrongCode();
    context.organisation.commit((change) => {
      change.run`UPDATE people SET email = ${email.trim()} WHERE id = ${userId}`;
      change.announce("peopleChanged", { userIds: [userId] });
    });
    return afterBinding(context, userId);
  },

  "profile/skipMobileCheck": (_, context) => {
    if (context.session.userId) return { loginUserId: context.session.userId };
    if (switchValue(context.organisation, "qz244_nocheck_mobile") !== true) {
      throw new Refusal(FAILED, i18n.t("请先绑定手机号或邮箱"));
    }
    provenSignIn(context).skipsBinding = true;
    return continueSignIn(context);
  },
};

/** The person who is signed in, or whose sign-in has reached the step at which something can be bound. */
function whoBinds(context: Context): UserId {
  if (context.session.userId) return context.session.userId;
  const signIn = provenSignIn(context);
  const account = accountOf(context.organisation, signIn.userId);
  const obstacle = obstacleOf(context, signIn, account);
  const passesByBinding = signIn.knowsColleague && isDeviceCheck(obstacleBeforeCheck(context, signIn, account));
  const mayBind = obstacle?.code === Obstacle.binding || passesByBinding;
  if (obstacle && !mayBind) throw obstacle;
  return signIn.userId;
}

/** Refuses a new number where the organisation does not let members change it. People without a number may bind one. */
function refuseFixed({ organisation, session }: Context, userId: UserId): void {
  if (!session.userId || !policy(organisation, "noEditDefaultFields").includes(ProfileField.mobile)) return;
  const bound = organisation.row`SELECT 1 FROM people WHERE id = ${userId} AND mobile <> '' AND is_mobile_verified`;
  if (bound) throw new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
}

/** Refuses a number that a colleague has: a sign-in by phone must find one person in each company. */
function refuseTaken({ organisation }: Context, userId: UserId, mobile: string): void {
  const other = organisation.row`
    SELECT 1 FROM people WHERE mobile = ${digitsOf(mobile)} AND id <> ${userId} AND status <> 'left'
      AND company = (SELECT company FROM people WHERE id = ${userId})`;
  if (other) throw new Refusal(FAILED, i18n.t("该手机号已被其他成员绑定"));
}

function afterBinding(context: Context, userId: UserId): LoginResult {
  const { session } = context;
  if (session.userId) return { loginUserId: userId, isNeedChangePassword: false };
  const signIn = provenSignIn(context);
  if (signIn.knowsColleague) signIn.isChecked = true;
  return continueSignIn(context);
}

type IdentityCommand =
  | "profile/SendDynamicCodeForAuthUserMobil"
  | "profile/SendDynamicCodeForAuthUserEmail"
  | "profile/AuthUserMobileForLogin"
  | "profile/AuthUserEmailForLogin"
  | "profile/AuthUserColleagueMobileForLogin";

/** Commands that check who uses a new device, by something that only its person has. */
export const identityChecks: Handlers<Pick<CheckCommands, IdentityCommand>> = {
  "profile/SendDynamicCodeForAuthUserMobil": (_, context) => {
    const { callingCode, mobile } = boundTo(context);
    if (!mobile) throw new Refusal(FAILED, i18n.t("未绑定手机号"));
    sendCode(context, "check", phoneTarget(callingCode, mobile));
  },

  "profile/SendDynamicCodeForAuthUserEmail": (_, context) => {
    const { email } = boundTo(context);
    if (!email) throw new Refusal(FAILED, i18n.t("未绑定邮箱"));
    sendCode(context, "check", mailTarget(email));
  },

  "profile/AuthUserMobileForLogin": ({ checkCode }, context) => {
    const { callingCode, mobile } = boundTo(context);
    return passCheck(context, phoneTarget(callingCode, mobile), checkCode);
  },

  "profile/AuthUserEmailForLogin": ({ code }, context) => passCheck(context, mailTarget(boundTo(context).email), code),

  "profile/AuthUserColleagueMobileForLogin": ({ mobile }, context) => {
    const { userId, company, mobile: own, email } = boundTo(context);
    const mayReplace = switchValue(context.organisation, "qz244_disable_device_change_pass") !== true;
    if ((own || email) && !mayReplace) throw new Refusal(FAILED, i18n.t("你没有权限进行此操作"));
    const colleague = context.organisation.row`
      SELECT 1 FROM people
      WHERE mobile = ${digitsOf(mobile)} AND company = ${company} AND id <> ${userId} AND status = 'member'`;
    if (!colleague) throw wrongCheck(context, userId, i18n.t("未找到使用此手机号的同事"));
    provenSignIn(context).knowsColleague = true;
  },
};

/** The number and address to which codes may be sent: those that the person has bound, whatever the caller names. */
function boundTo(context: Context): Account {
  const signIn = provenSignIn(context);
  const account = accountOf(context.organisation, signIn.userId);
  const obstacle = obstacleBeforeCheck(context, signIn, account);
  if (obstacle && !isDeviceCheck(obstacle)) throw obstacle;
  return account;
}

/** What stands in the way before this check. People who have passed it can return to it from the next step. */
function obstacleBeforeCheck(context: Context, signIn: SignIn, account: Account): Refusal | undefined {
  return obstacleOf(context, { ...signIn, isChecked: false }, account);
}

function isDeviceCheck(obstacle: Refusal | undefined): boolean {
  return obstacle !== undefined && DEVICE_CHECKS.has(obstacle.code);
}

function passCheck(context: Context, target: string, code: string): LoginResult {
  const signIn = provenSignIn(context);
  if (!isCode(context, "check", target, code)) throw wrongCheck(context, signIn.userId, wrongCode().message);
  signIn.isChecked = true;
  return continueSignIn(context);
}

/** The third wrong check in a day locks the device. */
function wrongCheck(context: Context, userId: UserId, message: string): Refusal {
  const now = steadyClock.now();
  context.organisation.commit(
    (change) => change.run`
    INSERT INTO devices (person, device, wrong_checks, last_wrong_check)
    VALUES (${userId}, ${deviceOf(context.installation)}, 1, ${now})
    ON CONFLICT DO UPDATE SET last_wrong_check = ${now},
      wrong_checks = CASE WHEN last_wrong_check > ${now - DAY_MS} THEN wrong_checks + 1 ELSE 1 END`,
  );
  return isDeviceLocked(context, userId) ? deviceLocked() : new Refusal(FAILED, message);
}

function mailTarget(email: string): string {
  return email.trim().toLowerCase();
}

export const realName: Handlers<Pick<CheckCommands, "profile/verifyRealName">> = {
  "profile/verifyRealName": ({ realName }, { me, organisation }) =>
    organisation.commit((change) => {
      const person = change.row<{ realName: string; isVerified: number }>`
        SELECT real_name AS realName, is_real_name_verified AS isVerified FROM people WHERE id = ${me}`;
      const isReal = person !== undefined && person.realName !== "" && person.realName === realName.trim();
      if (isReal && !person.isVerified) {
        change.run`UPDATE people SET is_real_name_verified = 1 WHERE id = ${me}`;
        change.announce("peopleChanged", { userIds: [me] });
      }
      return { isReal };
    }),
};
