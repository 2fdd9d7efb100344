/** The engine ends the session while different pages are open. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { callWindow } from "./calling.ts";
import { CHEN, field, LIN, openChat, TOGETHER } from "./chatting.ts";
import { hasKeys } from "./childWindows.ts";
import { focusedWindow, listWindows } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { foreignWindow } from "./foreignWindow.ts";
import { press } from "./input.ts";
import { pageWith } from "./invitations.ts";
import { button, chooseMethod, conversationsShow, dialogPage, frameOf, passCode, signIn, signOut } from "./signIn.ts";
import { atSignIn, colleagueOf, signedIn } from "./situations.ts";

const push = (page: Page, eventName: string, eventData: object) =>
  ask(page, "debug/pushEvent", { eventName, eventData });
const endSession = (page: Page, reason: number, reasonTip = "") =>
  push(page, "profile/logoutOkEnd", { reason, reasonTip });

/** Opens a window that takes the keys from the client. */
async function otherProgram(page: Page) {
  const bounds = { x: 0, y: 0, width: 800, height: 600 };
  const notes = await foreignWindow({ title: "Notes", colour: 0xffffff, bounds });
  await eventually(async () => expect(await focusedWindow()).toBe(notes.id));
  await eventually(async () => expect(await page.evaluate(() => ipcInvoke("get_cur_window"))).toBe(-1));
  return notes;
}

test("after a forced sign-out the reason is shown, and drafts are kept for the same person only", async () => {
  const { app, page } = await atSignIn();
  const box = field(page);
  // If the dialog's window exists already, the reason is shown before the main window has shrunk.
  await endSession(page, 1, "先前");
  await button(await dialogPage(app), "确定").click();
  await page.locator("dialog").waitFor({ state: "detached" });
  await signIn(page, "linxiaoyu");
  await openChat(page, TOGETHER);
  await box.click();
  await page.keyboard.type("half a thought");
  await endSession(page, 1, "登录已过期");

  const dialog = await dialogPage(app);
  await dialog.getByText("登录已过期").waitFor();
  await eventually(async () => {
    const windows = (await listWindows()).map(({ bounds }) => bounds).sort((one, other) => one.width - other.width);
    expect(windows.map(({ width }) => width)).toEqual([300, 400]);
    expect(windows[1]!.x).toBe(windows[0]!.x - 50);
  });
  await hasKeys(dialog);
  await press(..."xiang fa", "Enter"); // whoever writes on has not read it
  await sleep(300);
  expect(await button(dialog, "确定").isVisible()).toBe(true);
  await eventually(async () => {
    await press("Escape");
    expect(await page.locator("dialog").count()).toBe(0);
  });

  await signIn(page, "chenzhiyuan");
  await openChat(page, TOGETHER);
  await box.waitFor();
  expect(await page.locator("body").innerText()).not.toContain("half a thought");
  await signOut(page);
  await signIn(page, "linxiaoyu");
  await openChat(page, TOGETHER);
  await box.getByText("half a thought").waitFor();
});

test("whoever writes on while the session ends types into nothing, and answers nothing", async () => {
  const { app, page } = await signedIn();
  const notes = await otherProgram(page);
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(page);
  await openChat(page, TOGETHER);
  await field(page).click();
  let writes = true;
  const writing = (async () => {
    while (writes) await press(..."the report ", "Enter");
  })();
  await field(page).getByText("the").waitFor();
  await endSession(page, 1, "登录已过期");
  const reason = await dialogPage(app);
  await hasKeys(reason);
  await sleep(500);
  writes = false;
  await writing;

  expect(await button(reason, "确定").isVisible()).toBe(true);
  expect(notes.keys).toEqual([]);
  await button(reason, "确定").click();
  expect(await page.locator("#accountInput").inputValue()).toBe("linxiaoyu");
  expect(await page.locator("#pwdInput").inputValue()).toBe("");
  expect(await callsOf(page, "profile/login")).toHaveLength(1); // that of the beginning
});

test("whoever writes on while a sign-in leads to the chats types into no other program", async () => {
  const { page } = await atSignIn();
  const notes = await otherProgram(page);
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(page);
  await signIn(page, "linxiaoyu");
  while ((await page.getByRole("option").count()) === 0) await press(..."report");
  await conversationsShow(page);
  await hasKeys(page);
  expect(notes.keys).toEqual([]);
});

