/** Calls between two complete clients. Each has a drawn camera picture and a voice from a file. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, inject, test } from "vitest";
import { makeSpeech } from "../src/engine/message/speaking.ts";
import type { App } from "./app.ts";
import { clickLast } from "./app.ts";
import { button, callWindow, talksFor } from "./calling.ts";
import { LIN, openChat, recordOf, TOGETHER } from "./chatting.ts";
import { listWindows } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { hears, levelsHeard, moves } from "./hearing.ts";
import { call, invitationIn, memberIn } from "./invitations.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

let env: NodeJS.ProcessEnv;
beforeAll(() => {
  env = { KELVO_VOICE: join(inject("runFolder"), "voice.wav") };
  writeFileSync(env.KELVO_VOICE!, makeSpeech("春江潮水连海平").sound);
});

/** Starts one client for Lin and one for Chen. */
async function twoClients(): Promise<{ lin: App; chen: App }> {
  const { app: lin } = await signedIn({ env });
  const { app: chen } = await signedInBeside(lin, "chenzhiyuan", { env });
  return { lin, chen };
}

/** Starts a call to Chen with the buttons of the chat. */
async function callChen(lin: App): Promise<Page> {
  const page = lin.mainPage();
  await openChat(page, TOGETHER);
  await page.getByRole("button", { name: "语音通话", exact: true }).locator("xpath=following-sibling::button").click();
  await choose(lin, "视频通话");
  return callWindow(lin);
}

async function accept(chen: App): Promise<Page> {
  const invitation = await invitationIn(chen);
  await clickLast(invitation.getByRole("button", { name: "接听", exact: true }));
  return callWindow(chen);
}

test("both people of a video call see and hear each other until one hangs up", async () => {
  const { lin, chen } = await twoClients();
  const byLin = await callChen(lin);
  const byChen = await accept(chen);

  for (const call of [byLin, byChen]) {
    await moves(call, "#bigone");
    await moves(call, "#smallone");
    await hears(call);
  }

  await button(byLin, "关闭麦克风").click();
  await expect.poll(async () => Math.max(...(await levelsHeard(byChen)))).toBeLessThan(0.0001);
  await hears(byLin);

  await button(byChen, "挂断").click();
  await eventually(async () => expect(await listWindows()).toHaveLength(2));
  await chen
    .mainPage()
    .getByRole("option")
    .filter({ hasText: /通话时长/ })
    .waitFor();
  // a call in which the person has talked leaves nothing unread
  expect((await recordOf(chen.mainPage(), TOGETHER)).unreadCount).toBe(0);
  for (const app of [lin, chen]) await openChat(app.mainPage(), TOGETHER);
  for (const app of [lin, chen])
    await app
      .mainPage()
      .getByText(/通话时长/)
      .last()
      .waitFor();
});

test.each([
  ["no-camera", "打开视频失败，请检查你的摄像头或者摄像头权限是否开启"],
  ["refused", "打开视频失败，请检查你的摄像头或者摄像头权限是否开启"],
])("unusable devices are reported once and the call continues: %s", async (KELVO_DEVICES, why) => {
  const { app } = await signedIn({ env: { ...env, KELVO_DEVICES } });
  const chen = await colleagueOf(app);
  const room = await call(chen, { isVideo: true });
  const byLin = await accept(app);
  await byLin.getByText(why).waitFor();
  await talksFor(5, byLin);
  expect(await byLin.getByText(/^打开/).count()).toBeLessThanOrEqual(1);
  await memberIn(room, chen, LIN, { status: 2, isOpenVideo: false });
});

test("without access to the microphone the camera still works, and the button shows the microphone as off", async () => {
  const { app } = await signedIn({ env });
  const origin = await app.mainPage().evaluate(() => location.origin);
  const devtools = await app.mainPage().context().browser()!.newBrowserCDPSession();
  await devtools.send("Browser.setPermission", { permission: { name: "microphone" }, setting: "denied", origin });
  const chen = await colleagueOf(app);
  const room = await call(chen, { isVideo: true });

  const byLin = await accept(app);

  await byLin.getByText("打开音频失败，请检查你的麦克风或者麦克风权限是否开启").waitFor();
  await button(byLin, "打开麦克风").waitFor();
  await moves(byLin, "#smallone");
  await memberIn(room, chen, LIN, { status: 2, isOpenVideo: true });
  await app.quit();
});
