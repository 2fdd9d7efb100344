/** The main road with nothing but the display's own keyboard. */
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { startApp, WITH_RESERVE } from "./app.ts";
import { listOf, openChat, TOGETHER } from "./chatting.ts";
import { isMenuShown } from "./desktop.ts";
import { onScreen } from "./dragTo.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { button, conversationsShow, DOMAIN, dialogPage, openSettings, PASSWORD } from "./signIn.ts";
import { signedIn } from "./situations.ts";
import { boxOf, bubbles, lastTexts, rowOf, textIn } from "./writing.ts";

const hasFocus = (element: Locator) =>
  eventually(async () => expect(await element.evaluate((own) => own.matches(":focus")), `${element}`).toBe(true));

/** Presses the key until the focus is there. */
async function goTo(element: Locator, key: string): Promise<void> {
  const page = element.page();
  for (let steps = 0; !(await element.evaluate((own) => own === document.activeElement)); steps++) {
    expect(steps, "stops on the way").toBeLessThan(20);
    const before = await page.evaluateHandle(() => document.activeElement);
    await press(key);
    await page.waitForFunction((before) => document.activeElement !== before, before);
  }
}

test("sign in, open a chat, write, pass through the window, sign out and quit", async () => {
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

  await goTo(chats, "Tab");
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

  // Once round the window: the text box lets the Tab key pass.
  await goTo(button(page, "表情"), "Shift+Tab");
  await goTo(chats, "Tab");
  expect(await boxOf(page).textContent()).not.toMatch(/[ \u00a0]/);

  // The sign-in comes up under the dialog with the reason.
  await ask(page, "debug/pushEvent", { eventName: "profile/logoutOkEnd", eventData: { reason: 1 } });
  await hasFocus(button(await dialogPage(app), "确定"));
  await password.waitFor({ state: "attached" });
  // Its page is ready before the display gives its window the keys.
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

test("whoever comes back to the window finds no ring around what they have only clicked", async () => {
  const { app, page } = await signedIn();
  // Else the page never hears that its window has lost the keys.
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
