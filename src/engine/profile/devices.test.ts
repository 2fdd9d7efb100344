/*
 * Follows a request to sign in on a new device from the applicant to the administrators and back.
 * Several clients share one organisation: the applicant asks without being signed in,
 * administrators list and decide, and the outcome is checked through answer codes, pushed
 * messages, the applicant's notice and a new attempt to sign in.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { ApplicationState } from "../../common/codes/signIn.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation, PASSWORD } from "../testing/client.ts";

const { approved, refused, expired } = ApplicationState;
/**
 * The newest application comes first. A refused answer carries no list, which counts as empty
 * here.
 */
async function applications(reader: Client) {
  const { data } = await reader.ask("message/getDeviceCheckStat", { limit: 10 });
  return data.deviceList ?? [];
}

/**
 * Needs at least one application in the list. The result is 0 if the decision was accepted and 1
 * if it was refused.
 */
async function decideNewest(reader: Client, isPass: boolean): Promise<number> {
  const { requestVid: vid, id } = (await applications(reader))[0]!;
  return (await reader.ask("message/adminDeviceCheck", { vid, id, isPass })).code;
}

test("only administrators can approve new devices, and all concerned are told", async () => {
  const organisation = createOrganisation();
  onTestFinished(() => organisation.close());
  const gao = await organisation.signedIn("gaoyuanhang");
  // A second connection to the same database makes changes directly, without a client's command.
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE people SET is_administrator = 1 WHERE name = '陈志远'`);
  const chen = await organisation.signedIn("chenzhiyuan");
  const lin = await organisation.signedIn("linxiaoyu");
  const ben = await organisation.client("ben");
  const login = async () => (await ben.ask("profile/login", { account: "code145", password: PASSWORD })).code;
  const apply = (requestReason: string) => ben.ask("profile/AskForAdminCheckDevice", { requestReason });
  const states = async () => (await applications(gao)).map(({ state }) => state);
  // Waits, because the decision is made by another client and reaches the applicant's device
  // later.
  const told = (part: string) =>
    vi.waitFor(async () => expect((await ben.ask("debug/lastNotice")).data.text).toContain(part));

  expect(await login()).toBe(145);
  await apply("旧电脑");
  for (const administrator of [gao, chen]) {
    const messages = () => administrator.heard("message/receiveEnd").flatMap(({ messages }) => messages);
    await vi.waitFor(() => expect(messages()).toMatchObject([{ conversationId: "ADMIN", reason: "旧电脑", state: 0 }]));
  }
  expect([(await lin.ask("message/getDeviceCheckStat", { limit: 10 })).code, await decideNewest(chen, false)]).toEqual([
    1, 0,
  ]);
  // The administrator who did not decide must also see the new state in the message.
  await vi.waitFor(() => expect(gao.heard("conversation/sysMessageUpdate")).toMatchObject([{ state: refused }]));
  await told("拒绝");
  expect([await decideNewest(gao, true), await login()]).toEqual([1, 145]);

  await apply("周末");
  // 90,000 seconds are 25 hours, past the limit of 24. Listing the applications already ends this
  // one, so the decision that follows finds nothing open and gives 1.
  file.commit((change) => change.run`UPDATE device_applications SET time = time - 90000`);
  expect([await decideNewest(gao, true), await states()]).toEqual([1, [expired, refused]]);
  await told("失效");

  await apply("新电脑");
  expect([await decideNewest(gao, true), await states()]).toEqual([0, [approved, expired, refused]]);
  await told("通过");
  expect(await login()).toBe(0);
  file.close();
});

test("an administrator can also unlock a device after wrong checks", async () => {
  const organisation = createOrganisation();
  onTestFinished(() => organisation.close());
  const deng = await organisation.signedIn("dengbeichen");
  const ben = await organisation.client("ben");
  const login = () => ben.ask("profile/login", { account: "code147", password: PASSWORD });
  expect(await login()).toMatchObject({ code: 147, data: { userName: "莫知秋" } });
  // Approval marks the device as known and also sets its wrong checks back to 0, so the next
  // sign-in succeeds.
  await ben.ask("profile/AskForAdminCheckDevice", { requestReason: "记错了号码" });
  expect([await decideNewest(deng, true), (await login()).code]).toEqual([0, 0]);
});
