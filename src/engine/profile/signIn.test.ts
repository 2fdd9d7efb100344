/*
 * Plays sign-ins through the client commands, from a plain password to device checks, bindings,
 * phone codes and locks. One organisation serves all tests, so changed passwords, verified devices
 * and bound phones outlast the test that made them, and only the sign-in itself is undone after
 * each. Order therefore matters: the table of answers needs accounts such as code130 and code145
 * untouched and has to run before the tests that clear their obstacles. A second client plays
 * another session that competes for the same account.
 */
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { type Client, createOrganisation, PASSWORD } from "../testing/client.ts";

const organisation = createOrganisation();
let client: Client;
let other: Client;

beforeAll(async () => {
  client = await organisation.client("anna");
  other = await organisation.client("other");
});

// Logging out also discards a sign-in that is only half done, so the next test does not continue
// it.
afterEach(() => client.ask("profile/logout"));

afterAll(() => organisation.close());

const signIn = (account: string, password = PASSWORD) => client.ask("profile/login", { account, password });

// Columns are the label, the account as typed, the password and the expected code. The password is
// checked before the account's state, which is why a disabled account answers 1 to a wrong
// password and 20 only to the right one.
test.each([
  ["a right password", "chenzhiyuan", PASSWORD, 0],
  ["an account in other letters", " ChenZhiYuan ", PASSWORD, 0],
  ["an account in wide letters", "ｃｈｅｎｚｈｉｙｕａｎ", PASSWORD, 0],
  ["a wrong password", "chenzhiyuan", "qinghe124", 1],
  ["an unknown account", "nobody", PASSWORD, 1],
  ["a company that does not answer", "code4", PASSWORD, 4],
  ["a disabled account", "code20", PASSWORD, 20],
  ["somebody who has left", "shisongnian", PASSWORD, 20],
  ["a wrong password of a disabled account", "code20", "qinghe124", 1],
  ["an expired password", "code129", PASSWORD, 129],
  ["a password that was reset", "code130", PASSWORD, 130],
  ["a client that is too old", "code137", PASSWORD, 137],
  ["a password from before the rules", "code144", PASSWORD, 144],
  ["a new device, with a phone", "code145", PASSWORD, 145],
  ["a new device, with a mail address", "code146", PASSWORD, 146],
  ["a new device, with neither", "code150", PASSWORD, 150],
  ["nothing bound where something must be", "code149", PASSWORD, 149],
])("the answer to a sign-in with %s", async (_, account, password, code) => {
  const answer = await signIn(account, password);

  expect(answer.code).toBe(code);
  expect((await client.ask("profile/IsCurrentUserLogin")).data.result).toBe(code === 0);
  // Code 4 is left out because that refusal is raised without a text.
  if (code !== 0 && code !== 4) expect(answer.data.message).toBeTruthy();
});

/**
 * Stays false while a sign-in is pending, since it looks at the opened session and not at the
 * proven password.
 */
const isSignedIn = async () => (await client.ask("profile/IsCurrentUserLogin")).data.result;
const NEW_PASSWORD = "another2day";

/**
 * The account is not named here. It comes from the sign-in pending on the session of the client
 * passed as at, so a login on that client has to come first.
 */
const choosePassword = (
  changePasswordType: "firstLogin" | "forLoginError",
  newPassword = NEW_PASSWORD,
  at: Client = client,
) =>
  at.ask("profile/changePassword", {
    changePasswordType,
    oldPassword: "",
    newPassword,
    isIgoreOldPwd: true,
    isLogin: true,
  });

// Two kinds of answer are covered. A first or locked password comes back as code 0 with a flag in
// the data, while a reset or weak one is refused with a code of its own.
test.each([
  ["newcomer", { code: 0, data: { isNeedChangePassword: true } }, "firstLogin"],
  ["locked", { code: 0, data: { isUnlockResetPasswordKey: true } }, "firstLogin"],
  ["code130", { code: 130 }, "forLoginError"],
  ["code144", { code: 144 }, "forLoginError"],
] as const)("%s signs in with a new password, which has to follow the rules", async (account, answer, kind) => {
  // Somebody else who knows the first password has got as far as its owner.
  expect(await other.ask("profile/login", { account, password: PASSWORD })).toMatchObject(answer);
  expect(await signIn(account)).toMatchObject(answer);
  // Code 0 alone does not mean signed in: the session is not opened while one of the two password
  // flags is set.
  expect(await isSignedIn()).toBe(false);
  // Tries a short password, one of letters only, one of digits only and the one currently in
  // force.
  for (const bad of ["short1", "onlyletters", "12345678", PASSWORD]) {
    expect((await choosePassword(kind, bad)).data.message).toBeTruthy();
  }

  expect((await choosePassword(kind)).code).toBe(0);

  // The other client proved itself with the old password. The stored one has changed since, so its
  // pending sign-in is dropped and it has to start again.
  expect((await choosePassword(kind, "others2day", other)).data.message).toContain("重新登录");
  expect(await isSignedIn()).toBe(true);
  await client.ask("profile/logout");
  expect((await signIn(account)).code).toBe(1);
  expect(await signIn(account, NEW_PASSWORD)).toMatchObject({ code: 0, data: { isNeedChangePassword: false } });
});

