import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { PUSH_CHANNEL } from "../bridge/broadcast.ts";
import type { Display } from "../bridge/geometry.ts";
import type { UserId, WindowId } from "../bridge/ids.ts";
import type { BrowserWinData } from "../bridge/windowParams.ts";
import { BrowserFromType, TOO_MANY_BROWSER_WINDOWS } from "../common/browserWindows.ts";
import { WindowType } from "../common/windowConfig.ts";
import { createWindowSenders } from "./broadcast.ts";
import { type FakeWindow, fakeDisplay, fakeShell, fakeWindow } from "./fakeShell.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { createRequestTable, type RequestTable } from "./requestTable.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { noBrowserWindows, sharedObject } from "./sharedObject.ts";
import { serveWindows } from "./windowManagerRequests.ts";

let windows: FakeWindow[];
let displays: Display[];
let main: FakeWindow;
let table: RequestTable;
/** All commands that were sent to the engine. */
let commands: unknown[][];
let drawsAtOnce: boolean;

beforeEach(() => {
  main = fakeWindow(1);
  windows = [main];
  const pages = createRequestTable();
  table = pages;
  displays = [fakeDisplay()];
  const shell = fakeShell(windows, displays);
  const { openWindow } = shell;
  shell.openWindow = (options) => {
    const window = openWindow(options);
    const { send } = window;
    // The real page reports this when it is loaded. Windows in reserve may be made after the test has ended.
    setTimeout(() => pages.message({ window, kind: "own" }, `window-created-${window.id}`, [window.id]));
    window.send = (name, ...args) => {
      send(name, ...args);
      if (name === "customComponent" && drawsAtOnce) pages.message({ window, kind: "own" }, "componentPainted", []);
    };
    return window;
  };
  const { send } = main;
  main.send = (name, ...args) => {
    send(name, ...args);
    if (name === "update_vuex" && !main.hangs) ask(main, String(args[0]), "state", "cache");
  };
  sharedObject.mainWindow = main;
  sharedObject.homeWinBounds = null;
  sharedObject.browserManagerData = noBrowserWindows();
  sharedObject.voipRoomId = 0;
  sharedObject.remoteRoomId = null;
  drawsAtOnce = true;
  commands = [];
  const addonInvoke: NativeBridge["addonInvoke"] = async (...call) => {
    commands.push(call);
    return { code: 0 } as never;
  };
  const kept: Record<string, unknown> = {};
  const settings: Pick<HostSettings, "load" | "setItem"> = {
    load: async () => ({ lastLoginUserId: "1" as UserId, "1": kept }),
    setItem: async (key, value) => void Object.assign(kept, { [key]: value }),
  };
  const bridge = { addonInvoke, writeMainLog: () => {} };
  serveWindows({ shell, table, bridge, settings, keepsReserve: true, chooseByKeys: () => {} });
});

const ask = (window: FakeWindow, name: string, ...args: unknown[]) =>
  table.request({ window, kind: "own" }, name, args, "answered");

async function open(operation: string, options?: object, by = main): Promise<WindowId | undefined> {
  const answer = await ask(by, "invoke_window_manager", { [operation]: options ? [options] : [] });
  return (answer as Record<string, WindowId>)[operation];
}

const windowOf = (id: WindowId | undefined) => windows.find((window) => window.id === id)!;
const heard = ({ sent }: FakeWindow, name: string) => sent.filter(([sentName]) => sentName === name);

test("a window opens once, with its parameters, and gets new ones when it is opened again", async () => {
  const id = await open("showReadInfoWin", { messageId: "1" });
  const page = { component: "readInfo", title: "回执详情", params: { messageId: "1" }, aa: 1 };
  expect(heard(windowOf(id), "customComponent")).toEqual([["customComponent", page]]);
  expect(windowOf(id).getBounds()).toEqual({ x: 780, y: 260, width: 360, height: 560 });

  expect(await open("showReadInfoWin", { messageId: "2" })).toBe(id);
  expect(heard(windowOf(id), "transferReadInfoMessenger")).toEqual([["transferReadInfoMessenger", { messageId: "2" }]]);

  windowOf(id).close();
  expect(await open("showReadInfoWin", { messageId: "3" })).not.toBe(id);
});

test("no window is larger than its display, whatever its smallest size", async () => {
  displays[0] = fakeDisplay({ width: 1093, height: 590 });
  expect(windowOf(await open("showHistoryWin")).getBounds()).toEqual({ x: 67, y: 0, width: 960, height: 590 });
});

