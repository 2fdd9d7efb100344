/**
 * Reuses clients, because starting a browser takes longer than most tests. After a successful test a client is hidden,
 * and the next test gets it with new data, empty storage and a newly loaded page.
 */
import { spawnSync } from "node:child_process";
import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { Page } from "playwright-core";
import { expect, vi } from "vitest";
import type { HotKeys } from "../src/bridge/hotKeys.ts";
import type { SharedData } from "../src/bridge/sharedData.ts";
import { inTime } from "../src/common/inTime.ts";
import { SIGN_IN_SIZE } from "../src/common/layout.ts";
import { PAGE_ORIGIN } from "../src/common/wire.ts";
import { sharedObject } from "../src/main/sharedObject.ts";
import { type App, type AppOptions, cleanUp, runningApps, WITH_RESERVE } from "./app.ts";
import { listWindows, programOf } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { movePointer } from "./input.ts";

/** A page that can call the host but does nothing by itself. */
const IDLE_PAGE = "/menu.html";
/**
 * How long a client may take to be hidden. If its page hangs this never happens, and starting a new client would cost a
 * busy machine more than this wait.
 */
const ASIDE_WITHIN_MS = 20_000;
/** Windows that a test has opened may close this much later. */
const GONE_WITHIN_MS = 5000;
/** Files that the host and the browser keep open, which therefore cannot be replaced. */
const IN_USE = /^(browser|web|crashes|log|starts|instance\.db)/;

const { winURL, logDir, userSetting, modalWinInfo, isMainFocused, systemLocale, ...rest } = sharedObject;
const { mainWindow, trayMessageWin, leaveTrayTimeout, ...asAtStart } = rest;
const SHARED_AT_START: Partial<SharedData> = { ...asAtStart, isEnteredHome: undefined, CHANNEL_DATA: undefined };
/**
 * The display gives each hot key to one client only. So waiting clients have none, and a client binds its keys when
 * somebody signs in.
 */
const NO_HOT_KEYS: Required<HotKeys> = { openMainWindow: "", screenShot: "", focusSearch: "" };

let waiting: { app: App; page: Page }[] = [];

const hasEnv = ({ options }: App, env: AppOptions["env"]) => isDeepStrictEqual(options.env, env);

/** The largest number of waiting clients for each environment. Two are kept because some tests need two people. */
const KEPT: [env: AppOptions["env"], count: number][] = [
  [undefined, 2],
  [WITH_RESERVE.env, 1],
];

/**
 * Closes windows of earlier tests, which could cover those of this test or take its keys. The pointer leaves the place
 * where the last test has used it: whatever appears below it there would be marked or show a tooltip.
 */
export async function beginTest(): Promise<void> {
  await movePointer({ x: 0, y: 0 });
  const isEmpty = async () => expect(await listWindows()).toEqual([]);
  const isLeft = await vi.waitFor(isEmpty, { timeout: GONE_WITHIN_MS }).then(
    () => false,
    () => true,
  );
  if (!isLeft) return;
  const found = await Promise.all(
    (await listWindows()).map(async ({ id, title }) => {
      const { pid, command } = await programOf(id);
      if (pid > 1) spawnSync("kill", ["-KILL", String(pid)]);
      return `"${title}" of ${pid} ${command}`;
    }),
  );
  throw new Error(`Still on the display after the last test:\n${found.join("\n")}`);
}

/** Ends the clients of a test and keeps some of them for the next one. After a failure none is kept. */
export async function endTest(hasPassed: boolean): Promise<void> {
  // A client that has ended may have been started again by itself after a crash. It is ended below like all others.
  waiting = hasPassed ? waiting.filter(({ app }) => runningApps().includes(app)) : [];
  for (const [env, count] of hasPassed ? KEPT : []) {
    const isWaiting = (app: App) => waiting.some((other) => other.app === app);
    const alike = runningApps().filter((app) => hasEnv(app, env) && isUsual(app.options));
    const room = count - alike.filter(isWaiting).length;
    const leaving = alike.filter((app) => !isWaiting(app)).slice(0, room);
    await Promise.all(
      leaving.map(async (app) => {
        const page = app.mainPage();
        const aside = putAside(page).catch(() => false);
        if (await inTime(aside, ASIDE_WITHIN_MS)) waiting.push({ app, page });
      }),
    );
  }
  await cleanUp(waiting.map(({ app }) => app));
}