test("an expired password can be replaced before signing in by somebody who knows it", async () => {
  await signIn("code129");
  const replace = (oldPassword: string) =>
    client.ask("profile/changePassword", {
      changePasswordType: "beforeLogin",
      oldPassword,
      newPassword: NEW_PASSWORD,
      isLogin: true,
    });
  // The old password is checked here even though the sign-in before it was given the right one.
  expect((await replace("qinghe124")).data.message).toContain("旧密码");
  expect((await replace(PASSWORD)).code).toBe(0);
  // A change of the type beforeLogin opens no session, despite isLogin, so a normal login has to
  // follow.
  expect(await isSignedIn()).toBe(false);
  expect((await signIn("code129", NEW_PASSWORD)).code).toBe(0);
});

test("a device is verified only by a code sent to the bound phone", async () => {
  const { data } = await signIn("code145");
  // The refusal with code 145 carries the bound phone in its data, which is where the later steps
  // get it from.
  const phone = { internationCode: data.internationCode!, mobile: data.mobile! };
  // Knowing the password must not be enough to bind a phone of one's own and verify the device
  // with that. Choosing a new password is held back with the same code.
  const bindOwn = await client.ask("profile/SendModifyMobileCheckCode", {
    internationCode: "86",
    mobile: "15499990000",
  });
  expect(bindOwn.code).toBe(145);
  expect((await choosePassword("firstLogin")).code).toBe(145);

  // Asks for the code at a different number, yet the notice goes to the bound one.
  await client.ask("profile/SendDynamicCodeForAuthUserMobil", { internationCode: "86", mobile: "15499990000" });
  expect((await client.ask("debug/lastNotice")).data.text).toContain(phone.mobile);
  const checked = await client.ask("profile/AuthUserMobileForLogin", { ...phone, checkCode: await client.lastCode() });

  expect(checked).toMatchObject({ code: 0, data: { loginUserId: data.loginUserId, isNeedChangePassword: false } });
  expect(await isSignedIn()).toBe(true);
  await client.ask("profile/logout");
  // The device is now known for this account, so the same login passes without a check.
  expect((await signIn("code145")).code).toBe(0);
});

test("three wrong checks lock the device for this account only", async () => {
  await signIn("code146");
  await client.ask("profile/SendDynamicCodeForAuthUserEmail", { email: "" });
  // Makes sure the guess is wrong even if the code sent happens to be 000000.
  const wrong = (await client.lastCode()) === "000000" ? "000001" : "000000";
  const check = () => client.ask("profile/AuthUserEmailForLogin", { email: "", code: wrong });

  // The awaits run one after another, so the third wrong check is the one answered with the lock.
  expect([(await check()).code, (await check()).code, (await check()).code]).toEqual([1, 1, 147]);
  // The lock holds against the right password too, but is kept per person and device, so another
  // account still gets in here.
  expect((await signIn("code146")).code).toBe(147);
  expect((await signIn("chenzhiyuan")).code).toBe(0);
});

test("somebody without phone or mail address is verified by a colleague's number, and binds a phone", async () => {
  await signIn("code150");
  const phone = { internationCode: "86", mobile: "15499990150" };
  // Refused until a colleague's number has been named. The same request is repeated after that
  // step.
  expect((await client.ask("profile/SendModifyMobileCheckCode", phone)).code).toBe(150);
  expect((await client.ask("profile/AuthUserColleagueMobileForLogin", { mobile: "15400001002" })).code).toBe(0);
  await client.ask("profile/SendModifyMobileCheckCode", phone);

  // Binding the phone also passes the device check and completes the sign-in.
  await client.ask("profile/MobifyMobile", { ...phone, checkCode: await client.lastCode(), isLogin: true });

  expect(await isSignedIn()).toBe(true);
});