test("two windows of one kind that are opened at once are one, those of two kinds are two", async () => {
  const [first, second, other] = await Promise.all([
    open("showAboutWin"),
    open("showAboutWin"),
    open("showSettingWin"),
  ]);
  expect(second).toBeUndefined();
  expect(heard(windowOf(first), "customComponent")).toMatchObject([[{}, { component: "about" }]]);
  expect(heard(windowOf(other), "customComponent")).toMatchObject([[{}, { component: "setting" }]]);
});

test("everybody who has opened a picker is told when it closes", async () => {
  const [second, third] = [fakeWindow(21), fakeWindow(22)];
  const opened = open("showChatSelector", { param: { cbChannel: "a", callbackParams: 7 } });
  await open("showChatSelector", { param: { cbChannel: "b" } }, second);
  const id = await opened;
  await open("showChatSelector", { param: { cbChannel: "c" } }, third);

  windowOf(id).close();
  expect(main.sent.at(-1)).toEqual(["a", { data: null, callbackParams: 7 }]);
  expect(second.sent).toEqual([["b", { data: null }]]);
  expect(third.sent).toEqual([["c", { data: null }]]);
});

test("a picker closes with the window that has asked last", async () => {
  const [first, second] = [fakeWindow(21), fakeWindow(22)];
  const id = await open("showChatSelector", { param: { cbChannel: "a" } }, first);
  await open("showChatSelector", { param: { cbChannel: "b" } }, second);
  first.destroy();
  expect(windowOf(id).isDestroyed()).toBe(false);
  second.destroy();
  expect(windowOf(id).isDestroyed()).toBe(true);
});

test.each([
  ["the invitation's own", 2, 0],
  ["of a dialog that runs meanwhile", 1, 1],
] as const)("closing an invitation ends the authorisation, %s", async (_, before, after) => {
  const id = await open("showPassiveAuthWin", { params: { service: "drive" } });
  sharedObject.permission.authing = before;
  windowOf(id).close();
  expect(sharedObject.permission.authing).toBe(after);
  expect(commands).toEqual([["profile/sendCancelAuthMessage"]]);
});

const openPage = (address: string, from = BrowserFromType.default as BrowserFromType) =>
  open("showBrowserWin", { params: { browserWinData: { from, tag: { tagId: address } } } });
const apart = (address: string) => openPage(address, BrowserFromType.workbenchTag);
const pagesOf = (id: WindowId | undefined) =>
  heard(windowOf(id), "browserWinData").map(([, news]) => (news as BrowserWinData).tag?.tagId);

test("the first web page opens a window, and the next ones get tabs there, also while it opens", async () => {
  const [id, second, third] = await Promise.all(["a", "b", "c"].map((address) => openPage(address)));
  expect([second, third]).toEqual([undefined, undefined]);
  expect(windowOf(id).getBounds()).toEqual({ x: 460, y: 220, width: 1000, height: 640 });
  expect(pagesOf(id)).toEqual(["b", "c"]);
});

test("there are three windows for web pages at most, and the one used last gets the next page", async () => {
  const [first, second, third] = await Promise.all(["a", "b", "c"].map(apart));
  expect(new Set([first, second, third]).size).toBe(3);
  expect(await apart("d")).toBe(TOO_MANY_BROWSER_WINDOWS);

  windowOf(second).happen("focus");
  windowOf(first).happen("focus");
  windowOf(first).setSize(1200, 700);
  windowOf(first).close();
  expect(await openPage("e")).toBeUndefined();
  expect(pagesOf(second)).toEqual(["e"]);
  expect(windowOf(await apart("f")).getBounds()).toMatchObject({ width: 1200, height: 700 });
});

test("a window for web pages that filled the screen when it closed does so again, and has a smaller size", async () => {
  const resized = windowOf(await openPage("a"));
  resized.setSize(1200, 700);
  resized.close();
  const large = windowOf(await openPage("b"));
  expect(large.isMaximized()).toBe(false);
  large.maximize();
  large.setBounds(displays[0]!.workArea);
  large.close();
  const again = windowOf(await openPage("c"));
  expect([again.isMaximized(), again.getBounds()]).toMatchObject([true, { width: 1200, height: 700 }]);

  again.unmaximize();
  again.setBounds(displays[0]!.workArea); // as earlier clients have stored a maximised window
  again.close();
  const usual = windowOf(await openPage("d"));
  expect([usual.isMaximized(), usual.getBounds()]).toMatchObject([true, { width: 1000, height: 640 }]);

  usual.unmaximize();
  usual.setSize(1200, 700);
  usual.close();
  const [monitor] = displays;
  displays[0] = fakeDisplay({ width: 1093, height: 590 });
  const small = windowOf(await openPage("e"));
  expect(small.isMaximized()).toBe(true);
  small.close();
  displays[0] = monitor!;
  const next = windowOf(await openPage("f"));
  expect([next.isMaximized(), next.getBounds()]).toMatchObject([false, { width: 1200, height: 700 }]);
});

