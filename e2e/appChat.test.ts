/** Chats with applications, in the list of conversations and in the workbench. */
import { isDeepStrictEqual } from "node:util";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import type { AppMenuItem } from "../src/bridge/workbench.ts";
import { BrowserFromType } from "../src/common/browserWindows.ts";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { organisationIn } from "./app.ts";
import {
  createGroup,
  distanceToEnd,
  field,
  LIN,
  listOf,
  messages,
  openChat,
  recordOf,
  sayMany,
  TOGETHER,
} from "./chatting.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { choose, tab } from "./frame.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const ASSISTANT = "O:3001" as ConversationId;

const item = (name: string, given: Partial<AppMenuItem>): AppMenuItem => ({
  name,
  type: 1,
  url: "",
  key: "",
  subButtons: [],
  ...given,
});

/** Gives the application 青禾助手 a menu. */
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

test("an application's chat has its menu, which gets answers and can be switched to the text box", async () => {
  const { app, page } = await signedIn({ change: withMenu });
  await openChat(page, ASSISTANT);
  await menuBar(page).getByRole("button", { name: "今日班车" }).click();
  await listOf(page).getByText("17:40").waitFor();
  expect(await listOf(page).getByText("收取消息中...").count()).toBe(0);

  await menuBar(page).getByRole("button", { name: "更多" }).click();
  await choose(app, "扫一扫");
  await listOf(page).getByText("请在手机端操作").waitFor();

  await menuBar(page).getByRole("button", { name: "切换到输入框" }).click();
  await page.keyboard.type("在吗");
  await openChat(page, TOGETHER);
  await field(page).waitFor();
  expect(await menuBar(page).count()).toBe(0);
  await openChat(page, ASSISTANT);
  await field(page).and(page.locator(":focus")).waitFor();
  expect(await field(page).innerText()).toBe("在吗");
  const use = { appId: 3001, eventType: 3, landingType: 1 };
  const reports = await callsOf(page, "workbench/reportAppEvent");
  expect(reports.filter((report) => isDeepStrictEqual(report, use))).toHaveLength(2);
  await page.getByRole("button", { name: "应用菜单" }).click();
  await menuBar(page).waitFor();

  // The application's name and picture change while its chat is open.
  const picture = () => page.locator(`[role=option][id="${ASSISTANT}"] img`).first().getAttribute("src");
  const before = await picture();
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => {
    const menu = JSON.stringify([item("常见问题", { key: "help" })]);
    change.run`UPDATE apps SET menu = ${menu}, icon = (SELECT icon FROM apps WHERE id = 3003) WHERE id = 3001`;
    change.announce("appsChanged", {});
  });
  organisation.close();
  await menuBar(page).getByRole("button", { name: "常见问题" }).waitFor();
  await expect.poll(picture).not.toBe(before);
});

const tag = { tagId: 3001, appId: 3001, name: "青禾助手", conversationId: ASSISTANT };

async function showInWorkbench(page: Page) {
  await tab(page, "工作台").click();
  await page.getByRole("button", { name: "青禾助手" }).first().click();
  await listOf(page).getByText("你好，我是青禾助手").waitFor();
}

test("the messages and the workbench each keep their open chat, draft and scroll position", async () => {
  const { app, page } = await signedIn();
  await sayMany(await colleagueOf(app), "第", 40);
  await openChat(page, TOGETHER);
  await messages(page).filter({ hasText: "第 40" }).waitFor();
  await field(page).click();
  await page.keyboard.type("好的");
  await listOf(page).hover();
  await page.mouse.wheel(0, -900);
  await expect.poll(() => distanceToEnd(page)).toBeGreaterThan(800);
  const place = () => messages(page).filter({ hasText: "第 20" }).boundingBox();
  const left = await place();

  await showInWorkbench(page);
  await field(page).click();
  await page.keyboard.type("在吗");

  await tab(page, "消息").click();
  await expect.poll(place).toEqual(left);
  await expect.poll(() => field(page).innerText()).toBe("好的");
  await tab(page, "工作台").click();
  await listOf(page).getByText("你好，我是青禾助手").waitFor();
  await expect.poll(() => field(page).innerText()).toBe("在吗");
});

