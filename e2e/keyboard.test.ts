/** Signing in, writing and calling with nothing but the display's own keyboard. */
import { execFileSync } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import type { Locator } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { startApp, WITH_RESERVE } from "./app.ts";
import { createGroup, listOf, messages, openChat, TOGETHER, tell } from "./chatting.ts";
import { hasKeys, open, openHistory, theWindow } from "./childWindows.ts";
import { isMenuShown } from "./desktop.ts";
import { onScreen } from "./dragTo.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf, tab } from "./frame.ts";
import { click, movePointer, press } from "./input.ts";
import { button, conversationsShow, DOMAIN, dialogPage, openSettings, PASSWORD, signIn } from "./signIn.ts";
import { atSignIn, signedIn } from "./situations.ts";
import { boxOf, bubbles, lastTexts, rowOf, textIn } from "./writing.ts";

async function hasFocus(element: Locator): Promise<void> {
  await eventually(async () => expect(await element.evaluate((own) => own.matches(":focus")), `${element}`).toBe(true));
  await hasKeys(element.page());
}

/** Presses the key until the element has the focus. */
async function goTo(element: Locator, key: string): Promise<void> {
  const page = element.page();
  for (let steps = 0; !(await element.evaluate((own) => own === document.activeElement)); steps++) {
    expect(steps, "stops on the way").toBeLessThan(20);
    const before = await page.evaluateHandle(() => document.activeElement);
    await press(key);
    await page.waitForFunction((before) => document.activeElement !== before, before);
  }
}

test("signing in, opening a chat, writing, signing out and quitting work by keyboard", async () => {
  const app = await startApp(WITH_RESERVE);
  const page = app.mainPage();
  const [account, password] = [page.locator("#accountInput"), page.locator("#pwdInput")];
  const chats = page.getByRole("listbox", { name: "会话列表" });
  async function signIn() {
    await hasFocus(password);
    await press(...PASSWORD, "Enter");
    await conversationsShow(page);
  }
  await hasFocus(page.getByLabel("组织机构域"));
  await press(...DOMAIN, "Enter");
  await hasFocus(account);
  await press(..."linxiaoyu", "Enter");
  await signIn();

  await hasFocus(chats);
  await press("ArrowDown");
  await bubbles(page).first().waitFor();
  await press("Enter");
  await hasFocus(boxOf(page));
  await press(..."hi", "Enter", ..."so");
  await eventually(async () => expect([await lastTexts(page, 1), await textIn(page)]).toEqual([["hi"], "so"]));

  await goTo(listOf(page), "Shift+Tab");
  await press("Enter");
  await hasFocus(boxOf(page));

  const faces = page.getByRole("listbox", { name: "表情" });
  await goTo(button(page, "表情"), "Shift+Tab");
  await press("Enter");
  await hasFocus(faces);
  await press("Escape");
  await hasFocus(button(page, "表情"));
  await press("Enter");
  await hasFocus(faces);
  await press("ArrowRight", "Enter");
  await boxOf(page).locator("img").waitFor();
  await hasFocus(boxOf(page));

  // Once through the whole window. In the text box the Tab key moves the focus as well.
  await goTo(button(page, "表情"), "Shift+Tab");
  await goTo(chats, "Tab");
  expect(await boxOf(page).textContent()).not.toMatch(/[ \u00a0]/);

  // The sign-in page appears below the dialog with the reason.
  await ask(page, "debug/pushEvent", { eventName: "profile/logoutOkEnd", eventData: { reason: 1 } });
  const reason = await dialogPage(app);
  await hasKeys(reason);
  await goTo(button(reason, "确定"), "Tab"); // it came unasked, so its button does not have the keys yet
  await password.waitFor({ state: "attached" });
  // The page is ready before its window gets the keyboard focus.
  await eventually(async () => {
    await press("Enter");
    expect(await page.locator(":modal").count()).toBe(0);
  });
  await signIn();
  await rowOf(page, "平台迁移专项组").getByText("[草稿] so").waitFor();

  await goTo(button(page, "消息").and(page.locator("nav *")), "Tab");
  const settings = await openSettings(page);
  await goTo(button(settings, "退出登录"), "Tab");
  await press("Enter");
  await settings.getByText("确认退出登录").waitFor();
  await press("Enter");
  await hasFocus(password);
  await press("Control+q");
  expect(await app.ended()).toBe(0);
});

