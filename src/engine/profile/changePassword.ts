import type { PasswordCommands } from "../../bridge/commands/profileSignIn.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { LoginResult } from "../../bridge/signIn.ts";
import { Obstacle } from "../../common/codes/signIn.ts";
import { i18n } from "../../common/translator.ts";
import type { Context, Handlers } from "../context.ts";
import { accountOf, checkPassword, isLocked, refuseUnfit, setPassword } from "./accounts.ts";
import { policy } from "./policies.ts";
import { continueSignIn, obstacleOf, provenSignIn, type SignIn, signInLost } from "./signIn.ts";

export const passwordCommands: Handlers<PasswordCommands> = {
  "profile/isOpenNewChangePasswordRules": (_, { organisation }) => ({
    result: Number(policy(organisation, "hasStrictPasswords")),
  }),

  "profile/checkPasswordFormat": ({ password }, context) => refuseUnfit(context.organisation, password),

  "profile/isNeedHideModifyPswBtn": () => ({ needHide: false }),

  "profile/changePassword": async (change, context) => {
    if (!change.isLogin) return replaceOwn(change, context);
    if (change.changePasswordType === "beforeLogin") return replaceBeforeSignIn(change, context);
    return chooseForSignIn(change, context);
  },
};

const NEW_PASSWORD_HELPS = new Set<number>([Obstacle.expired, Obstacle.reset, Obstacle.weak]);

type PasswordChange = PasswordCommands["profile/changePassword"]["args"];

async function replaceOwn({ oldPassword, newPassword }: PasswordChange, context: Context): Promise<LoginResult> {
  const { me } = context;
  await replace(context, me, oldPassword, newPassword);
  return { loginUserId: me };
}

/**
 * Changes the password of somebody who is not signed in, because it had expired or the session was ended from another
 * place. They sign in afterwards.
 */
async function replaceBeforeSignIn(
  { oldPassword, newPassword }: PasswordChange,
  context: Context,
): Promise<LoginResult> {
  const { signIn } = context.session;
  if (!signIn) throw signInLost();
  await replace(context, signIn.userId, oldPassword, newPassword);
  return { loginUserId: signIn.userId };
}

async function replace(context: Context, userId: UserId, oldPassword: string, newPassword: string): Promise<void> {
  await checkPassword(context.organisation, userId, oldPassword, i18n.t("旧密码不正确，请重新输入"));
  await setPassword(context, userId, newPassword);
}

/** The last step of a sign-in that asked for a new password. */
async function chooseForSignIn(change: PasswordChange, context: Context): Promise<LoginResult> {
  const signIn = provenSignIn(context);
  if (change.thirdToken && change.thirdToken !== signIn.token) throw signInLost();
  await choosePassword(context, signIn, change.isIgoreOldPwd ? "" : change.oldPassword, change.newPassword);
  return continueSignIn(context);
}

/** The old password is required, unless this sign-in has asked for a new one or the old one was just entered. */
export async function choosePassword(
  context: Context,
  signIn: SignIn,
  oldPassword: string,
  newPassword: string,
): Promise<void> {
  const account = accountOf(context.organisation, signIn.userId);
  const obstacle = obstacleOf(context, signIn, account);
  if (obstacle && !NEW_PASSWORD_HELPS.has(obstacle.code)) throw obstacle;
  const isAsked = obstacle !== undefined || account.passwordState === "initial" || isLocked(account);
  if (oldPassword || !(isAsked || signIn.knowsPassword)) {
    await checkPassword(context.organisation, signIn.userId, oldPassword);
  }
  signIn.password = await setPassword(context, signIn.userId, newPassword);
}
