/** Dialogs of windows that are too small for them. They open in a window of their own. */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { DialogOptions } from "../src/bridge/dialog.ts";
import type { App } from "./app.ts";
import { tell } from "./chatting.ts";
import { open } from "./childWindows.ts";
import { listWindows } from "./desktop.ts";
import { heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { atSignIn, signedIn, withoutServer } from "./situations.ts";

const DIALOG_WIDTH = 400;

/** The name of the message that carries the answers. */
const ANSWER = "ipc_callback_answer";

async function ask(page: Page, asked: DialogOptions): Promise<void> {
  const options = { ...asked, isExpected: true };
  await page.evaluate(
    ([options, name]) => ipcInvoke("show_dialog_win", { options, answer: { name, type: "IPC_FUNCTION_TYPE" } }),
    [options, ANSWER] as const,
  );
}

const seen = async () => (await listWindows()).find(({ bounds }) => bounds.width === DIALOG_WIDTH)?.bounds;
const dialogShown = () =>
  eventually(async () => {
    const bounds = await seen();
    expect(bounds?.y ?? 0).toBeGreaterThan(0); // the window manager lists a window before it has placed it
    return bounds!;
  });

const pageOfDialog = (app: App) => app.pages().find((page) => page.url().endsWith("#/dialog"))!;
const holdsKeys = (app: App) =>
  eventually(async () => expect(await pageOfDialog(app).evaluate(() => document.hasFocus())).toBe(true));

test("a dialog that is wider than its window is shown whole in the window's middle, and Escape closes it", async () => {
  const { app, page } = await withoutServer();
  await listen(page, ANSWER);
  const [main] = await listWindows();
  const middle = main!.bounds.y + main!.bounds.height / 2;

  await ask(page, { message: "短" });
  const centred = { x: main!.bounds.x - 50, y: middle - 80, width: DIALOG_WIDTH, height: 160 };
  await eventually(async () => expect(await seen()).toEqual(centred));
  await holdsKeys(app);
  await press("Escape");
  await eventually(async () => expect(await heard(page, ANSWER)).toEqual([[{ close: true }]]));
  await eventually(async () => expect(await seen()).toBeUndefined());

  await ask(page, { message: "第一行\n".repeat(15), checkText: "不再提示" });
  const long = await eventually(async () => {
    const bounds = await dialogShown(); // a new question may begin in the size of the last dialog
    expect(bounds.height).toBeGreaterThan(15 * 20);
    expect(bounds.y + bounds.height / 2).toBeCloseTo(middle, -1);
    return bounds;
  });
  const dialog = pageOfDialog(app);
  const button = (await dialog.getByRole("button", { name: "取消" }).boundingBox())!;
  await dialog.getByRole("checkbox").check();
  // The dialog stays above the window that has asked, whatever brings that to the front.
  await page.evaluate(() => ipcInvoke("invoke_current_window", { setAlwaysOnTop: true }));
  await page.evaluate(() => ipcInvoke("invoke_current_window", { moveTop: [] }));
  await click({ x: long.x + button.x + 10, y: long.y + button.y + 10 });
  await eventually(async () => expect((await heard(page, ANSWER))[1]).toEqual([{ index: 0, checked: true }]));
});

test("when several windows ask a question at once, they are answered one after the other", async () => {
  const { app, page: main } = await withoutServer();
  await open(main, "showMiniChat", { param: { x: 0, y: 100 } });
  const chat = await eventually(async () => {
    for (const page of app.pages()) {
      if (page !== main && (await page.evaluate(() => sessionStorage.length > 0))) return page;
    }
    throw new Error("The window is not open yet");
  });
  await Promise.all([listen(main, ANSWER), listen(chat, ANSWER)]);
  // The dialog is visible a moment before it gets the keyboard focus.
  async function pressEnter() {
    const hasKeys = async () =>
      (await ipcInvoke("get_cur_window")) === (await ipcInvoke("get_global_attribute", "modalWinInfo.winId"));
    await eventually(async () => expect(await main.evaluate(hasKeys)).toBe(true));
    // If the last Enter was released while no window had the focus, the browser believes that it is still held until
    // another key is pressed.
    await press("Shift", "Enter");
  }

  await ask(chat, { message: "甲", buttons: ["好"] });
  await ask(main, { message: "乙" });
  await ask(chat, { message: "丙" });
  await eventually(async () => expect((await dialogShown()).x).toBe(0));
  await pressEnter();
  await eventually(async () => expect(await heard(chat, ANSWER)).toEqual([[{ index: 0 }]]));

  await eventually(async () => expect((await seen())?.x).toBeGreaterThan(500));
  await pressEnter();
  await eventually(async () => expect(await heard(main, ANSWER)).toEqual([[{ index: 1 }]]));

  await eventually(async () => expect((await seen())?.x).toBe(0));
  await chat.evaluate(() => ipcInvoke("invoke_current_window", "close")).catch(() => {});
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
});

test("a page that asks a question takes no input until the answer, and then has its focus again", async () => {
  const { page } = await atSignIn();
  const password = page.getByRole("textbox", { name: "密码" });
  const hasFocus = (field: Locator) => field.evaluate((field) => field === document.activeElement);
  await eventually(async () => expect(await hasFocus(page.locator("#accountInput"))).toBe(true));
  await press(..."code137", "Tab", ..."qinghe123", "Enter");
  await dialogShown();

  const [main] = await listWindows();
  await click({ x: main!.bounds.x + 150, y: main!.bounds.y + 400 });
  await press("a", "Escape");
  await eventually(async () => expect(await seen()).toBeUndefined());
  await eventually(async () => expect(await hasFocus(password)).toBe(true));
  expect(await password.inputValue()).toBe("qinghe123");
});

test("a message that is higher than its dialog begins with its first line", async () => {
  const { page } = await signedIn();
  const message = `以下成员没有邮箱地址：${"林晓雨、".repeat(500)}`;
  await tell(page, "show_common_dailog_in_main", { param: { message, buttons: ["知道了"], isExpected: true } });
  const text = page.getByRole("dialog").getByText(message);
  await text.waitFor();
  const topOf = async (part: Locator) => (await part.boundingBox())!.y;
  expect(await topOf(text)).toBeGreaterThan(await topOf(page.getByRole("dialog")));
});
