/*
 * Plays both ends of a sign-in by phone: a client shows a code, a pretend browser opens the page
 * that stands in for the phone, and what the client then hears is checked. Pushes arrive some time
 * after the phone's answer, so they are waited for. The first three tests share one organisation
 * and run in order, so policies that one of them changes hold for the next. The last has its own,
 * because it changes a password that the others sign in with.
 */
import { existsSync, readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, expect, onTestFinished, test, vi } from "vitest";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation, PASSWORD } from "../testing/client.ts";
import { newBrowser } from "../testing/webBrowser.ts";

const organisation = createOrganisation();
afterAll(() => organisation.close());

/** The notice leads to the same page as the code. */
async function newCode(client: Client): Promise<string> {
  expect(await client.ask("profile/login", { loginType: "qrcode" })).toMatchObject({ code: 0 });
  // Asking again replaces the client's earlier request, so only the newest address works.
  return (await client.ask("debug/lastNotice")).data.url!;
}

/**
 * Each call starts a fresh browser that has to give the password. The returned `open` stays in
 * that browser, so later pages can rely on its sign-in.
 */
async function phoneOf(account: string, address: string) {
  const browser = newBrowser();
  const form = await browser.open(address);
  const page = await browser.open(form.at, { account, password: PASSWORD });
  const answer = (decision: "allow" | "refuse") => browser.open(page.at, { decision });
  return { open: browser.open, page, answer };
}

const isSignedIn = async (client: Client) => (await client.ask("profile/IsCurrentUserLogin")).data.result;

test("a code signs in one person on the computer that shows it; later the phone only has to confirm", async () => {
  const [anna, ben] = [await organisation.client("anna"), await organisation.client("ben")];
  const [forAnna, forBen] = [await newCode(anna), await newCode(ben)];
  const { imagePath } = anna.heard("profile/qrcodeLogin").at(-1)!;
  expect(readFileSync(imagePath!, "utf8")).toContain("<svg");

  const lin = await phoneOf("linxiaoyu", forAnna);
  expect(lin.page.text).toContain("请求以你的身份登录");
  await vi.waitFor(() =>
    expect(anna.heard("profile/qrcodeCheck")).toEqual([{ userId: "20000001", userName: "林晓雨" }]),
  );
  // The first scan has tied the code to one person, so anybody else gets 410 even before it is
  // confirmed.
  expect((await phoneOf("chenzhiyuan", forAnna)).page.status).toBe(410);
  const chen = await phoneOf("chenzhiyuan", forBen);
  expect([(await lin.answer("allow")).status, (await chen.answer("allow")).status]).toEqual([200, 200]);
  for (const [client, loginUserId] of [
    [anna, "20000001"],
    [ben, "20000002"],
  ] as const) {
    // Exactly one push each: an answer reaches only the client whose fingerprint it carries.
    await vi.waitFor(() => expect(client.heard("profile/finishLogining")).toEqual([{ code: 0, loginUserId }]));
  }
  // Deciding deletes the request, so a second answer finds nothing. The client removes the picture
  // when it hears the answer.
  expect([(await lin.answer("allow")).status, existsSync(imagePath!)]).toEqual([410, false]);

  await anna.ask("profile/logout");
  expect((await anna.ask("profile/canAutoQrcodeLogin")).data).toMatchObject({
    canAutoQrcodeLogin: true,
    userName: "林晓雨",
  });
  await anna.ask("profile/autoQrcodeLogin");
  const asked = (await anna.ask("debug/lastNotice")).data.url!;
  // A request to a known phone names its person from the start, so another signed-in phone cannot
  // open it.
  expect((await chen.open(asked)).status).toBe(410);
  const { at } = await lin.open(asked);
  await lin.open(at, { decision: "allow" });
  await vi.waitFor(async () => expect(await isSignedIn(anna)).toBe(true));
});

