import { execFileSync } from "node:child_process";
import { expect, onTestFinished, test } from "vitest";
import type { HotKeyAction } from "../src/bridge/hotKeys.ts";
import { open, theWindow } from "./childWindows.ts";
import { focusedWindow, listWindows } from "./desktop.ts";
import { heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { bindElsewhere, hold, press, pressAtOnce } from "./input.ts";
import { type Situation, signedIn } from "./situations.ts";

const change = ({ page }: Situation, editkey: HotKeyAction, hotKey: string) =>
  page.evaluate((change) => ipcInvoke("tryBindUserSettingHotKey", change), { editkey, hotKey });

/** A client that has bound its hot keys. It asks for them before the frame appears and has them when it answers. */
async function withHotKeys(): Promise<Situation & { count(): Promise<number> }> {
  const situation = await signedIn();
  await listen(situation.page, "screenshotShortCutInvoke");
  await change(situation, "screenShot", "Shift+Alt+A");
  return { ...situation, count: async () => (await heard(situation.page, "screenshotShortCutInvoke")).length };
}

test("the three global shortcuts work in every program, with any keyboard layout and lock keys", async () => {
  const { page, count } = await withHotKeys();
  await page.evaluate(() => ipcSend("hideMainWindow"));
  // The client learns of the new keyboard layout from the display. Until then the key has its old meaning.
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isFocused"))).toBe(false),
  );
  await press("Shift+Alt+s");
  await eventually(async () => expect(await focusedWindow()).toBe((await listWindows())[0]!.id));
  await press("Alt+s");
  await page.locator("input[aria-label=搜索]:focus").waitFor();

  await press("Shift+Alt+a", "CapsLock", "Shift+Alt+a", "NumLock", "Shift+Alt+a", "CapsLock", "Shift+Alt+a", "NumLock");
  await eventually(async () => expect(await count()).toBe(4));
  await pressAtOnce("Shift+Alt+a", 3);
  await eventually(async () => expect(await count()).toBe(7));
  await hold("Shift+Alt+a");
  await listen(page, "focusSearch");
  await press("Alt+s");
  // this one comes after all repeated presses
  await eventually(async () => expect(await heard(page, "focusSearch")).toHaveLength(1));
  expect(await count()).toBe(8);

  onTestFinished(() => void execFileSync("setxkbmap", ["us"]));
  execFileSync("setxkbmap", ["fr"]); // A and Q have changed places in this layout
  await eventually(async () => {
    await press("Shift+Alt+a");
    expect(await count()).toBeGreaterThan(8);
  });
});

test.for(["Alt+s", "Control+f"])(
  "from the page of an application, which has no search field, %s leads to the one of the conversations",
  async (key) => {
    const { page } = await withHotKeys();
    await tab(page, "工作台").click();
    await page.locator("main").getByText("会议", { exact: true }).locator("visible=true").first().click();
    await page.getByRole("button", { name: "预约会议" }).focus();
    await press(key, "t", "y", "t");
    const field = page.locator("input[aria-label=搜索]:focus");
    await eventually(async () => expect(await field.inputValue()).toBe("tyt"));
  },
);

test("a shortcut that another program uses is refused, and the former one stays", async () => {
  const alt = 8;
  onTestFinished(await bindElsewhere(alt, "x"));
  const situation = await withHotKeys();
  const refused = { isOk: false, conflictInfo: { screenShot: true } };
  expect(await change(situation, "screenShot", "Alt+X")).toEqual(refused);
  expect(await change(situation, "screenShot", "Alt+S")).toEqual(refused);
  await press("Shift+Alt+a");
  await eventually(async () => expect(await situation.count()).toBe(1));
});

test("while a window records a shortcut, pressed keys go to that window alone", async () => {
  const { page, count } = await withHotKeys();
  await page.evaluate(() => {
    ipcSend("holdHotKeys", true);
    addEventListener("keydown", ({ code }) => Reflect.set(globalThis, "recorded", code), { capture: true });
  });
  const taken = () => page.evaluate(() => ipcInvoke("invoke_globalShortcut", { isRegistered: "Shift+Alt+A" }));
  expect(await taken()).toEqual({ isRegistered: true });
  await press("Shift+Alt+a");
  await eventually(async () => expect(await page.evaluate(() => Reflect.get(globalThis, "recorded"))).toBe("KeyA"));
  expect(await count()).toBe(0);
  await page.evaluate(() => ipcSend("holdHotKeys", false));
  await taken(); // answered after the change
  await press("Shift+Alt+a");
  await eventually(async () => expect(await count()).toBe(1));
});

test("Ctrl+W closes the window that has the focus, minimises the main one, and is left to other programs", async () => {
  const { page } = await signedIn();
  const control = 4;
  (await bindElsewhere(control, "w"))(); // no program has bound these keys
  await open(page, "showHistoryWin");
  const { id } = await theWindow("消息管理器");
  await eventually(async () => expect(await focusedWindow()).toBe(id));
  await press("Control+w");
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
  await page.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
  await eventually(async () => expect(await focusedWindow()).toBe((await listWindows())[0]!.id));
  await press("Control+w");
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"))).toBe(true),
  );
});
