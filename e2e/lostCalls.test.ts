/** Clients that are killed during a call. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { type App, breakEngine, isBrowser, killProcesses, startApp } from "./app.ts";
import { answer, call, callWindow, talksFor } from "./calling.ts";
import { LIN, TOGETHER, ZHOU } from "./chatting.ts";
import { listWindows } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { levelsHeard } from "./hearing.ts";
import { memberIn, call as ring } from "./invitations.ts";
import { conversationsShow } from "./signIn.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

/** Starts a call and waits until both sides are connected. */
async function talk(lin: App, chen: App): Promise<void> {
  const page = await call(lin, { convId: TOGETHER, meetingType: 1 });
  const roomId = await eventually(async () => {
    const { roomId, code } = await ask(lin.mainPage(), "voip/getCurrentRoom");
    if (code !== 0) throw new Error("no room yet");
    return roomId!;
  });
  const entering = { roomId, reenter: false, deviceType: 64, isOpenVideo: true } as const;
  expect(await ask(chen.mainPage(), "voip/enterVoipRoom", entering)).toMatchObject({ code: 0 });
  const other = await call(chen, { roomId, roomType: 1 });
  for (const side of [page, other]) await expect.poll(async () => (await levelsHeard(side)).length).toBe(1);
  for (const side of [page, other])
    await expect.poll(async () => Math.min(...(await levelsHeard(side)))).toBeGreaterThan(0);
}

test("a killed client leaves its call, and can be called again after its start", async () => {
  const { app: lin } = await signedIn();
  const { app: chen } = await signedInBeside(lin, "chenzhiyuan");
  await talk(lin, chen);

  await chen.kill();
  await eventually(async () => expect(await ask(lin.mainPage(), "voip/getCurrentRoom")).toMatchObject({ code: 1 }));
  await eventually(async () => expect(await listWindows()).toHaveLength(1));

  const again = await startApp({ ...chen.options, dataDir: chen.dataDir });
  await conversationsShow(again.mainPage());
  await talk(lin, again);
});

/** A client whose person has accepted a call and has its window open. */
async function enterCall(): Promise<{ app: App; page: Page; hasLeft(): Promise<void> }> {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const roomId = await ring(chen, { isVideo: true });
  await ask(app.mainPage(), "voip/enterVoipRoom", { roomId, reenter: false, deviceType: 64, isOpenVideo: true });
  const page = await call(app, { roomId, roomType: 1 });
  await memberIn(roomId, chen, LIN, { status: 2 });
  return { app, page, hasLeft: () => memberIn(roomId, chen, LIN, { status: 3 }) };
}

test("after the computer has slept, the person is told of the lost call and can join again", async () => {
  const { app } = await signedIn();
  const [chen, zhou] = [await colleagueOf(app), await colleagueOf(app, "zhouruotong")];
  const roomId = await ring(chen, { isVideo: false });
  await ask(app.mainPage(), "voip/enterVoipRoom", { roomId, reenter: false, deviceType: 64, isOpenVideo: false });
  const before = await call(app, { roomId, roomType: 2 });
  await ask(chen, "voip/voipAddMember", { roomId, userIds: [ZHOU] });
  await answer(zhou);

  killProcesses(app, () => true, "STOP");
  await memberIn(roomId, chen, LIN, { status: 3 }).finally(() => killProcesses(app, () => true, "CONT"));

  await app.mainPage().getByText("其他人仍在通话中").waitFor();
  await eventually(async () => expect(before.isClosed()).toBe(true));
  await app.mainPage().getByRole("button", { name: "重新加入" }).click();
  await talksFor(1, await callWindow(app));
  await memberIn(roomId, chen, LIN, { status: 2 });
});

test("a client whose engine has crashed leaves its call", async () => {
  const { app, hasLeft } = await enterCall();
  const successor = await breakEngine(app);
  await hasLeft();
  await successor.quit();
});

test.each<[what: string, kill: (app: App, call: Page) => unknown]>([
  ["browser", (app) => killProcesses(app, isBrowser)],
  ["call's page", (_, call) => void call.goto("chrome://crash").catch(() => {})],
])("a client that loses its %s leaves its call", async (what, kill) => {
  const { app, page, hasLeft } = await enterCall();
  await kill(app, page);
  await hasLeft();
  // Without that page the person is in no call, so nothing is asked before the client ends.
  if (what === "call's page")
    expect(await app.mainPage().evaluate(() => ipcInvoke("may_leave", { clientEnds: true }))).toBe(true);
});
