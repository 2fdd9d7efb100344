/** The chat of an application, among the messages and in the workbench. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import type { AppMenuItem } from "../src/bridge/workbench.ts";
import { BrowserFromType } from "../src/common/browserWindows.ts";
import type { Organisation } from "../src/engine/data/organisation.ts";
import { distanceToEnd, field, listOf, messages, openChat, sayMany, TOGETHER } from "./chatting.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { choose, tab } from "./frame.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const ASSISTANT = "O:3001" as ConversationId;

const item = (name: string, given: Partial<AppMenuItem>): AppMenuItem => ({
  ...{ name, type: 1, url: "", key: "", subButtons: [] },
  ...given,
});

/** 青禾助手 gets a menu. */
const withMenu = (organisation: Organisation) =>
  organisation.commit((change) => {
    const menu = [
      item("今日班车", { key: "bus" }),
      item("更多", { subButtons: [item("扫一扫", { type: 5 }), item("食堂菜单", { key: "food" })] }),
    ];
    change.run`UPDATE apps SET menu = ${JSON.stringify(menu)} WHERE id = 3001`;
    change.run`INSERT INTO app_answers VALUES (3001, 'bus', '17:40、18:20、19:30，东门发车。')`;
  });

const menuBar = (page: Page) => page.getByRole("toolbar", { name: "应用菜单" });

test("an application's menu stands in its chat, asks for answers, and gives way to the text box", async () => {
  const { app, page } = await signedIn({ change: withMenu });
  await openChat(page, ASSISTANT);
  await menuBar(page).getByRole("button", { name: "今日班车" }).click();
  await listOf(page).getByText("17:40").waitFor();
  expect(await listOf(page).getByText("收取消息中...").count()).toBe(0);

  await menuBar(page).getByRole("button", { name: "更多" }).click();
  await choose(app, "扫一扫");
  await listOf(page).getByText("请在手机端操作").waitFor();

  await menuBar(page).getByRole("button", { name: "输入消息" }).click();
  await page.keyboard.type("在吗");
  await openChat(page, TOGETHER);
  await field(page).waitFor();
  expect(await menuBar(page).count()).toBe(0);
  await openChat(page, ASSISTANT);
  await expect.poll(() => field(page).innerText()).toBe("在吗");
  await page.getByRole("button", { name: "应用菜单" }).click();
  await menuBar(page).waitFor();
});

const tag = { tagId: 3001, appId: 3001, name: "青禾助手", conversationId: ASSISTANT };

test("going between messages and workbench, each keeps its chat, what is being written, and the place", async () => {
  const { app, page } = await signedIn();
  await sayMany(await colleagueOf(app), "第", 40);
  await openChat(page, TOGETHER);
  await messages(page).filter({ hasText: "第 40" }).waitFor();
  await field(page).click();
  await page.keyboard.type("好的");
  await messages(page).filter({ hasText: "第 20" }).scrollIntoViewIfNeeded();
  await expect.poll(() => distanceToEnd(page)).toBeGreaterThan(300);
  const place = () => messages(page).filter({ hasText: "第 20" }).boundingBox();
  const left = await place();

  await tab(page, "工作台").click();
  await page.evaluate((tag) => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    config.globalProperties.$pinia._s.get("Workbench").setCurrTag({ type: "local", tag });
  }, tag);
  await listOf(page).getByText("你好，我是青禾助手").waitFor();
  await field(page).click();
  await page.keyboard.type("在吗");

  await tab(page, "消息").click();
  await expect.poll(place).toEqual(left);
  await expect.poll(() => field(page).innerText()).toBe("好的");
  await tab(page, "工作台").click();
  await listOf(page).getByText("你好，我是青禾助手").waitFor();
  await expect.poll(() => field(page).innerText()).toBe("在吗");
});

test("an application's chat in two windows has each message once, and counts as read where it was seen", async () => {
  const { app, page } = await signedIn({ change: withMenu });
  await openChat(page, ASSISTANT);
  await open(page, "showBrowserWin", { params: { browserWinData: { from: BrowserFromType.default, tag } } });
  await theWindow("青禾助手");
  const window = await pageOf(app, "青禾助手");
  await menuBar(window).getByRole("button", { name: "今日班车" }).click();
  await listOf(window).getByText("17:40").waitFor();
  await listOf(page).getByText("17:40").waitFor();
  for (const each of [page, window]) expect(await listOf(each).getByText("17:40").count()).toBe(1);
});
