import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { clickLast, organisationIn, startApp } from "./app.ts";
import { createGroup, recordOf } from "./chatting.ts";
import { hasKeys, open, pageOf, theWindow, titles } from "./childWindows.ts";
import { askToClose, forgetSizeHints, listWindows } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { onlyPageIn } from "./foreignPages.ts";
import { click, hold, press } from "./input.ts";
import { button, conversationsShow, dialogPage, openSettings, signIn, signOut } from "./signIn.ts";
import { signedIn, signedInBeside } from "./situations.ts";

test("closing the main window always does what the settings say", async () => {
  const { app, page } = await signedIn();
  const [window] = await listWindows();
  const isMinimised = () => page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"));
  for (const close of [() => askToClose(window!.id), () => press("Alt+F4")]) {
    await close();
    await eventually(async () => expect(await isMinimised()).toBe(true));
    await page.evaluate(() => void ipcInvoke("invoke_main_window", "present"));
    await eventually(async () => expect(await isMinimised()).toBe(false));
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

test("an unpublished group notice is restored after quitting", async () => {
  const { app, page: main } = await signedIn();
  const id = await createGroup(main, "割接");
  await open(main, "showPublicBoard", { type: "edit", noticeConversation: await recordOf(main, id) });
  const page = await pageOf(app, "群公告");
  await page.locator("textarea:focus").waitFor();
  await hasKeys(page);
  await press(..."tonight");
  await page.waitForFunction(() => document.querySelector("textarea")?.value === "tonight");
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
  await clickLast(again.getByRole("button", { name: "退出" }));
  await eventually(async () => expect((await listWindows()).map(({ title }) => title)).not.toContain("群公告"));
});

test("what somebody writes in a document right before quitting is kept to the last letter", async () => {
  const { app, page } = await signedIn();
  await ask(page, "cabora/createNotaro");
  const document = onlyPageIn(await pageOf(app, "未命名文档"));
  await eventually(async () => {
    const place = await document.read(`(({ x, y }) => [screenX + x + 9, screenY + outerHeight - innerHeight + y + 9])(
      document.querySelector("textarea").getBoundingClientRect())`);
    const [x, y] = place as [number, number];
    await click({ x, y });
    expect(await document.read(`String(document.activeElement.matches("textarea") && document.hasFocus())`)).toBe(
      "true",
    );
  });
  const text = "until the very last letter";
  await press(...text, "Control+q");
  expect(await app.ended()).toBe(0);
  const stored = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(() => stored.close());
  expect(stored.rows`SELECT text FROM unsaved_texts`).toEqual([{ text }]);
});

test("quitting and signing out ask first if written text would be lost, and can be cancelled", async () => {
  const { app, page } = await signedIn();
  await page.getByRole("option", { name: "平台迁移专项组" }).click();
  await page.getByRole("complementary", { name: "群成员" }).getByRole("treeitem", { name: "周若彤" }).click();
  const card = page.getByRole("dialog", { name: "周若彤" });
  await card.getByRole("button", { name: "添加备注和描述" }).click();
  const name = card.getByLabel("备注名");
  await name.and(page.locator(":focus")).waitFor();
  await hasKeys(page);
  await press(..."zhi");
  await eventually(async () => expect(await name.inputValue()).toContain("zhi"));
  const question = async () => {
    const dialog = await dialogPage(app);
    await dialog.getByText("这里有尚未保存的内容").waitFor();
    await hasKeys(dialog);
    return dialog;
  };

  await press("Control+q");
  await question();
  await press("Enter");
  await hasKeys(page);
  expect(await name.inputValue()).toContain("zhi");

  await signOut(page);
  await button(await question(), "放弃内容").click();
  await page.locator("#accountInput").waitFor();
  await hasKeys(page);
  await press("Control+q"); // nothing is left to ask about
  expect(await app.ended()).toBe(0);
});

test("when a session ends, all windows are closed before the sign-in shows", async () => {
  const { page } = await signedIn();
  await openSettings(page);
  await ask(page, "debug/disturb", { command: "profile/clearAccountInfo", delayMs: 3000 });
  await ask(page, "debug/pushEvent", { eventName: "profile/logoutOkEnd", eventData: { reason: 0 } });
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
  expect(page.url()).toContain("#/home"); // its data is still being removed
  expect(await page.getByRole("navigation").count()).toBe(0);
  await page.locator("#accountInput").waitFor();
});

test("holding the keys that quit does not close the client whose window comes next", async () => {
  const { app, page } = await signedIn();
  const other = await signedInBeside(app, "chenzhiyuan");
  await hasKeys(other.page);
  const ended = other.app.ended();
  await hold("Control+q");
  expect(await ended).toBe(0);
  await hasKeys(page);
});

test("a maximised window is restored as such after hiding, sign-in and start, and keeps its former size", async () => {
  const { app, page } = await signedIn();
  const boundsOf = async () => (await theWindow("Kelvo")).bounds;
  const kept = () => page.evaluate(() => ipcInvoke("get_global_attribute", "homeWinBounds"));
  await page.evaluate(() => void ipcInvoke("invoke_main_window", { setSize: [1100, 750] }));
  await eventually(async () => expect(await kept()).toMatchObject({ width: 1100, height: 750 }));
  const before = await boundsOf();
  const maximise = async () => {
    await button(page, "最大化").last().click();
    await eventually(async () => expect(await kept()).toMatchObject({ unmaximized: before }));
  };
  const getsItsSizeBack = async (page: Page) => {
    await conversationsShow(page);
    const isMaximised = () => page.evaluate(() => ipcInvoke("invoke_main_window", "isMaximized"));
    await eventually(async () => expect(await isMaximised()).toBe(true));
    await button(page, "还原").last().click();
    await eventually(async () => expect(await boundsOf()).toEqual(before));
  };

  await maximise();
  await page.evaluate(() => ipcInvoke("invoke_main_window", "hide")); // as into the tray
  await page.evaluate(() => ipcInvoke("invoke_main_window", "show"));
  await getsItsSizeBack(page);

  await maximise();
  await signOut(page);
  await page.locator("#accountInput").waitFor();
  await forgetSizeHints((await theWindow("Kelvo")).id);
  await signIn(page, "linxiaoyu");
  await getsItsSizeBack(page);

  await maximise();
  await press("Control+q");
  await app.ended();
  await getsItsSizeBack((await startApp({ dataDir: app.dataDir })).mainPage());
});