test("after a return to the window, an element that was only clicked has no focus ring", async () => {
  const { app, page } = await signedIn();
  // The test library makes pages believe that they always have the focus, so this is turned off.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  await openChat(page, TOGETHER);
  await hasFocus(boxOf(page));
  await press(..."hi");
  await eventually(async () => expect(await textIn(page)).toBe("hi"));
  await click(await onScreen(bubbles(page).last()), 3);
  await eventually(async () => expect(await isMenuShown()).toBe(true));
  await press("Escape");
  await eventually(async () => expect(await isMenuShown()).toBe(false));
  await press("Escape");
  const mainWindow = (operation: "isMinimized" | "focus") =>
    page.evaluate((operation) => ipcInvoke("invoke_main_window", operation), operation);
  await eventually(async () => expect(await mainWindow("isMinimized")).toBe(true));
  await page.waitForFunction(() => !document.hasFocus());

  await mainWindow("focus");
  await page.waitForFunction(() => document.hasFocus() && document.querySelector(":focus"));
  expect(await page.locator(":focus-visible:not([contenteditable])").count()).toBe(0);
  await app.quit();
});

test("Enter in a dialog that was clicked beside its buttons answers it, and leaves the text box below as it is", async () => {
  const { app, page } = await signedIn();
  await rowOf(page, "午饭去哪吃").click();
  await hasFocus(boxOf(page));
  await press("a");
  await rowOf(page, "午饭去哪吃").click({ button: "right" });
  await choose(app, "清空聊天记录");
  await page.getByRole("dialog").getByText("是否清空").click();
  await press("Enter");
  await hasFocus(boxOf(page));
  await press("b");
  await eventually(async () => expect(await textIn(page)).toBe("ab"));
});

test("a dialog that comes unasked leaves the keys to the window in which somebody may be writing", async () => {
  const { page } = await signedIn();
  const focused = () => page.evaluate(() => ipcInvoke("get_cur_window"));
  const other = await open(page, "showSettingWin");
  await eventually(async () => expect(await focused()).toBe(other));
  await tell(page, "droppedFromCall", { roomId: "1", isVideo: false });
  await page.getByText("连接中断，通话已结束。").waitFor();
  await sleep(500);
  expect(await focused()).toBe(other);
});

test("whoever writes on when a call is lost, or an answer comes late, answers no dialog", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  const writesOn = async (text: string) => {
    const dialog = page.getByRole("dialog").filter({ hasText: text });
    await dialog.waitFor();
    await press(..." the report", "Enter");
    expect(await dialog.isVisible()).toBe(true);
    await press("Escape");
    await dialog.waitFor({ state: "detached" });
  };
  const late = { command: "message/checkCanSendMessage", code: 1, delayMs: 2000, times: 1 } as const;
  await ask(page, "debug/disturb", late);
  await button(page, "语音通话").click();
  await boxOf(page).click();
  await press("a");
  await writesOn("呼叫失败");
  await press("b");
  await tell(page, "droppedFromCall", { roomId: "1", isVideo: false });
  await writesOn("连接中断，通话已结束。");
  expect(await textIn(page)).toBe("ab");
});

test("undo works word by word; Tab leaves the empty text box, and Alt+H opens the history", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  await hasFocus(boxOf(page));
  const shows = (text: string) => eventually(async () => expect(await textIn(page)).toBe(text));
  await press(..."good morning all");
  await shows("good morning all");
  await press("Control+z");
  await shows("good morning");
  await press("Control+z", "Control+z");
  await shows("");
  await press("Control+y", "Control+y", "Control+y");
  await shows("good morning all");
  // Text that was deleted just after it was written can be restored.
  await press("Control+a", "Backspace");
  await shows("");
  await press("Control+z");
  await shows("good morning all");

  await press("Enter");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["good morning all"]));
  await press("Tab");
  await hasFocus(button(page, "发送"));
  expect(await boxOf(page).textContent()).not.toMatch(/[ \u00a0]/);

  const history = page.getByRole("complementary", { name: "消息记录" });
  await press("Alt+h");
  await hasFocus(history.getByRole("combobox"));
  await press(..."all", "Escape", "Escape"); // closes the list of suggestions, then clears the search
  await eventually(async () => expect(await history.getByRole("combobox").inputValue()).toBe(""));
  await press("Escape");
  await history.waitFor({ state: "detached" });
  await hasFocus(boxOf(page));
});

