import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import { openCallWindow } from "../src/engine/testing/callWindow.ts";
import type { Client } from "../src/engine/testing/client.ts";
import { type App, clickLast } from "./app.ts";
import { answer, button, call, invitationOf, talksFor } from "./calling.ts";
import { CHEN, createGroup, LIN, openChat, TOGETHER, ZHOU } from "./chatting.ts";
import { hasKeys, pageOf, theWindow } from "./childWindows.ts";
import { askToClose, listWindows } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { call as invite } from "./invitations.ts";
import { dialogPage } from "./signIn.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

const text = (call: Page, words: string) => call.getByText(words).waitFor();

/** Checks that only the main window is open and that the person has left the room. */
async function isOver(app: App, colleague?: Client): Promise<void> {
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
  // The page exists for a moment longer than its window, until the tone has ended.
  for (const page of app.pages())
    await page
      .locator("main.call-window")
      .waitFor({ state: "detached" })
      .catch(() => {});
  for (const asker of [app.mainPage(), colleague]) {
    if (asker) expect(await ask(asker, "voip/getCurrentRoom")).toMatchObject({ code: 1 });
  }
}

/** The reasons why a call does not begin. */
const failures: [why: string, happen: (app: App, chen: Client) => Promise<unknown>][] = [
  [
    "对方已拒绝",
    async (_, chen) => ask(chen, "voip/rejectEnterVoipRoom", { reason: 1, roomId: (await invitationOf(chen)).roomId }),
  ],
  [
    "对方未接听",
    async (_, chen) => {
      await invitationOf(chen);
      await ask(chen, "debug/moveClock", { seconds: 61 });
    },
  ],
];

test.each(failures)("a call that is not answered tells the caller why: %s", async (why, happen) => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const page = await call(app, { convId: TOGETHER, meetingType: 2 });
  await happen(app, chen);
  await text(page, why);
  await isOver(app, chen);
});

test("people in another call are reported as busy, those who are not signed in as absent", async () => {
  const { app } = await signedIn();
  await text(await call(app, { convId: TOGETHER, meetingType: 1 }), "对方未登录");
  await isOver(app);

  const chen = await colleagueOf(app);
  const conversationId = `S:${CHEN}_${ZHOU}` as ConversationId;
  await ask(chen, "voip/createVoipRoom", { conversationId, userIds: [CHEN, ZHOU], voipType: 0, roomId: 0 });
  await text(await call(app, { convId: TOGETHER, meetingType: 1 }), "对方正在通话中");
  await isOver(app);
});

test.each<[string, isSeen: boolean, act: (page: Page, chen: Client) => Promise<unknown>]>([
  ["who is called answers by voice", false, async () => {}],
  ["who is called closes the camera", true, (_, chen) => ask(chen, "voip/openVideo", { isEnd: true })],
  ["the caller closes the camera", true, (page) => button(page, "转语音通话").click()],
])("a video call becomes a voice call for both when %s", async (_, isSeen, act) => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const page = await call(app, { convId: TOGETHER, meetingType: 1 });
  openCallWindow(chen);
  const toVoice = button(page, "转语音通话");
  await toVoice.waitFor();
  const roomId = await answer(chen, isSeen);
  if (isSeen) await talksFor(1, page);
  await act(page, chen);
  await toVoice.waitFor({ state: "detached" });
  await eventually(async () => {
    const { width, height } = await page.evaluate(() => ipcInvokeSync("get_current_window_bounds"));
    expect([width, height]).toEqual([360, 642]);
    expect((await ask(chen, "voip/getCurrentRoom", { roomId })).roomType).toBe(2);
  });
});

test.each([
  ["no-camera", "打开视频失败，请检查你的摄像头或者摄像头权限是否开启"],
  ["refused", "打开视频失败，请检查你的摄像头或者摄像头权限是否开启"],
])("a video call works with the devices that there are: %s", async (devices, why) => {
  const { app } = await signedIn({ env: { KELVO_DEVICES: devices } });
  const chen = await colleagueOf(app);
  const page = await call(app, { convId: TOGETHER, meetingType: 1 });
  await text(page, why);
  await answer(chen, true);
  await talksFor(1, page);
  expect(await page.getByText("失败").count()).toBeLessThan(2);
});

/** Has the browser report that a device was unplugged. Returns a function that plugs it in again. */
async function unplug(call: Page, kind: "videoinput" | "audioinput", hasOther = false): Promise<() => Promise<void>> {
  await call.evaluate(
    ([kind, hasOther]) => {
      const { mediaDevices } = navigator;
      mediaDevices.enumerateDevices = async () => {
        // the device that is opened next counts as another one
        if (hasOther) Reflect.deleteProperty(mediaDevices, "enumerateDevices");
        const devices = await MediaDevices.prototype.enumerateDevices.call(mediaDevices);
        return devices.filter((device) => device.kind !== kind);
      };
      if (!hasOther) mediaDevices.getUserMedia = () => Promise.reject(new DOMException("", "NotFoundError"));
    },
    [kind, hasOther] as const,
  );
  return () =>
    call.evaluate(() => {
      for (const name of ["enumerateDevices", "getUserMedia"]) Reflect.deleteProperty(navigator.mediaDevices, name);
    });
}