test("an optional binding of a phone can be done after signing in", async () => {
  // Here the missing binding is only reported in a flag and does not hold up the session.
  expect(await signIn("unbound")).toMatchObject({ code: 0, data: { isNeedBindMobile: true } });
  const phone = { internationCode: "86", mobile: "15499990043" };
  await client.ask("profile/SendModifyMobileCheckCode", phone);

  const bound = await client.ask("profile/MobifyMobile", {
    ...phone,
    checkCode: await client.lastCode(),
    isLogin: true,
  });

  expect(bound.code).toBe(0);
  expect((await signIn("unbound")).data.isNeedBindMobile).toBe(false);
});

test("a required binding completes the sign-in, and so does skipping it where that is allowed", async () => {
  await signIn("code149");
  expect((await client.ask("profile/skipMobileCheck")).code).toBe(0);
  expect(await isSignedIn()).toBe(true);
  await client.ask("profile/logout");
  // Skipping was noted on the earlier sign-in and not on the account, so a new login needs the
  // binding again.
  await signIn("code149");
  const email = "qianyinuo@qinghe.example";
  await client.ask("profile/SendModifyUserEmailCode", { email });

  await client.ask("profile/ModifyUserEmail", { email, code: await client.lastCode(), isLogin: true });

  expect(await isSignedIn()).toBe(true);
  await client.ask("profile/logout");
  expect((await signIn("code149")).code).toBe(0);
});

/**
 * The order is fixed: redeeming the code stores the phone in the session, and the company list is
 * read for that phone. Nobody is signed in yet when this returns.
 */
async function signInByPhone(mobile: string) {
  const phone = { phoneInternationCode: "86", getCodeAlias: mobile };
  await client.ask("profile/getDynamicVerifyCode", phone);
  await client.ask("profile/loginByDynamicVerifyCode", { ...phone, code: await client.lastCode() });
  const { data } = await client.ask("profile/SidGetCorpList");
  return data.corpanyList;
}

test("a phone number signs in to its companies, and joins one that has invited it", async () => {
  const companies = await signInByPhone("15400001003");
  // The companies are ordered by the person's id, and true marks an invitation that has not been
  // accepted.
  expect(companies.map(({ corpName, corpanyStatusNoActive }) => [corpName, corpanyStatusNoActive])).toEqual([
    ["青禾研究院", false],
    ["云麓设计", false],
    ["北塔实验室", true],
  ]);
  // The record belongs to the first phone, but the second call replaces the phone in the session.
  // The person is then not among its companies and is refused.
  const [stranger] = await signInByPhone("15400001002");
  await signInByPhone("15400001003");
  expect((await client.ask("profile/SidLoginByCorp", { corpany: stranger! })).code).toBe(1);

  const joined = companies[2]!;
  expect(await client.ask("profile/SidLoginByCorp", { corpany: joined })).toMatchObject({
    code: 0,
    data: { loginUserId: joined.userId },
  });
  // Having joined, the person appears among the members of the department.
  const { data } = await client.ask("profile/getDepartmentUsers", { departmentId: 500 });
  expect(data.users.map(({ userId }) => userId)).toContain(joined.userId);
});

test.each([
  ["code142", 142, "15400001047"],
  ["code143", 143, "15400001048"],
])("%s also has to enter the password", async (userAccount, code, mobile) => {
  const [corpany] = await signInByPhone(mobile);
  expect((await client.ask("profile/SidLoginByCorp", { corpany: corpany! })).code).toBe(code);
  const unproven = { userAccount, userOldPassword: "", userNewPassword: NEW_PASSWORD, corpany: corpany! };
  // Setting a new password does not replace entering the present one, so the same code comes back.
  expect((await client.ask("profile/SidChangeVidPasswordByCorp", unproven)).code).toBe(code);
  const passed = await client.ask("profile/SidAuthVidPasswordByCorp", {
    userAccount,
    userPassword: PASSWORD,
    corpany,
  });
  expect(passed).toMatchObject({ code: 0, data: { loginUserId: corpany!.userId, isNeedChangePassword: false } });
  // Proving the password only marks the pending sign-in. The next SidLoginByCorp finds that same
  // sign-in, no longer asks for the password and opens the session.
  expect(await isSignedIn()).toBe(false);
  expect((await client.ask("profile/SidLoginByCorp", { corpany: corpany! })).code).toBe(0);
});

test("five wrong passwords lock an account for a while, also for the right one", async () => {
  // The guesses count against the account, so the right password below is also told to try again
  // later.
  for (let guess = 0; guess < 5; guess++) await signIn("hezijin", `guess${guess}guess`);

  expect((await signIn("hezijin")).data.message).toContain("稍后再试");
});
