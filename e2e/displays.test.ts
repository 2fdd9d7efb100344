import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { startVirtualDisplay, type VirtualDisplay } from "../scripts/virtualDisplay.ts";
import { startApp } from "./app.ts";
import { open, openHistory, pageOf, theWindow } from "./childWindows.ts";
import { askToClose, listWindows } from "./desktop.ts";
import { serveScale } from "./desktopScale.ts";
import { eventually } from "./eventually.ts";
import { movePointer } from "./input.ts";
import { connectMonitors } from "./monitors.ts";
import { frameOf, signIn, signOut } from "./signIn.ts";
import { atSignIn, signedIn } from "./situations.ts";

const LEFT = { x: 0, y: 0, width: 2560, height: 1600 };
const RIGHT = { x: 2560, y: 0, width: 1920, height: 1080 };

let display: VirtualDisplay;
let env: NodeJS.ProcessEnv;
let monitors: Awaited<ReturnType<typeof connectMonitors>>;

beforeAll(async () => {
  display = await startVirtualDisplay("4480x1600");
  env = { DISPLAY: display.name };
  vi.stubEnv("DISPLAY", display.name);
  monitors = await connectMonitors();
  await monitors.plugIn("left", LEFT, true);
});

beforeEach(() => monitors.plugIn("right", RIGHT));
afterEach(() => monitors.unplug("right"));

afterAll(async () => {
  monitors.close();
  vi.unstubAllEnvs();
  await display.stop();
});

const standsAt = (title: string, bounds: object) =>
  eventually(async () => expect((await theWindow(title)).bounds).toMatchObject(bounds));

test("signing in and out keeps the window on its display", async () => {
  const { page } = await atSignIn({ env });
  await page.evaluate(() => ipcInvoke("invoke_current_window", { setPosition: [3000, 200] }));
  await standsAt("Kelvo", { x: 3000, y: 200 });
  await signIn(page, "linxiaoyu");
  await standsAt("Kelvo", { x: 2560 + 460, y: 185, width: 1000, height: 710 });
  await signOut(page);
  await standsAt("Kelvo", { x: 2560 + 810, y: 330, width: 300, height: 420 });
});

test("windows open on the display in use, and move to another one when theirs is unplugged", async () => {
  const { app, page } = await atSignIn({ env });
  await movePointer({ x: 3000, y: 500 });
  await open(page, "showReadInfoWin");
  await standsAt("回执详情", { x: 2560 + 780, y: 260 });

  await signIn(page, "linxiaoyu");
  await standsAt("Kelvo", { width: 1000, height: 710 });
  await eventually(async () => {
    await page.evaluate(() => ipcInvoke("invoke_current_window", { setPosition: [3000, 200] }));
    const saved = await page.evaluate(() => ipcInvoke("read_user_setting"));
    expect(saved.mainWinSize).toMatchObject({ winX: 3000, winY: 200 });
  });
  await app.quit();

  await monitors.unplug("right");
  const again = (await startApp({ dataDir: app.dataDir, env: { ...env, GDK_SCALE: "2" } })).mainPage();
  await frameOf(again, "林晓雨").or(again.locator("#accountInput")).waitFor();
  if (await again.locator("#accountInput").isVisible()) await signIn(again, "linxiaoyu");
  await standsAt("Kelvo", { x: 560, y: 180, width: 2000, height: 1420 });
  await open(again, "showSettingWin");
  await standsAt("设置", { x: 978, y: 348, width: 1164, height: 1084 });
});

test("a changed scale of the desktop takes effect without a restart", async () => {
  const scale = await serveScale();
  const app = await startApp({ env });
  const page = app.mainPage();
  await open(page, "showReadInfoWin");
  const receipts = await pageOf(app, "回执详情");
  const order = (to: Page, name: "hide" | "show" | "maximize" | "unmaximize" | "isMaximized") =>
    to.evaluate((name) => ipcInvoke("invoke_current_window", name), name);
  await open(page, "showSettingWin");
  for (const factor of [1.5, 1]) {
    await order(page, "hide");
    await order(receipts, "maximize");
    await expect.poll(() => order(receipts, "isMaximized")).toBe(true);
    scale.set(factor);
    await expect.poll(() => page.evaluate(async () => (await ipcInvoke("get_which_screen")).scaleFactor)).toBe(factor);
    const size = { width: 582 * factor, height: 542 * factor };
    await standsAt("设置", size); // was open already
    await askToClose((await theWindow("设置")).id);
    await eventually(async () => expect((await listWindows()).map(({ title }) => title)).not.toContain("设置"));
    await open(page, "showSettingWin");
    await standsAt("设置", size);
    await order(page, "show");
    await standsAt("Kelvo", { width: 300 * factor, height: 420 * factor });
    await order(receipts, "unmaximize");
    await standsAt("回执详情", { width: 360 * factor, height: 560 * factor });
  }
  await app.quit();
  scale.close();
});

test("a person's card is fully visible on the display where it was opened", async () => {
  const { app } = await signedIn({ env });
  const history = await openHistory(app);
  for (const [screenX, screenY, x] of [
    [2555, 1599, 2560 - 320],
    [2561, 1079, 2561],
    [4479, 0, 4480 - 320],
  ] as const) {
    const card = { userInfo: { userId: "20000002", name: "陈志远" }, title: "陈志远", event: { screenX, screenY } };
    await open(history, "showProfileWin", card);
    await standsAt("陈志远", { x, width: 320 });
    const { bounds } = await theWindow("陈志远");
    const display = screenX < RIGHT.x ? LEFT : RIGHT;
    expect(bounds.y + bounds.height).toBeLessThanOrEqual(display.height);
  }
  await app.quit();
});
