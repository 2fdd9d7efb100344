import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../bridge/ids.ts";
import type { SettingsDocument } from "../bridge/settings.ts";
import { i18n } from "../common/translator.ts";
import type { Shell } from "../shell/types.ts";
import { type FakeWindow, fakeShell } from "./fakeShell.ts";
import { createMainWindow } from "./mainWindow.ts";
import { createMultiDisplayTool } from "./multiDisplayTool.ts";
import { needsOtherLook } from "./personalLook.ts";
import { createRequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

let window: FakeWindow;
let focus: (hasFocus: boolean) => void;
let hide: () => void;
let trayChanged: (available: boolean) => void;
let isSignedIn = true;
const quit = vi.fn();
const askEngine = vi.fn();

async function start(document = {}) {
  sharedObject.mainWindow = undefined;
  const windows: FakeWindow[] = [];
  const shell: Shell = {
    ...fakeShell(windows),
    onFocusChange: (listener) => {
      focus = listener;
    },
  };
  const { createWindowWithBounds, putAway, followTray } = createMainWindow({
    shell,
    settings: { load: async () => document, setItem: async () => {} },
    table: createRequestTable(),
    bridge: { addonInvoke: askEngine, writeMainLog: () => {} },
    windows: { displays: createMultiDisplayTool(shell), closeProfileCard: () => {} },
    isSignedIn: () => isSignedIn,
    quitApp: () => {},
    quitUnlessRefused: quit,
    waitingLink: () => undefined,
  });
  await createWindowWithBounds();
  window = windows[0]!;
  hide = putAway;
  followTray({
    onAvailabilityChange: (listener) => {
      trayChanged = listener;
    },
  });
}

beforeEach(async () => {
  vi.useFakeTimers();
  await start();
});

afterEach(() => {
  sharedObject.mainWindow = undefined;
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const times = (name: string, ...args: unknown[]) =>
  window.sent.filter((message) => JSON.stringify(message) === JSON.stringify([name, ...args])).length;

test("the window's place is stored once, when it no longer moves", () => {
  window.happen("resize");
  vi.advanceTimersByTime(900);
  window.happen("move");
  vi.advanceTimersByTime(1499);
  expect(times("saveMainBounds")).toBe(0);
  vi.advanceTimersByTime(10_000);
  expect(times("saveMainBounds")).toBe(1);
});

test.each([
  ["nobody uses it", () => {}, 1],
  ["a window gets the focus", () => focus(true), 0],
  ["it is shown", () => window.happen("show"), 0],
])("reported inactivity after ten minutes without focus, and %s", (_, happens, inactive) => {
  focus(false);
  vi.advanceTimersByTime(599_999);
  expect(times("setAppStatus", false)).toBe(0);
  happens();
  vi.advanceTimersByTime(3_600_000);
  expect(times("setAppStatus", false)).toBe(inactive);
});

test.each([
  ["no tray", false, () => {}, "minimised"],
  ["a tray", true, () => {}, "hidden"],
  ["a tray that goes", true, () => trayChanged(false), "minimised"],
  ["a tray, and asked for again", true, () => window.show(), "shown"],
])("closing the window on a desktop with %s", (_, has, happens, expected) => {
  trayChanged(has);
  window.show();
  hide();
  happens();
  expect(window.isVisible() ? (window.isMinimized() ? "minimised" : "shown") : "hidden").toBe(expected);
});

test.each([
  ["before anybody has signed in", false, false, 2],
  ["by somebody who stays reachable", true, false, 0],
  ["by somebody who wants it to end the client", true, true, 2],
])("closing the window twice %s", (_, signedIn, isCloseExit, quits) => {
  isSignedIn = signedIn;
  const person = "7" as UserId;
  const settings = { [person]: { OperationGeneralSetting: { isCloseExit } } };
  sharedObject.userSetting = Object.assign(settings, { lastLoginUserId: person });
  quit.mockClear();
  for (let times = 0; times < 2; times++) {
    window.show();
    window.close();
    expect([window.isDestroyed(), window.isMinimized()]).toEqual([false, quits === 0]);
  }
  expect(quit).toHaveBeenCalledTimes(quits);
});

test("a window that its page hides for a moment stays hidden when the tray icon disappears", () => {
  window.hide();
  trayChanged(false);
  expect(window.isVisible()).toBe(false);
});

test.each([
  [undefined, "en_GB.UTF-8", "lang=zh_CN&system=en_US", "zh_CN"],
  ["en_US", "zh_CN.UTF-8", "lang=en_US&system=zh_CN", "en_US"],
  ["system", "zh_TW.UTF-8", "lang=system&system=zh_HK", "zh_HK"],
  ["system", "de_DE@euro", "lang=system&system=en_US", "en_US"],
  ["system", "C.UTF-8", "lang=system&system=zh_CN", "zh_CN"],
])("the language %s on a desktop in %s", async (langSetting, desktop, query, locale) => {
  vi.stubEnv("LC_ALL", desktop);
  await start({ lastLoginUserId: "7", 7: { langSetting } });
  expect([sharedObject.winURL, i18n.locale]).toEqual([`/index.html?${query}`, locale]);
  expect(askEngine).toHaveBeenLastCalledWith("profile/setPreferedLanguage", { lang: locale });
});

test.each([
  ["has chosen another language", { langSetting: "zh_CN" }, "7"],
  ["has chosen another size", { langSetting: "en_US", OperationGeneralSetting: { fontSize: 0 } }, "7"],
  ["has the same", { langSetting: "en_US", OperationGeneralSetting: { fontSize: 3 } }, undefined],
  ["has worked here before without a choice", { OperationGeneralSetting: { fontSize: 3 } }, "7"],
  ["is here for the first time", { userInfo: { userId: "7" } }, undefined],
])(
  "whether the client restarts from English with the largest font when somebody signs in who %s",
  async (_, own, expected) => {
    const [setItem, invoke] = [vi.fn(), vi.fn()];
    const settings = { load: async () => ({ lastLoginUserId: "7", 7: own }) as unknown as SettingsDocument, setItem };
    expect(await needsOtherLook({ language: "en_US", textSize: 3 }, { settings, invoke })).toBe(expected);
    if (!("userInfo" in own)) return expect(setItem).not.toHaveBeenCalled();
    expect(setItem).toHaveBeenCalledWith("langSetting", "en_US");
    expect(invoke).toHaveBeenCalledWith(expect.anything(), { operation: "modifyFontSize", fontSize: 3 });
  },
);