test("the workbench has one window, which comes to the front when it is opened again", async () => {
  const openWorkbench = () =>
    open("showBrowserWin", {
      params: { browserWinData: { from: BrowserFromType.workbench, workbenchData: { workbench: "local", tags: [] } } },
    });
  await openPage("a");
  const [id, again] = await Promise.all([openWorkbench(), openWorkbench()]);
  expect([windowOf(id).isDestroyed(), again]).toEqual([false, undefined]);
  windowOf(id).close();
  expect(windowOf(await openWorkbench()).isDestroyed()).toBe(false);
});

test("a page in a window of its own has the wanted place, and gets no further tabs", async () => {
  const wanted = { x: 100, y: 80, width: 400, height: 300 };
  const show = (isAlone: boolean, tagId: string) =>
    open("showBrowserWin", { params: { browserWinData: { isAlone, tag: { tagId } }, ...(isAlone && wanted) } });
  const usual = await show(false, "a");
  const alone = windowOf(await show(true, "b"));
  expect(alone.getBounds()).toEqual(wanted);
  windowOf(usual).close();
  expect(windowOf(await show(false, "c")).getBounds()).toMatchObject({ width: 1000, height: 640 });
  expect(heard(alone, "browserWinData")).toEqual([]);
});

test("a browser window that fails to open can be replaced, and none opens after signing out", async () => {
  sharedObject.mainWindow = undefined;
  for (const address of ["a", "b", "c", "d"]) await expect(apart(address)).rejects.toThrow("main window");
  sharedObject.mainWindow = main;
  const opening = openPage("b");
  table.message({ window: main, kind: "own" }, "closeWorkSpaceWin", []);
  expect(windowOf(await opening).isDestroyed()).toBe(true);
  expect(windowOf(await openPage("c")).isDestroyed()).toBe(false);
});

test("a window opens with the last known state although the main window does not respond", async () => {
  await open("showAboutWin");
  main.hangs = true;
  expect(await open("showSettingWin")).toBeDefined();
  expect(JSON.parse(sharedObject.CHANNEL_DATA!)).toEqual({ state: "state", convCache: "cache" });
});

test.each([
  ["hangs", (window: FakeWindow) => Object.assign(window, { hangs: true })],
  ["has died", (window: FakeWindow) => window.happen("page-gone", { reason: "crashed" })],
])("a hidden window in reserve that %s is replaced", async (_, harm) => {
  await ask(main, "prepare_window");
  const reserve = windows.at(-1)!;
  await new Promise((created) => setTimeout(created, 5));
  harm(reserve);
  expect(await open("showAboutWin")).toBeGreaterThan(reserve.id);
  expect(reserve.isDestroyed()).toBe(true);
});

test("an open window that does not respond is replaced by one new one, and its callers keep waiting", async () => {
  const asker = fakeWindow(21);
  const select = (cbChannel: string) => open("showContactSelector", { param: { cbChannel } }, asker);
  const hanging = windowOf(await select("a"));
  hanging.hangs = true;
  const ids = await Promise.all([select("b"), select("c")]);
  expect(hanging.isDestroyed()).toBe(true);
  expect(ids).toEqual([expect.any(Number), undefined]);
  expect(asker.sent).toEqual([]);

  windowOf(ids[0]).close();
  expect(asker.sent).toEqual(["a", "b", "c"].map((channel) => [channel, { data: null }]));
});

test("a window that does not react to closing is closed by force, one that works stays", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const [working, hanging] = [windowOf(await open("showAboutWin")), windowOf(await open("showSettingWin"))];
  await vi.advanceTimersByTimeAsync(60_000);
  hanging.hangs = true;
  await vi.advanceTimersByTimeAsync(20_000);
  expect([working.isDestroyed(), hanging.isDestroyed()]).toEqual([false, true]);
});

test("if two cards are opened quickly, the second person is shown as soon as the page is ready", async () => {
  drawsAtOnce = false;
  const [id] = await Promise.all(["1", "2"].map((userId) => open("showProfileWin", { userInfo: { userId } })));
  const window = windowOf(id);
  expect(heard(window, "data")).toEqual([]);
  table.message({ window, kind: "own" }, "componentPainted", []);
  await expect.poll(() => heard(window, "data")).toEqual([["data", { userInfo: { userId: "2" } }]]);
});

