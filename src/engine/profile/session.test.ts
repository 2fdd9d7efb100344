/*
 * Lets several clients act on one organisation to check how a session is continued, ended and
 * reported. A client that is stopped and created again under the same name finds its old
 * installation, which stands for a restart; other names stand for other computers. Continuing
 * needs both the token stored in the installation and its fingerprint in the organisation's file,
 * and the tests take away one or both. Each test gets a new organisation, because sessions and
 * passwords are changed in it.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { type Client, createOrganisation, PASSWORD } from "../testing/client.ts";

const CHEN = "20000002" as UserId;

let organisation: ReturnType<typeof createOrganisation>;

beforeEach(() => {
  organisation = createOrganisation();
});

afterEach(() => organisation.close());

test("a session is kept over a restart, but not after signing out", async () => {
  const evening = await organisation.client("anna");
  await evening.signIn("linxiaoyu");
  await evening.stop();

  // The running state of "anna" is new here, but the token that openSession stored is still there,
  // and resumable finds its fingerprint among the sessions.
  const morning = await organisation.client("anna");
  const { data: offer } = await morning.ask("profile/getLoginConfig", { queryCanAutoLogin: true });
  expect(offer).toMatchObject({
    isCanAutoLogin: true,
    userName: "林晓雨",
    corpName: "青禾研究院",
    agencyName: "qinghe",
  });
  expect(readFileSync(offer.userAvatarPath, "utf8")).toContain("<svg");
  expect(await morning.ask("profile/login", { loginType: "auto" })).toMatchObject({
    code: 0,
    data: { loginUserId: "20000001" },
  });
  expect((await morning.ask("profile/getUser", { userId: "20000001" as UserId })).code).toBe(0);

  await morning.ask("profile/logout");
  expect(morning.heard("profile/logoutOkEnd")).toEqual([{ reason: 0, reasonTip: "" }]);
  expect((await morning.ask("profile/getUser", { userId: "20000001" as UserId })).code).toBe(401);
  await morning.stop();
  const later = await organisation.client("anna");
  expect((await later.ask("profile/getLoginConfig", { queryCanAutoLogin: true })).data.isCanAutoLogin).toBe(false);
  expect((await later.ask("profile/login", { loginType: "auto" })).code).toBe(1);
});

test("choosing another account at the start ends the former session", async () => {
  const evening = await organisation.client("anna");
  await evening.signIn("linxiaoyu");
  await evening.stop();
  const morning = await organisation.client("anna");
  // Nobody has been signed in since this start, so closeSession takes the person and the token
  // from the installation instead of the running state. Without that, the old session would
  // survive the sign-out.
  await morning.ask("profile/logout");
  expect((await morning.ask("profile/login", { loginType: "auto" })).code).toBe(1);
});

test("wrong passwords entered elsewhere do not block a stored session", async () => {
  const [evening, guesser] = await Promise.all([organisation.client("anna"), organisation.client("guesser")]);
  await evening.signIn("linxiaoyu");
  await evening.stop();
  for (let guess = 0; guess < 5; guess++) {
    await guesser.ask("profile/login", { account: "linxiaoyu", password: `guess${guess}guess` });
  }

  const morning = await organisation.client("anna");
  // An automatic sign-in is decided by the stored token, so the failed guesses for the same
  // account must not matter.
  await morning.ask("profile/login", { loginType: "auto" });

  expect((await morning.ask("profile/IsCurrentUserLogin")).data.result).toBe(true);
});

/**
 * Sets a new password for Chen without signing in. The order matters: the code confirms the phone
 * number first, and only then can the companies be listed, one of which the last command needs.
 */
async function replacePasswordByPhone(client: Client) {
  const phone = { phoneInternationCode: "86", getCodeAlias: "15400001002" };
  await client.ask("profile/getDynamicVerifyCode", phone);
  await client.ask("profile/loginByDynamicVerifyCode", { ...phone, code: await client.lastCode() });
  const { data } = await client.ask("profile/SidGetCorpList");
  await client.ask("profile/SidChangeVidPasswordByCorp", {
    userAccount: "chenzhiyuan",
    userOldPassword: PASSWORD,
    userNewPassword: "another2day",
    corpany: data.corpanyList[0]!,
  });
}