test("the browser's keys for zooming, printing and reloading do nothing, with any keyboard layout", async () => {
  const { page } = await signedIn();
  const setLayout = (...options: string[]) => void execFileSync("setxkbmap", options);
  onTestFinished(() => setLayout("us", "-option", ""));
  setLayout("us,ru", "-option", "grp:menu_toggle");
  await openChat(page, TOGETHER);
  await hasFocus(boxOf(page));
  const scale = () => page.evaluate(() => devicePixelRatio);
  const usual = await scale();
  await press("Control+n");
  const search = page.getByRole("dialog").locator("input:focus");
  await search.waitFor();
  await press("Control+Shift+=", "a");
  await eventually(async () => expect(await search.inputValue()).toBe("a"));
  expect(await scale()).toBe(usual);
  await press("Escape", "Escape");
  await hasFocus(boxOf(page));

  await press("NextLayout", "Control+p", "Control+r", "Control+Shift+=", "b");
  await eventually(async () => expect(await textIn(page)).toBe("и"));
  expect(await scale()).toBe(usual);
  await press("Control+,");
  await theWindow("设置");
});

test("Ctrl+Tab changes the tab in both directions, and each tab gets the focus at once", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  const [first, second] = ["会议室预订", "考勤打卡"].map((name) => page.getByTitle(name).first()) as [Locator, Locator];
  const directory = page.getByRole("tree", { name: "通讯录" });
  await hasFocus(boxOf(page));
  await press("Control+Shift+Tab");
  await hasFocus(first);
  await press("ArrowRight");
  await hasFocus(second);
  await press("Control+Shift+Tab");
  await hasFocus(directory);
  await directory.getByRole("treeitem").first().waitFor();
  await press("ArrowDown");
  await directory.getByRole("treeitem", { selected: true }).waitFor();
  await press("F6"); // the key that leads back to the text box
  await hasFocus(boxOf(page));
  await press("Control+Tab");
  await hasFocus(directory);
  await press("Control+Tab");
  await hasFocus(second);
  await press("Control+Tab");
  await hasFocus(boxOf(page));

  await tab(page, "通讯录").click();
  await hasFocus(directory);
  await tab(page, "消息").click();
  await hasFocus(boxOf(page));
});

test("a workbench that opens before its applications are loaded gets the focus when they are", async () => {
  const { page } = await atSignIn();
  const command = "workbench/getWorkbenchApps";
  await ask(page, "debug/disturb", { command, code: 1 });
  await signIn(page, "linxiaoyu");
  await conversationsShow(page);
  await hasKeys(page);
  await press("Control+Shift+Tab");
  await page.getByRole("region", { name: "工作台" }).waitFor();
  await ask(page, "debug/disturb", { command });
  await ask(page, "debug/pushEvent", { eventName: "workbench/appChange", eventData: {} });
  await hasFocus(page.getByTitle("会议室预订").first());
});

test("in the message manager, Ctrl+F focuses the search and Ctrl+, opens the settings", async () => {
  const { app } = await signedIn();
  const page = await openHistory(app);
  const field = page.getByRole("combobox", { name: "搜索" });
  await hasFocus(field);
  await hasKeys(page);
  await press("Tab", "Tab");
  await field.and(page.locator(":not(:focus)")).waitFor();
  await press("Control+f");
  await hasFocus(field);
  await press("Control+,");
  await theWindow("设置");
});