test("a card gets the size of its page within the screen, and closes unless it is kept open", async () => {
  const card = windowOf(await open("showProfileWin", { event: { screenX: 700, screenY: 300 } }));
  const tell = (spec: unknown) => ask(card, "invoke_profile_manager", spec);
  expect(card.getBounds()).toEqual({ x: 700, y: 300, width: 320, height: 350 });
  await tell({ reSizeProfileWin: { width: 320, height: 800, isActive: true, event: { screenX: 700, screenY: 900 } } });
  expect(card.getBounds()).toEqual({ x: 700, y: 580, width: 320, height: 500 });
  table.message({ window: card, kind: "own" }, "resizeProfileWin", [{ width: 320, height: 400 }]);
  await expect.poll(card.getBounds).toEqual({ x: 700, y: 300, width: 320, height: 400 });
  expect(await tell(["getProfileWinId", "getPreviousWinId"])).toEqual([card.id, main.id]);

  await tell({ hideDelay: { delayTime: 1 }, keepShow: [] });
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(await tell("isProfileWinShow")).toBe(true);
  await tell({ hideDelay: { delayTime: 1 } });
  await expect.poll(card.isDestroyed).toBe(true);
});

test("a window that is closed while it opens does not appear", async () => {
  const opening = open("showVoipInviteWin", { params: {}, screen: fakeDisplay() });
  await ask(main, "invoke_window_manager", { closeWin: [WindowType.notification] });
  expect(windowOf(await opening).isDestroyed()).toBe(true);
});

test("an open notice is told of the next one", async () => {
  const id = await open("showPublicBoard", { type: "view", noticeConversation: "R:1" });
  await open("showPublicBoard", { type: "edit", noticeConversation: "R:2" });
  expect(heard(windowOf(id), "noticeConversation")).toMatchObject([
    [{}, { conv: "R:2", type: "edit", updateOptions: { alwaysOnTop: true, x: 760, y: 240 } }],
  ]);
});

test.each([
  ["showVoipWin", "voipRoomId"],
  ["showRemoteWin", "remoteRoomId"],
  ["showRemoteInviteBarWin", "remoteRoomId"],
] as const)("closing the window of %s leaves the room, if there is one", async (operation, room) => {
  windowOf(await open(operation, { params: {} })).close();
  expect(commands).toEqual([]);
  sharedObject[room] = "7";
  windowOf(await open(operation, { params: {} })).close();
  expect(commands).toEqual([["voip/closeVoipRoom", { roomId: "7", reason: 1 }]]);
});

test("a request for remote help whose page crashes leaves its room, one that has ended does not", async () => {
  sharedObject.remoteRoomId = "7";
  const decides = (window: FakeWindow, does: boolean) =>
    table.message({ window, kind: "own" }, "decidesClosing", [does]);
  const done = windowOf(await open("showRemoteCallingWin", { params: {} }));
  decides(done, true);
  decides(done, false);
  done.close();
  expect(commands).toEqual([]);
  const lost = windowOf(await open("showRemoteCallingWin", { params: {} }));
  decides(lost, true);
  lost.destroy();
  expect(commands).toEqual([["voip/closeVoipRoom", { roomId: "7", reason: 1 }]]);
});

test.each([
  [true, "show"],
  [false, "showInactive"],
] as const)(
  "the other computer takes the keys of whoever waits for it, not of others (waits: %s)",
  async (waits, how) => {
    const calling = Object.assign(fakeWindow(30), { isFocused: () => waits });
    drawsAtOnce = false;
    const window = windowOf(await open("showRemoteWin", { params: {} }, calling));
    const other = vi.spyOn(window, how === "show" ? "showInactive" : "show");
    const wanted = vi.spyOn(window, how).mockReturnValue();
    table.message({ window, kind: "own" }, "componentPainted", []);
    await vi.waitFor(() => expect(wanted).toHaveBeenCalled());
    expect(other).not.toHaveBeenCalled();
  },
);

test("the next call gets a new window, and that of the last one no longer covers it to tell how it ended", async () => {
  const last = windowOf(await open("showVoipWin", { params: { roomId: "7" } }));
  const hide = vi.spyOn(last, "hide");
  table.message({ window: last, kind: "own" }, "decidesClosing", [true]);
  table.message({ window: last, kind: "own" }, "retireWindow", []);
  expect(hide).not.toHaveBeenCalled();
  expect(await open("showVoipWin", { params: { roomId: "8" } })).not.toBe(last.id);
  expect(hide).toHaveBeenCalledOnce();
  sharedObject.voipRoomId = "8";
  last.destroy();
  expect(commands).toEqual([]);
});