test("an application's chat open in two windows has the same messages, draft and unread count in both", async () => {
  const { app, page } = await signedIn({ change: withMenu });
  const askForBus = () => ask(page, "workbench/reportAppEvent", { appId: 3001, eventType: 1, key: "bus" });
  const unread = async () =>
    (await ask(page, "conversation/getConversationUnreadCount", { conversationId: ASSISTANT })).data.unreadCount;
  await openChat(page, ASSISTANT);
  const show = (tag: object) =>
    open(page, "showBrowserWin", { params: { browserWinData: { from: BrowserFromType.default, tag } } });
  await show(tag);
  await theWindow("青禾助手");
  const window = await pageOf(app, "青禾助手");
  await menuBar(window).getByRole("button", { name: "今日班车" }).click();
  for (const each of [window, page]) await listOf(each).getByText("17:40").waitFor();
  for (const each of [window, page]) expect(await listOf(each).getByText("17:40").count()).toBe(1);

  await menuBar(window).getByRole("button", { name: "切换到输入框" }).click();
  await window.keyboard.type("明天呢");
  await expect.poll(() => field(page).innerText()).toBe("明天呢");

  // In one window the chat is hidden behind another chat, in the other behind another tab.
  await openChat(page, TOGETHER);
  await field(page).waitFor();
  await askForBus();
  await expect.poll(() => listOf(window).getByText("17:40").count()).toBe(2);
  await window.evaluate(() => ipcInvoke("invoke_current_window", { focus: [] }));
  await expect.poll(unread).toBe(0);
  await show({ tagId: 3002, appId: 3002, name: "班车通知" });
  await listOf(window).getByText("今日班车：").first().waitFor();
  await askForBus();
  await expect.poll(unread).toBe(1);
  await window.getByRole("tab", { name: "青禾助手" }).click();
  await expect.poll(() => listOf(window).getByText("17:40").count()).toBe(3);
  await expect.poll(unread).toBe(0);
});

test("whoever writes to an application goes on writing after a look at another tab of the workbench", async () => {
  const { page } = await signedIn({ change: withMenu });
  await showInWorkbench(page);
  await menuBar(page).getByRole("button", { name: "切换到输入框" }).click();
  await field(page).waitFor();
  await page.getByRole("tablist").getByRole("tab").first().click();
  await field(page).waitFor({ state: "hidden" });
  await page.getByRole("tab", { name: "青禾助手" }).click();
  await field(page).and(page.locator(":focus")).waitFor();
  expect(await menuBar(page).count()).toBe(0);
});

test("if one of three chats refuses a message forwarded from an application's chat, it is named", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const names = ["第一组", "第二组", "第三组"];
  const groups = [];
  for (const name of names) groups.push(await createGroup(chen, name));
  await showInWorkbench(page);
  await listOf(page).getByText("你好，我是青禾助手").click({ button: "right" });
  await choose(app, "转发");
  const picker = page.getByRole("dialog", { name: "选择聊天" });
  for (const name of names) await picker.getByRole("option").filter({ hasText: name }).first().click();
  await ask(chen, "conversation/removeConversationMembers", { conversationId: groups[1]!, userIds: [LIN] });
  await picker.getByRole("button", { name: "确认" }).click();
  const report = page.getByRole("dialog", { name: "提示" });
  await report.getByText("第二组").waitFor();
  expect(await report.getByText(/第[一三]组/).count()).toBe(0);
  await report.getByRole("button", { name: "我知道了" }).click();
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  for (const [at, arrived] of [true, false, true].entries()) {
    const { lastMessageId } = await recordOf(chen, groups[at]!);
    const { data } = await ask(chen, "message/getMessages", { messageIds: [lastMessageId] });
    expect(JSON.stringify(data.messages).includes("我是青禾助手")).toBe(arrived);
  }
});