// The numbers are the reason in the notice and the presence of Chen afterwards. A sign-in
// elsewhere gives reason 2 and presence 1, as Chen is now on the second computer; a new password
// gives 4 and 2.
test.each([
  ["signing in on another computer", 2, 1, (client: Client) => client.signIn("chenzhiyuan")],
  ["a new password set on another computer", 4, 2, replacePasswordByPhone],
])("%s ends this session and no other", async (_, reason, presence, act) => {
  const [first, second, third] = await Promise.all([
    organisation.client("first"),
    organisation.client("second"),
    organisation.client("third"),
  ]);
  await first.signIn("chenzhiyuan");
  await third.signIn("zhouruotong");
  await act(second);

  // The end comes from another client, not as an answer to a request of this one, so it may arrive
  // a little later.
  await vi.waitFor(() =>
    expect(first.heard("profile/logoutOkEnd")).toEqual([
      { reason, reasonTip: reason === 4 ? "密码已被修改，请重新登录" : "" },
    ]),
  );
  expect((await first.ask("profile/IsCurrentUserLogin")).data.result).toBe(false);
  // The later steps of a sign-in do not work without the first ones.
  expect((await first.ask("profile/AskForAdminCheckDevice", { requestReason: "" })).code).toBe(1);
  // endHere leaves a sign-in behind that is not proven. Skipping a step must not turn it into a
  // session.
  await first.ask("profile/skipMobileCheck");
  expect((await first.ask("profile/IsCurrentUserLogin")).data.result).toBe(false);
  expect((await first.ask("profile/login", { loginType: "auto" })).code).toBe(1);
  // hearEnd compares fingerprints, so neither the client that caused the end nor somebody else's
  // takes it for its own.
  for (const client of [second, third]) expect(await client.news()).not.toContain("profile/logoutOkEnd");
  await third.ask("conversation/queryUsersOnlineStatus", { userIds: [CHEN] });
  expect(third.heard("users/onlineStatusChange")).toEqual([{ usersStatus: [{ [CHEN]: presence }] }]);
});

test.each([
  ["signing in on another computer", 2, (client: Client) => client.signIn("chenzhiyuan")],
  ["a new password set on another computer", 4, replacePasswordByPhone],
])("%s while the client is not running is reported once, at the next start", async (_, reason, act) => {
  const [evening, other] = await Promise.all([organisation.client("anna"), organisation.client("other")]);
  await evening.signIn("chenzhiyuan");
  await evening.stop();
  await act(other);

  const morning = await organisation.client("anna");
  // Reporting the missed end also forgets the stored session, so asking again finds nothing to
  // report. The list from heard still holds the first notice in the second round; a repeated one
  // would make it two entries long.
  for (const _time of ["first", "second"]) {
    expect((await morning.ask("profile/getLoginConfig", { queryCanAutoLogin: true })).data.isCanAutoLogin).toBe(false);
    await morning.news();
    expect(morning.heard("profile/logoutOkEnd")).toMatchObject([{ reason }]);
  }
});

test("no file of the clients or the organisation contains passwords or codes", async () => {
  const client = await organisation.client("anna");
  await client.ask("debug/OpenDebugMode", { open_debug: true });
  await client.ask("profile/login", { account: "linxiaoyu", password: "wrong2day" });
  await client.signIn("linxiaoyu");
  await client.ask("profile/changePassword", {
    changePasswordType: "firstLogin",
    oldPassword: PASSWORD,
    newPassword: "another2day",
  });
  await client.ask("profile/getDynamicVerifyCode", { phoneInternationCode: "86", getCodeAlias: "15400001002" });
  // Digits inside longer numbers and keys are no codes.
  const code = new RegExp(`(?<![0-9a-f])${await client.lastCode()}(?![0-9a-f])`);
  const secrets = [new RegExp(PASSWORD), /another2day/, /wrong2day/, /20406080/, code];
  await client.ask("profile/login", { account: "linxiaoyu", password: 20406080 as never });

  const files = readdirSync(organisation.folder, { recursive: true, withFileTypes: true }).filter((file) =>
    file.isFile(),
  );
  // Without this check, an empty or wrong folder would pass, as the loop would have nothing to
  // search.
  expect(files.map(({ name }) => name)).toEqual(expect.arrayContaining(["kelvo.log", "engine.db", "organisation.db"]));
  for (const { parentPath, name } of files) {
    // Databases are not text. Reading as latin1 turns each byte into one character, so plain ASCII
    // secrets are found between any other bytes.
    const bytes = readFileSync(join(parentPath, name), "latin1");
    // Comparing the list of matches with an empty one makes a failure show which pattern was
    // found. The patterns have no g flag, so test starts at the beginning of each file.
    expect(secrets.filter((secret) => secret.test(bytes))).toEqual([]);
  }
});