test("no window opens on a display that has been unplugged", async () => {
  sharedObject.homeWinBounds = { x: 2400, y: 100, width: 1000, height: 700 };
  expect(windowOf(await open("showAboutWin")).getBounds()).toMatchObject({ x: 1190, y: 265 });
});

test("a window that is almost as high as the display does not overlap the panel below", async () => {
  displays[0] = { ...fakeDisplay({ width: 1366, height: 768 }), workArea: { x: 0, y: 0, width: 1366, height: 728 } };
  const id = await open("showForwardMsgWin", {});
  expect(windowOf(id).getBounds()).toEqual({ x: 383, y: 8, width: 600, height: 720 });
});

test("an invitation is shown in the corner of its display, wherever that is", async () => {
  const screen = fakeDisplay({ x: 1920, y: 100 });
  displays.push(screen);
  const id = await open("showRemoteInviteWin", { screen });
  expect(windowOf(id).getBounds()).toMatchObject({ x: 3504, y: 920 });
});

test("an incoming call whose page takes long shows no empty window, unlike what somebody has asked for", async () => {
  drawsAtOnce = false;
  const screen = fakeDisplay();
  const [about, call] = [windowOf(await open("showAboutWin")), windowOf(await open("showVoipInviteWin", { screen }))];
  await expect.poll(() => about.isVisible()).toBe(true);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(call.isVisible()).toBe(false);
  table.message({ window: call, kind: "own" }, "componentPainted", []);
  await expect.poll(() => call.isVisible()).toBe(true);
});

test("whoever gives up and calls again at once rings, although the window for the first call closes in silence", async () => {
  drawsAtOnce = false;
  const ring = (roomId: string) => open("showVoipInviteWin", { screen: fakeDisplay(), params: { roomId } });
  const first = windowOf(await ring("1"));
  expect(await ring("2")).toBe(first.id);
  first.close();
  const shown = () => windows.flatMap((window) => heard(window, "customComponent").map(([, page]) => page));
  await expect.poll(shown).toMatchObject([{ params: { roomId: "1" } }, { params: { roomId: "2" } }]);
});

test("a call that comes while the window of the last one closes rings in another one", async () => {
  const ring = (roomId: string) => open("showVoipInviteWin", { screen: fakeDisplay(), params: { roomId } });
  const last = windowOf(await ring("1"));
  const next = ring("2");
  last.close();
  const shown = windowOf((await next) as WindowId);
  expect(shown).not.toBe(last);
  await expect.poll(() => heard(shown, "customComponent")).toMatchObject([[{}, { params: { roomId: "2" } }]]);
});

test("messages can be sent to a window by its kind", async () => {
  expect(await ask(main, "invoke_window_with_type", WindowType.capture, "hello")).toEqual({
    msg: "win is null! type: 14",
  });
  const about = windowOf(await open("showAboutWin"));
  await ask(about, "invoke_window_with_type", WindowType.main, "willLogout", "now");
  expect(main.sent.at(-1)).toEqual(["willLogout", "now", about.id]);
  await ask(main, "invoke_window_manager", { closeWin: [WindowType.about] });
  expect(about.isDestroyed()).toBe(true);
});

test("if a window cannot open, its callers are told, and it can be opened again", async () => {
  sharedObject.mainWindow = undefined;
  await expect(open("showAboutWin")).rejects.toThrow("main window");
  await expect(open("showScreenSelect", { param: { cbChannel: "a" } })).rejects.toThrow("main window");
  expect(main.sent.at(-1)).toEqual(["a", { data: null }]);
  sharedObject.mainWindow = main;
  expect(await open("showAboutWin")).toBeDefined();
});

test("a window gets all pushes that come after it was given its state, also while it is hidden", async () => {
  const { broadcastToOpenWindows } = createWindowSenders({ windows: () => windows }, () => main);
  const tell = (key: string) =>
    broadcastToOpenWindows({ eventName: "corpConfig/updateKey", eventData: { key, data: 1 } });
  tell("in the state");
  const window = windowOf(await open("showAboutWin"));
  tell("while it opens");
  await vi.waitFor(() => expect(window.isVisible()).toBe(true));
  tell("later");
  window.hide();
  tell("while it is hidden, such as for a screenshot");
  const pushes = window.sent.flatMap(([name, push]) => (name === PUSH_CHANNEL ? [push] : []));
  expect(pushes.map((push) => (push as { eventData: object }).eventData)).toMatchObject([
    { key: "while it opens" },
    { key: "later" },
    { key: "while it is hidden, such as for a screenshot" },
  ]);
});