test("whoever scans a code before it runs out gets time to confirm", async () => {
  const [client, file] = [await organisation.client("dora"), openOrganisation(organisation.file)];
  const letCodesLast = (seconds: number) =>
    file.commit((change) => change.run`UPDATE policies SET value = ${seconds} WHERE key = 'loginCodeSeconds'`);
  letCodesLast(3);
  const code = await newCode(client);
  // The policy is read once when the code is made and again when it is scanned. The code starts
  // with 3 seconds, and the scan gives it 120 from that moment.
  letCodesLast(120);
  const lin = await phoneOf("linxiaoyu", code);
  // Outlasts the client's first timer, which fires after 3 seconds, finds well over 100 left and
  // sets itself again instead of reporting an expired code.
  await sleep(4000);
  expect(client.heard("profile/refreshLoginQrcode")).toEqual([]);
  expect((await lin.answer("allow")).status).toBe(200);
  await vi.waitFor(async () => expect(await isSignedIn(client)).toBe(true));
  file.close();
});

test("refused, expired, cancelled or locked: nobody is signed in, and the client is told why", async () => {
  const client = await organisation.client("carl");
  const refused = await phoneOf("linxiaoyu", await newCode(client));
  await refused.answer("refuse");
  await vi.waitFor(() => expect(client.heard("profile/qrcodeRefuse")).toHaveLength(1));

  const { data } = await client.ask("profile/login", { loginType: "qrcode" });
  const givenUp = (await client.ask("debug/lastNotice")).data.url!;
  await client.ask("utils/abortTask", { taskId: data.taskId! });
  expect((await phoneOf("linxiaoyu", givenUp)).page.status).toBe(410);

  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE policies SET value = '1' WHERE key = 'loginCodeSeconds'`);
  const late = await newCode(client);
  // The code lasts a second, which is also how long `waitFor` waits by default, hence the longer
  // limit.
  await vi.waitFor(() => expect(client.heard("profile/refreshLoginQrcode")).toHaveLength(1), 5000);
  expect((await phoneOf("linxiaoyu", late)).page.status).toBe(410);
  // Put back before the next code, which must last until the phone has signed in and answered.
  file.commit((change) => change.run`UPDATE policies SET value = '120' WHERE key = 'loginCodeSeconds'`);
  // Stays in force for this organisation, so a test that needs a successful sign-in has to come
  // earlier.
  file.commit((change) => change.run`UPDATE companies SET least_version = '99.0'`);
  await (await phoneOf("linxiaoyu", await newCode(client))).answer("allow");
  await vi.waitFor(() => expect(client.heard("profile/finishLogining")).toMatchObject([{ code: 137 }]));
  file.close();
  expect(await isSignedIn(client)).toBe(false);
});

test("a password that is changed or reset signs out browsers outside, which could let somebody in", async () => {
  const separate = createOrganisation();
  onTestFinished(separate.close);
  const [lin, thief] = [await separate.signedIn("linxiaoyu"), await separate.client("thief")];
  const browser = await phoneOf("linxiaoyu", await newCode(thief));
  // Gives no password, so the question appears only while the browser's earlier sign-in still
  // counts.
  const isAsked = async () => (await browser.open(await newCode(thief))).text.includes("请求以你的身份登录");
  const file = openOrganisation(separate.file);
  onTestFinished(file.close);
  // The order matters: "good" after "reset" shows that a reset suspends the browser's sign-in
  // without deleting it. `isSignedIn` is the expected result here and hides the function of that
  // name.
  for (const [state, isSignedIn] of [["reset", false] as const, ["good", true] as const]) {
    file.commit((change) => change.run`UPDATE accounts SET password_state = ${state} WHERE person = '20000001'`);
    expect(await isAsked()).toBe(isSignedIn);
  }

  const own = { changePasswordType: "beforeLogin", oldPassword: PASSWORD, newPassword: "another2day" } as const;
  expect((await lin.ask("profile/changePassword", own)).code).toBe(0);
  expect(await isAsked()).toBe(false);
});
