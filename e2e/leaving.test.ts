import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { clickLast, startApp } from "./app.ts";
import { createGroup, recordOf } from "./chatting.ts";
import { hasKeys, open, openHistory, pageOf, theWindow } from "./childWindows.ts";
import { askToClose, listWindows } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { conversationsShow } from "./signIn.ts";
import { signedIn } from "./situations.ts";

test("closing the main window does what the settings say, each time", async () => {
  const { app, page } = await signedIn();
  const [window] = await listWindows();
  const isMinimised = () => page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"));
  for (const close of [() => askToClose(window!.id), () => press("Alt+F4")]) {
    await close();
    await eventually(async () => expect(await isMinimised()).toBe(true));
    await page.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
    await hasKeys(page);
  }

  await page.evaluate(async () => {
    const change = { operation: "modifyCloseExit", isCloseExit: true };
    await ipcInvoke("change_user_setting", { of: "user", key: "OperationGeneralSetting", value: change });
  });
  const ended = app.ended();
  await press("Alt+F4");
  expect(await ended).toBe(0);
});

test("a notice that somebody is writing is there again after they have quit", async () => {
  const { app, page: main } = await signedIn();
  const id = await createGroup(main, "割接");
  await open(main, "showPublicBoard", { type: "edit", noticeConversation: await recordOf(main, id) });
  const page = await pageOf(app, "群公告");
  await page.locator("textarea:focus").waitFor();
  await hasKeys(page);
  await press(..."tonight");
  await page.waitForFunction(() => document.querySelector("textarea")?.value === "tonight");
  await main.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
  await hasKeys(main);
  await press("Control+q");
  expect(await app.ended()).toBe(0);

  const next = await startApp({ dataDir: app.dataDir });
  await conversationsShow(next.mainPage());
  await open(next.mainPage(), "showPublicBoard", {
    type: "view",
    noticeConversation: await recordOf(next.mainPage(), id),
  });
  const again = await pageOf(next, "群公告");
  await again.getByRole("button", { name: "编辑" }).click();
  await again.getByText("已恢复上次未发布的内容").waitFor();
  expect(await again.getByRole("textbox").inputValue()).toBe("tonight");
  await again.keyboard.press("Escape");
  await again.getByRole("button", { name: "退出" }).click();
  await eventually(async () => expect((await listWindows()).map(({ title }) => title)).not.toContain("群公告"));
});

test("whoever quits is asked before each window in which something is lost, and may stay", async () => {
  const { app, page: main } = await signedIn();
  const history = await openHistory(app);
  await history.evaluate(() => ipcSend("hasUnsaved", true));
  const question = async () => {
    await main.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
    await hasKeys(main);
    await press("Control+q");
    const dialog = await eventually(async () => {
      const found = app.pages().find((page) => page.url().includes("#/dialog"));
      if (!found) throw new Error("Nobody is asked");
      return found;
    });
    await dialog.getByText("这里有尚未保存的内容").waitFor();
    await hasKeys(dialog);
    return dialog;
  };
  await question();
  await press("Escape");
  await hasKeys(history);
  expect((await theWindow("消息管理器")).title).toBe("消息管理器");
  await clickLast((await question()).getByRole("button", { name: "放弃内容" }));
  expect(await app.ended()).toBe(0);
});

test("a maximised window is so again after the next start, and then gets its former size back", async () => {
  const { app, page } = await signedIn();
  const boundsOf = async () => (await theWindow("Kelvo")).bounds;
  const isMaximised = (page: Page) => page.evaluate(() => ipcInvoke("invoke_main_window", "isMaximized"));
  const kept = () => page.evaluate(() => ipcInvoke("get_global_attribute", "homeWinBounds"));
  await page.evaluate(() => void ipcInvoke("invoke_main_window", { setSize: [1100, 750] }));
  await eventually(async () => expect(await kept()).toMatchObject({ width: 1100, height: 750 }));
  const before = await boundsOf();

  await page.getByRole("button", { name: "最大化" }).last().click();
  await eventually(async () => expect(await kept()).toMatchObject({ unmaximized: before }));
  await press("Control+q");
  await app.ended();

  const next = (await startApp({ dataDir: app.dataDir })).mainPage();
  await conversationsShow(next);
  await eventually(async () => expect(await isMaximised(next)).toBe(true));
  await next.getByRole("button", { name: "还原" }).last().click();
  await eventually(async () => expect(await boundsOf()).toEqual(before));
});
