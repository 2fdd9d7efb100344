import type { SessionCommands } from "../../bridge/commands/profileSignIn.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { LoginCorpRecord, LoginResult } from "../../bridge/signIn.ts";
import { LogoutPushCode } from "../../common/codes/user.ts";
import type { Context, Handlers } from "../context.ts";
import { personWith, wrongPassword } from "./accounts.ts";
import { choosePassword } from "./changePassword.ts";
import { digitsOf, isCode, phoneTarget, sendCode, wrongCode } from "./codes.ts";
import { forget } from "./facts.ts";
import { askKnownPhone, knownPhone, showLoginCode } from "./phone.ts";
import { pictureFile } from "./pictures.ts";
import { policy } from "./policies.ts";
import { signInByProvider } from "./provider.ts";
import { closeSession, resumable, resumeSession, tellMissedEnd } from "./session.ts";
import { continueSignIn, type SignIn, signInLost, stateOfSignIn } from "./signIn.ts";

export const signInCommands: Handlers<SessionCommands> = {
  "profile/login": async (args, context) => {
    if (args.loginType === "auto") return resume(context);
    if (args.loginType === "qrcode") return showLoginCode(context);
    if (args.loginType === "third_app_auth_code") return signInByProvider(context, args.code);
    const { account, password } = args;
    const userId = await personWith(context.organisation, account, password);
    context.session.signIn = { userId, account, method: "account", isProven: true, knowsPassword: true };
    return continueSignIn(context);
  },

  "profile/getLoginConfig": ({ queryCanAutoLogin }, context) => {
    const { session, organisation } = context;
    const resumed = queryCanAutoLogin ? resumable(context) : undefined;
    if (queryCanAutoLogin && !resumed) tellMissedEnd(context);
    const userId = resumed ?? session.userId;
    const person = userId && personAtServer(context, userId);
    return {
      isCanAutoLogin: resumed !== undefined,
      userId: userId ?? "",
      userName: person?.name ?? "",
      userAvatarPath: person ? pictureFile(context, person.avatar) : "",
      userPhone: person?.mobile ?? "",
      corpName: person?.company ?? "",
      agencyName: person ? policy(organisation, "agencyName") : "",
    };
  },

  "profile/IsCurrentUserLogin": (_, { session }) => ({ result: session.userId !== undefined }),

  "profile/logout": (_, context) => {
    context.session.signIn = undefined;
    try {
      closeSession(context);
    } catch (error) {
      // The person is signed out on this machine, even if the organisation could not be told.
      if (context.session.userId) throw error;
    } finally {
      // Pages return to the sign-in on this push only.
      const eventData = { reason: LogoutPushCode.LOGOUT_SELF, reasonTip: "" };
      context.push({ eventName: "profile/logoutOkEnd", eventData });
    }
  },

  "profile/clearAccountInfo": (_, { installation }) => forget(installation, "session"),

  "profile/getDynamicVerifyCode": ({ phoneInternationCode, getCodeAlias }, context) =>
    sendCode(context, "signIn", phoneTarget(phoneInternationCode, getCodeAlias)),

  "profile/loginByDynamicVerifyCode": ({ phoneInternationCode, getCodeAlias, code }, context) => {
    if (!isCode(context, "signIn", phoneTarget(phoneInternationCode, getCodeAlias), code)) throw wrongCode();
    context.session.phone = { callingCode: digitsOf(phoneInternationCode), mobile: digitsOf(getCodeAlias) };
    return {};
  },

  "profile/SidGetCorpList": (_, context) => ({ corpanyList: companiesOfPhone(context) }),

  "profile/SidLoginByCorp": ({ corpany }, context) => {
    claimByPhone(context, corpany);
    return continueSignIn(context);
  },

  "profile/SidAuthVidPasswordByCorp": async ({ userAccount, userPassword, corpany }, context) => {
    const userId = await personWith(context.organisation, userAccount, userPassword);
    if (corpany && claimByPhone(context, corpany).userId !== userId) throw wrongPassword();
    const earlier = context.session.signIn?.userId === userId ? context.session.signIn : undefined;
    context.session.signIn = {
      ...(earlier ?? { userId, account: userAccount, method: "account" }),
      isProven: true,
      knowsPassword: true,
    };
    return stateOfSignIn(context);
  },

  "profile/SidChangeVidPasswordByCorp": async ({ userOldPassword, userNewPassword, corpany }, context) => {
    const signIn = claimByPhone(context, corpany);
    await choosePassword(context, signIn, userOldPassword, userNewPassword);
    signIn.knowsPassword = true;
    return {};
  },

  "profile/canAutoQrcodeLogin": (_, context) => {
    const known = knownPhone(context);
    return {
      canAutoQrcodeLogin: known !== undefined,
      userId: known?.userId ?? "",
      userName: known?.userName ?? "",
      userAvatarPath: known ? pictureFile(context, known.avatar) : "",
    };
  },

  "profile/autoQrcodeLogin": (_, context) => askKnownPhone(context),
};

function resume(context: Context): LoginResult {
  const userId = resumable(context);
  if (!userId) {
    forget(context.installation, "session");
    throw signInLost();
  }
  const earlier = { userId, account: "", method: "account", isProven: true } as const;
  context.session.signIn = { ...earlier, isResumed: true, skipsBinding: true };
  return continueSignIn(context, resumeSession);
}

/** Selects the person of one of the companies in which the phone number is known. Other people's ids are refused. */
function claimByPhone(context: Context, corpany: LoginCorpRecord): SignIn {
  const { session } = context;
  const { userId } = companiesOfPhone(context).find(({ userId }) => userId === corpany.userId) ?? {};
  if (!session.phone || !userId) throw signInLost();
  if (session.signIn?.userId === userId && session.signIn.isProven) return session.signIn;
  session.signIn = { userId, account: session.phone.mobile, method: "dynamicVerifyCode", isProven: true };
  return session.signIn;
}

function companiesOfPhone(context: Context): LoginCorpRecord[] {
  const { session, organisation } = context;
  if (!session.phone) throw signInLost();
  const { callingCode, mobile } = session.phone;
  const people = organisation.rows<PersonOfPhone>`
    SELECT companies.id AS corpanyId, short_name AS corpName, people.id AS userId, account AS staffUserAccount,
      people.name AS staffUserName, avatar, status
    FROM people JOIN companies ON companies.id = people.company
    WHERE account <> '' AND mobile = ${mobile} AND calling_code = ${callingCode} AND is_mobile_verified AND status <> 'left'
    ORDER BY people.id`;
  return people.map(({ avatar, status, ...person }) => ({
    ...person,
    staffUserHeadImage: pictureFile(context, avatar),
    corpanyStatusNoActive: status === "invited",
  }));
}

type PersonOfPhone = Omit<LoginCorpRecord, "staffUserHeadImage" | "corpanyStatusNoActive"> & {
  avatar: string;
  status: string;
};

function personAtServer({ organisation }: Context, userId: UserId) {
  return organisation.row<{ name: string; avatar: string; mobile: string; company: string }>`
    SELECT people.name, avatar, mobile, short_name AS company
    FROM people JOIN companies ON companies.id = people.company WHERE people.id = ${userId}`;
}