test.each(["in sight", "in the tray"])(
  "whoever writes in another program while the session ends goes on there, with the client %s",
  async (place) => {
    const { page } = await signedIn();
    const notes = await otherProgram(page);
    if (place === "in the tray") await page.evaluate(() => ipcInvoke("invoke_current_window", "hide"));
    await endSession(page, 1, "登录已过期");
    await eventually(async () => {
      const widths = (await listWindows()).map(({ bounds }) => bounds.width);
      expect(widths.sort()).toEqual([300, 400, 800]);
    });
    await sleep(300);
    expect(await focusedWindow()).toBe(notes.id);
  },
);

test("a forced sign-out offers a new password once, and not after an expired one was refused", async () => {
  const { app, page } = await atSignIn();
  await endSession(page, 16, "已过期");
  await endSession(page, 4, "第一次");
  await endSession(page, 4, "第二次");
  await endSession(page, 3, "最后");
  const dialog = await dialogPage(app);
  await dialog.getByText("第一次").waitFor();
  await button(dialog, "重置密码").click();
  await page.getByText("修改登录密码").waitFor();
  await dialog.getByText("最后").waitFor();
});

test("a push about the end of the session is handled once, on every page", async () => {
  const { page } = await atSignIn();
  let rings = 0;
  const ring = async () => {
    await push(page, "voip/invite", { data: JSON.stringify({ invitorId: "20000002", roomId: "1" }) });
    rings += 1;
    await eventually(async () => expect(await callsOf(page, "voip/getCurrentRoom")).toHaveLength(rings));
  };
  await ring();
  await chooseMethod(page, "手机号登录");
  await page.locator("#phoneInput").fill("15400001003");
  await passCode(page, "15400001003");
  await button(page, "青禾研究院").click();
  await ring();
  await page.getByRole("heading", { name: "周若彤" }).click();
  await page.keyboard.press("Enter");
  await frameOf(page, "周若彤").waitFor();
  await ring();

  await endSession(page, 0);
  await page.locator("#phoneInput").waitFor();
  await eventually(async () => expect(await callsOf(page, "cabora/kelvo_notifyLogout")).toHaveLength(1));
  expect(await callsOf(page, "profile/syncAllOrganizationInfo")).toHaveLength(1);
  expect(await page.locator("dialog").count()).toBe(0);
});

test("what was open over the chats does not outlast the session, and the next person learns who is there", async () => {
  const { app, page } = await signedIn();
  const meeting = async () => {
    await openChat(page, "Y:10085");
    await page.getByRole("log").locator(".meeting").getByText("备注").click();
    await page.getByRole("dialog", { name: "会议详情" }).waitFor();
  };
  const members = async () => {
    await openChat(page, TOGETHER);
    await button(page, "添加成员").click();
    await page.getByRole("dialog", { name: "发起群聊" }).waitFor();
  };
  for (const [open, next] of [
    [meeting, "chenzhiyuan"],
    [members, "linxiaoyu"],
  ] as const) {
    await open();
    await ask(page, "profile/logout");
    await page.locator("#accountInput").waitFor();
    expect(await page.locator("dialog").count()).toBe(0);
    await signIn(page, next);
    await conversationsShow(page);
    expect(await page.locator("dialog").count()).toBe(0);
  }
  await colleagueOf(app);
  await openChat(page, TOGETHER);
  await page.getByRole("toolbar").getByRole("img", { name: "在线" }).waitFor();
});

test("neither a meeting nor a ringing request for help holds back who wants to quit in a later session", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const rings = () => pageWith(app, "text=正在请求远程控制你的电脑");
  const meets = async () => {
    const { data } = await ask(page, "meeting/startImmediately", { isVideo: false, userIds: [], mv_idlist: [] });
    const entering = { conference_info: { meeting_info: { meeting_id: data.meetingId } } } as never;
    await ask(page, "meeting/kelvo_startupmeetingapp", entering);
    await callWindow(app);
  };
  await ask(chen, "voip/createVoipRoom", { conversationId: TOGETHER, userIds: [LIN, CHEN], voipType: 2, roomId: 0 });
  for (const isOpen of [rings, meets]) {
    await isOpen();
    await endSession(page, 0);
    await page.locator("#accountInput").waitFor();
    await signIn(page, "linxiaoyu");
    await conversationsShow(page);
  }
  await hasKeys(page);
  await press("Control+q");
  expect(await app.ended()).toBe(0);
});