const isUsual = ({ dataDir, env, ...unusual }: AppOptions) => Object.keys(unusual).length === 0;

const startPageOf = (page: Page) => page.evaluate(() => ipcInvoke("get_global_attribute", "winURL") as Promise<string>);

/** Hides the client and answers whether another test can use it. */
async function putAside(page: Page): Promise<boolean> {
  const isNormal = await page.evaluate(() => ipcInvoke("invoke_main_window", "isNormal"));
  if (!isNormal || !(await startPageOf(page)).includes("lang=zh_CN")) return false;
  page.removeAllListeners();
  await load(page, IDLE_PAGE);
  await page.evaluate(async (hotKeys) => {
    await ipcInvoke("bindUserSettingHotKeys", { hotKeys });
    await ipcInvoke("hide_all_dialog_wins");
    const main = await ipcInvoke("get_mainWinId");
    for (const id of await ipcInvoke("get_allWinIds")) if (id !== main) await ipcInvoke("invoke_window", id, "destroy");
    await ipcInvoke("invoke_main_window", "hide");
    while ((await ipcInvoke("get_allWinIds")).length > 1);
    await ipcInvoke("invoke_session_manager", "clearDefaultStorageData"); // this also ends the browser for web pages
    await ipcInvoke("read_user_setting", true); // so that no change is written afterwards
  }, NO_HOT_KEYS);
  return (await ask(page, "debug/closeStores")).code === 0;
}

/** A waiting client with this environment. `fill` writes the new data into its folder. */
export async function renewedApp(env: AppOptions["env"], fill: (dataDir: string) => Promise<unknown>) {
  const running = runningApps(); // a test may end its client just when that has been kept already
  const found = waiting.find(({ app }) => running.includes(app) && hasEnv(app, env));
  if (!found) return undefined;
  waiting = waiting.filter((other) => other !== found);
  const { app, page } = found;

  for (const name of readdirSync(app.dataDir)) {
    if (!IN_USE.test(name)) rmSync(join(app.dataDir, name), { recursive: true });
  }
  await fill(app.dataDir);
  await ask(page, "debug/openStores");
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Storage.clearDataForOrigin", { origin: PAGE_ORIGIN, storageTypes: "local_storage,indexeddb" });
  await page.evaluate(
    async ([shared, { width, height }]) => {
      sessionStorage.clear();
      for (const [key, value] of shared) await ipcInvoke("set_global_attribute", key, value);
      await ipcInvoke("read_user_setting", true);
      ipcSend("configMenuWithLoginState", false);
      const size: [number, number] = [width, height];
      await ipcInvoke("invoke_main_window", { setResizable: true, setMinimumSize: size, setSize: size, center: [] });
      await ipcInvoke("invoke_main_window", "show");
      while (!(await ipcInvoke("invoke_main_window", "isFocused"))); // as at a start, when somebody waits for it
      await ipcInvoke("prepare_window");
    },
    [Object.entries(SHARED_AT_START), SIGN_IN_SIZE] as const,
  );
  await load(page, await startPageOf(page));
  await devtools.send("Page.resetNavigationHistory");
  await devtools.detach();
  await eventually(async () => (await listWindows())[0]!.id);
  return app;
}

/** Loads an address by way of the host, because the client prevents a page from leaving by itself. */
async function load(page: Page, url: string): Promise<void> {
  await page.evaluate((url) => void ipcInvoke("invoke_current_window", { loadURL: url }), url);
  const isThere = (url: string) => location.href.includes(url) && "ipcSend" in globalThis;
  await eventually(async () => expect(await page.evaluate(isThere, url)).toBe(true));
}