test("the Tab key closes the list of readers, and Escape a card under the pointer", async () => {
  const { page } = await signedIn();
  const conversationId = await createGroup(page, "回执");
  await openChat(page, conversationId);
  const texts = [{ type: "text" as const, content: "请大家确认" }];
  await ask(page, "message/sendMessage", { conversationId, texts, isNeedConfirm: true });
  const mark = messages(page).getByRole("button", { name: "未读" });
  await mark.focus();
  await press("Enter");
  const readers = page.getByRole("dialog");
  await hasFocus(readers.getByRole("tab", { selected: true }));
  await goTo(readers.getByRole("button").last(), "Tab");
  await press("Tab");
  await readers.waitFor({ state: "detached" });

  await boxOf(page).click();
  await movePointer(await onScreen(page.getByRole("treeitem", { name: "陈志远" })));
  const card = page.getByRole("dialog", { name: "陈志远" });
  await card.waitFor();
  await hasFocus(boxOf(page));
  await press("Escape");
  await card.waitFor({ state: "detached" });
});

test("messages are one stop of the Tab key; arrow keys reach each one, its menu and its buttons", async () => {
  const { app, page } = await signedIn();
  await openChat(page, "R:10000000000000000000");
  await hasFocus(boxOf(page));
  const isInList = () => listOf(page).evaluate((list) => list.contains(document.activeElement));
  await press("Shift+Tab");
  await hasFocus(button(page, "表情"));
  await press("ArrowRight");
  await hasFocus(button(page, "图片"));
  await press("Shift+Tab");
  await hasFocus(listOf(page));
  await press("Shift+Tab");
  await eventually(async () => expect(await isInList()).toBe(false));
  await press("Tab");
  await hasFocus(listOf(page));

  const minutes = messages(page).filter({ hasText: "第 12 次例会纪要" });
  const card = minutes.getByRole("button", { name: "第 12 次例会纪要" });
  const isPicked = (message: Locator) =>
    eventually(async () => expect(await message.locator("[data-card]").getAttribute("class")).toContain("picked"));
  await press("ArrowUp");
  await isPicked(messages(page).last());
  await press("ContextMenu");
  await (await menuOf(app)).getByRole("menuitem", { name: "复制" }).waitFor();
  await press("Escape");
  await eventually(async () => expect(await isMenuShown()).toBe(false)); // until it has closed, the menu gets all keys
  await press("ArrowUp", "ArrowUp");
  await isPicked(minutes);
  // What a screen reader says, which sees no colours.
  const said = await listOf(page).getAttribute("aria-activedescendant");
  expect(await page.getByRole("article", { name: "第 12 次例会纪要" }).getAttribute("id")).toBe(said);
  await press("Tab");
  await hasFocus(card);
  await press("Tab");
  await eventually(async () => expect(await isInList()).toBe(false));
  await press("Shift+Tab");
  await hasFocus(listOf(page));

  await press("ContextMenu");
  await (await menuOf(app)).getByRole("menuitem", { name: "多选" }).click();
  await hasFocus(page.getByRole("toolbar", { name: "多选" }));
  await press("Shift+Tab", "ArrowUp", " ");
  const ticked = messages(page).filter({ has: page.getByRole("checkbox", { checked: true }) });
  await eventually(async () => expect(await ticked.count()).toBe(2));
  await press("ArrowUp", " ");
  await eventually(async () => expect(await ticked.count()).toBe(3));
  await press("Escape");
  await hasFocus(boxOf(page));
});

test("whoever closes an application by keys goes on among the others", async () => {
  const { page } = await signedIn();
  await hasKeys(page);
  const [first, second] = ["会议室预订", "考勤打卡"].map((name) => page.getByTitle(name).first()) as [Locator, Locator];
  await press("Control+Shift+Tab");
  await hasFocus(first);
  await press("Enter");
  const application = page.getByRole("tab", { name: "会议室预订" });
  await application.waitFor();
  await press("Control+w");
  await application.waitFor({ state: "detached" });
  await hasFocus(first);
  await press("ArrowRight");
  await hasFocus(second);

  // Also when the application itself had the focus.
  const meetings = button(page, "会议");
  await meetings.focus();
  await press("Enter");
  const booking = page.getByRole("button", { name: "预约会议" });
  await booking.focus();
  await press("Control+w");
  await booking.waitFor({ state: "detached" });
  await hasFocus(meetings);
});
