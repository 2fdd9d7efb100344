import { expect, test } from "vitest";
import { hasKeys, open, pageOf, theWindow, titles } from "./childWindows.ts";
import { isIconic, titlesByHeight } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { signedIn } from "./situations.ts";

const TITLE = "设置群昵称";

test("a small window stays above the main one, and is hidden and shown with it", async () => {
  const { app, page } = await signedIn();
  const { bounds, id } = await theWindow("Kelvo");
  await open(page, "showModifyNickName", { conversation: {}, nickname: "晓雨" });
  const small = await theWindow(TITLE);
  await hasKeys(await pageOf(app, TITLE));
  const isOnTop = () => eventually(async () => expect((await titlesByHeight()).at(-1)).toBe(TITLE));

  await click({ x: bounds.x + bounds.width / 3, y: bounds.y + 20 });
  await hasKeys(page);
  await isOnTop();

  await press("Alt+F4"); // there is no tray, so the window is minimised
  await eventually(async () => expect([await isIconic(id), await isIconic(small.id)]).toEqual([true, true]));
  await page.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
  await hasKeys(page);
  await eventually(async () => expect(await isIconic(small.id)).toBe(false));
  await isOnTop();

  await page.evaluate(() => void ipcInvoke("invoke_main_window", "hide")); // as if there were a tray
  await eventually(async () => expect(await titles()).toEqual([]));
  await page.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
  await hasKeys(page);
  await isOnTop();

  await page.evaluate(() => void ipcInvoke("invoke_main_window", "hide"));
  await eventually(async () => expect(await titles()).toEqual([]));
  await open(page, "showModifyNickName", { conversation: {}, nickname: "晓雨" }); // any window can open this one
  await theWindow(TITLE);
  await page.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
  await hasKeys(page);
  await isOnTop();
});
