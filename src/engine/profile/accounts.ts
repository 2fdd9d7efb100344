import type { UserId } from "../../bridge/ids.ts";
import { halfWidth } from "../../common/caseless.ts";
import { SAME_PASSWORD } from "../../common/codes/signIn.ts";
import { LogoutPushCode } from "../../common/codes/user.ts";
import { PASSWORD_LENGTH } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import { steadyClock } from "../timekeeping.ts";
import { endSessions } from "./endSessions.ts";
import { fitsRule, hashPassword, isPassword } from "./passwords.ts";
import { policy } from "./policies.ts";

export interface Account {
  userId: UserId;
  password: string;
  /** "initial" and "reset": given by an administrator, to be replaced. "weak": does not fulfil the present rule. */
  passwordState: "good" | "initial" | "expired" | "reset" | "weak";
  wrongPasswords: number;
  lastWrongPassword: number;
  isDisabled: number;
  /** Whether a phone number or mail address has to be bound to the account. */
  binding: "free" | "wanted" | "needed";
  checksDevices: number;
  /** Error code with which a sign-in by phone asks for the password too, or 0. */
  phoneRefusal: number;

  userName: string;
  status: "invited" | "member" | "left";
  callingCode: string;
  mobile: string;
  email: string;
  company: string;
  /** For trying out: the server of this company does not answer. */
  isAway: number;
  leastVersion: string;
}

/** After so many wrong passwords, one attempt a minute is allowed, and the right password has to be replaced. */
const WRONG_PASSWORDS = 5;
const PAUSE_MS = 60_000;
/** Checked where an account does not exist: the time must not tell. */
export const NOBODYS = `${"0".repeat(32)}:${"0".repeat(64)}`;

export function accountOf(organisation: Reader, userId: UserId): Account {
  const account = organisation.row<Account>`
    SELECT person AS userId, password, password_state AS passwordState,
      wrong_passwords AS wrongPasswords, last_wrong_password AS lastWrongPassword, is_disabled AS isDisabled,
      binding, checks_devices AS checksDevices, phone_refusal AS phoneRefusal, people.name AS userName, status,
      calling_code AS callingCode, mobile, email, company, is_away AS isAway, least_version AS leastVersion
    FROM accounts JOIN people ON people.id = accounts.person JOIN companies ON companies.id = people.company
    WHERE accounts.person = ${userId}`;
  if (!account) throw new Refusal(FAILED, i18n.t("帐号不存在"));
  return account;
}

export function isLocked({ wrongPasswords }: Pick<Account, "wrongPasswords">): boolean {
  return wrongPasswords >= WRONG_PASSWORDS;
}

/** The person with this account and password. The error does not tell which of the two is wrong. */
export async function personWith(organisation: Organisation, name: string, password: string): Promise<UserId> {
  const typed = name.trim();
  const known = organisation.row<{ userId: UserId }>`
    SELECT id AS userId FROM people WHERE account IN (${typed}, ${halfWidth(typed)}) AND account <> ''
    ORDER BY account = ${typed} DESC`;
  if (known) {
    await checkPassword(organisation, known.userId, password);
    return known.userId;
  }
  await isPassword(password, NOBODYS);
  throw wrongPassword();
}

export function wrongPassword(message = i18n.t("帐号或密码不正确，请重新输入")): Refusal {
  return new Refusal(FAILED, message);
}

/** Refuses another guess at an account that was locked by wrong ones, but for one a minute. */
export function refuseGuesser(account: Pick<Account, "wrongPasswords" | "lastWrongPassword">): void {
  if (isLocked(account) && Math.abs(steadyClock.now() - account.lastWrongPassword) < PAUSE_MS) {
    throw new Refusal(FAILED, i18n.t("尝试次数过多，请稍后再试"));
  }
}

/** Refuses a wrong password and counts it. */
export async function checkPassword(
  organisation: Organisation,
  userId: UserId,
  password: string,
  message?: string,
): Promise<void> {
  // Counted as wrong until it is checked: of guesses that are sent all at once, most would pass by the lock.
  const before = organisation.commit((change) => {
    const account = accountOf(change, userId);
    refuseGuesser(account);
    change.run`
      UPDATE accounts SET wrong_passwords = wrong_passwords + 1, last_wrong_password = ${steadyClock.now()}
      WHERE person = ${userId}`;
    return account;
  });
  if (!(await isPassword(password, before.password))) throw wrongPassword(message);
  organisation.commit(
    (change) => change.run`
      UPDATE accounts SET wrong_passwords = ${isLocked(before) ? before.wrongPasswords : 0},
        last_wrong_password = ${before.lastWrongPassword}
      WHERE person = ${userId}`,
  );
}

export function refuseUnfit(organisation: Organisation, password: string): void {
  const isStrict = policy(organisation, "hasStrictPasswords");
  if (fitsRule(password, isStrict)) return;
  const length = { a: PASSWORD_LENGTH.least, b: PASSWORD_LENGTH.most };
  const rule = isStrict
    ? i18n.t("密码须为{a}-{b}位，同时包含数字、字母和特殊字符", length)
    : i18n.t("密码须为{a}-{b}位，同时包含数字和字母", length);
  throw new Refusal(FAILED, rule);
}

/** Stores a new password and unlocks the account. Returns what is stored. */
export async function setPassword(
  { organisation, session }: Context,
  userId: UserId,
  password: string,
): Promise<string> {
  refuseUnfit(organisation, password);
  const { password: old } = accountOf(organisation, userId);
  if (await isPassword(password, old)) throw new Refusal(SAME_PASSWORD, i18n.t("新密码不能与旧密码相同"));
  const stored = await hashPassword(password);
  organisation.commit((change) => {
    change.run`
      UPDATE accounts SET password = ${stored}, password_state = 'good', wrong_passwords = 0 WHERE person = ${userId}`;
    if (userId !== session.userId) endSessions(change, userId, LogoutPushCode.RESET_PWD);
    // Whoever knew the old password may still be signed in by a browser outside, and could let themselves into a client.
    change.run`DELETE FROM web_sign_ins WHERE person = ${userId} AND session = ''`;
  });
  return stored;
}