test("unplugging a device in a call tells the person, and another device replaces it if there is one", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const page = await call(app, { convId: TOGETHER, meetingType: 1 });
  const roomId = await answer(chen, true);
  await talksFor(1, page);

  await unplug(page, "videoinput", true);
  await text(page, "摄像头已断开，已改用另一个摄像头");
  await button(page, "转语音通话").waitFor();

  const plugIn = await unplug(page, "audioinput");
  await text(page, "麦克风已断开，对方听不到你");
  await button(page, "打开麦克风").waitFor();
  await plugIn();
  await button(page, "打开麦克风").click();
  await button(page, "关闭麦克风").waitFor();

  await unplug(page, "videoinput");
  await text(page, "摄像头已断开，已关闭视频");
  await button(page, "转语音通话").waitFor({ state: "detached" });
  await eventually(async () => expect((await ask(chen, "voip/getCurrentRoom", { roomId })).roomType).toBe(2));
  await button(page, "关闭麦克风").waitFor();
});

test("the call button opens a running call again, and quitting during a call asks first", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const talk = await call(app, { convId: TOGETHER, meetingType: 2 });
  await answer(chen);
  await openChat(page, TOGETHER);
  await page.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
  await hasKeys(page);
  await page.getByRole("toolbar").getByRole("button", { name: "语音通话" }).click();
  await hasKeys(talk);

  await press("Control+q");
  const question = await dialogPage(app);
  await question.getByText("你还在通话中").waitFor();
  await hasKeys(question);
  await press("Escape");
  await hasKeys(talk);
  await talksFor(1, talk);
  await press("Control+q");
  await clickLast((await dialogPage(app)).getByRole("button", { name: "结束" }));
  expect(await app.ended()).toBe(0);
});

test("two people who call each other at the same moment are connected", async () => {
  const { app } = await signedIn();
  const other = await signedInBeside(app, "chenzhiyuan");
  const begun = { convId: TOGETHER, meetingType: 2 } as const;
  const windows = await Promise.all([call(app, begun), call(other.app, begun)]);
  for (const window of windows) await talksFor(2, window);
  await eventually(async () => expect(await listWindows()).toHaveLength(4));
});

test("hanging up in three ways at once leaves the room once and ends the call for the other person", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const page = await call(app, { convId: TOGETHER, meetingType: 2 });
  await answer(chen);
  await button(page, "屏幕演示").and(page.locator(":enabled")).waitFor();
  const window = (await listWindows()).find(({ bounds }) => bounds.width === 360)!;
  await button(page, "挂断").click();
  await Promise.all([askToClose(window.id), page.locator(".bar").getByRole("button", { name: "关闭" }).click()]);
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
  expect(await callsOf(app.mainPage(), "voip/closeVoipRoom")).toHaveLength(1);
  await eventually(() => expect(chen.heard("voip/memberChange").at(-1)?.data).toContain('"exitReason":100'));
});

test("a call that is cancelled before its room exists rings for nobody", async () => {
  const { app, page: main } = await signedIn();
  const chen = await colleagueOf(app);
  await ask(main, "debug/disturb", { command: "voip/createVoipRoom", delayMs: 2000, times: 1 });
  const page = await call(app, { convId: TOGETHER, meetingType: 2 });
  await eventually(async () => expect(await callsOf(main, "voip/createVoipRoom")).toHaveLength(1));
  await button(page, "挂断").click();
  const { roomId } = await invitationOf(chen);
  await eventually(() => expect(chen.heard("voip/roomClearWithId")).toEqual([{ roomId }]));
  await isOver(app, chen);
});

test("an unanswered group call can be repeated; one member leaves and returns, and a fifth is added", async () => {
  const { app, page: main } = await signedIn();
  const [chen, zhou] = [await colleagueOf(app), await colleagueOf(app, "zhouruotong")];
  const he = "20000004" as UserId;
  const convId = await createGroup(main, "通话", [LIN, CHEN, ZHOU, he]);
  const page = await call(app, { convId, meetingType: 4, userIds: [LIN, CHEN, ZHOU, he], isMulti: true });
  const tile = (name: string) => page.getByRole("listitem").filter({ hasText: name });
  await invitationOf(chen);
  await ask(main, "debug/moveClock", { seconds: 61 });
  await text(page, "会议未接通，是否重拨");
  await page.getByRole("button", { name: "确定" }).click();
  await eventually(() => expect(chen.heard("voip/invite")).toHaveLength(2));

  const roomId = await answer(chen);
  await answer(zhou);
  await talksFor(1, page);
  await tile("何静怡").getByRole("button", { name: "再次呼叫" }).waitFor();
  await ask(zhou, "voip/closeVoipRoom", { roomId, reason: 1 });
  await tile("周若彤").getByText("对方已挂断").waitFor();
  await tile("周若彤").getByRole("button", { name: "再次呼叫" }).click();
  await eventually(() => expect(zhou.heard("voip/invite")).toHaveLength(3));
  await answer(zhou);
  await expect.poll(() => tile("周若彤").getAttribute("class")).toContain("present");

  await button(page, "添加成员").click();
  await theWindow("选择联系人");
  const picker = await pageOf(app, "选择联系人");
  await picker.getByRole("combobox", { name: "搜索" }).fill("唐雨桐");
  await picker.getByRole("treeitem", { name: "唐雨桐" }).first().click();
  await picker.getByRole("button", { name: "确定", exact: true }).click();
  await tile("唐雨桐").waitFor();
  await expect.poll(() => page.getByRole("listitem").count()).toBe(5);
});

test("entering a call that is over shows a message and leaves no window open", async () => {
  const { app } = await signedIn();
  await text(await call(app, { roomId: "77", roomType: 2 }), "通话已结束");
  await isOver(app);
});

test("accepting a call while the caller hangs up shows a message, and the next call works", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const roomId = await invite(chen);
  await ask(page, "voip/enterVoipRoom", { roomId, reenter: false, deviceType: 64, isOpenVideo: true });
  await ask(chen, "voip/closeVoipRoom", { roomId, reason: 1 });
  await text(await call(app, { roomId, roomType: 1 }), "对方已挂断");
  await isOver(app, chen);
});
