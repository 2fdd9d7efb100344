import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { startApp } from "./app.ts";
import { CHEN, distanceToEnd, field, listOf, messages, openChat, TOGETHER, tell, ZHOU } from "./chatting.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signIn } from "./signIn.ts";
import { atSignIn, signedIn } from "./situations.ts";

const PROJECT = "R:10000000000000000000" as ConversationId;
const LUNCH = "R:10000000000000000004" as ConversationId;
const MEETINGS = "Y:10085" as ConversationId;

const title = (page: Page) => page.getByRole("heading", { level: 1 });
const showsChat = (page: Page, name: string) => title(page).filter({ hasText: name }).waitFor();
const openRow = (page: Page) => page.getByRole("option", { selected: true });
const conversationList = (page: Page) => page.getByRole("listbox", { name: "会话列表" });
const memberBar = (page: Page) => page.getByRole("complementary", { name: "群成员" });
const widthOf = async (part: Locator) => (await part.boundingBox())!.width;

async function resize(page: Page, width: number) {
  await page.evaluate((width) => ipcInvoke("invoke_current_window", { setBounds: [{ width, height: 800 }] }), width);
  await page.waitForFunction((width) => innerWidth === width, width);
}

async function drag(page: Page, border: Locator, by: { x?: number; y?: number }) {
  const { x, y, width, height } = (await border.boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + (by.x ?? 0), y + height / 2 + (by.y ?? 0), { steps: 3 });
  await page.mouse.up();
}

async function isInSight(row: Locator) {
  const box = await row.boundingBox();
  return box !== null && box.y >= 0 && box.y + box.height <= (await row.page().evaluate(() => innerHeight)) + 1;
}

test("borders between panes can be dragged within limits, keep their place and adapt to a narrower window", async () => {
  const { app, page } = await signedIn();
  await resize(page, 1460);
  await openChat(page, PROJECT);
  await messages(page).first().waitFor();
  const border = (at: number) => page.locator("hr[aria-orientation]").nth(at);
  const height = (await listOf(page).boundingBox())!.height;

  await drag(page, border(0), { x: -100 });
  expect(await widthOf(conversationList(page))).toBe(250);
  await drag(page, border(0), { x: 400 });
  expect(await widthOf(conversationList(page))).toBe(428);
  await drag(page, border(1), { y: -100 });
  expect((await listOf(page).boundingBox())!.height).toBe(height - 100);
  await eventually(async () => expect(await distanceToEnd(page)).toBeLessThan(1));
  await drag(page, border(2), { x: -200 });
  expect(await widthOf(memberBar(page))).toBe(200);
  await drag(page, border(2), { x: 150 });
  expect(await widthOf(memberBar(page))).toBe(140);

  await resize(page, 1100);
  await eventually(async () => expect(await widthOf(conversationList(page))).toBe(286));

  await app.quit();
  const again = (await startApp({ dataDir: app.dataDir })).mainPage();
  await openChat(again, PROJECT);
  await eventually(async () => expect(await widthOf(conversationList(again))).toBe(286));
  expect(await widthOf(memberBar(again))).toBe(140);
});

test("keys open unread conversations and both ends of the list, and remove the open one from it", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  await field(page).waitFor();
  await page.keyboard.press("Meta+Alt+ArrowUp");
  await showsChat(page, "平台迁移专项组");

  await page.keyboard.press("Alt+End");
  await eventually(async () => {
    expect(await openRow(page).getAttribute("id")).not.toBe(PROJECT);
    expect(await isInSight(openRow(page))).toBe(true);
  });
  await page.keyboard.press("Alt+Home");
  await showsChat(page, "平台迁移专项组");
  await eventually(async () => expect(await isInSight(openRow(page))).toBe(true));

  // The list has the keys after a start. What is written next still belongs to the chat.
  await page.getByRole("listbox", { name: "会话列表" }).focus();
  await page.keyboard.press("Alt+End");
  await page.keyboard.type("ok");
  await eventually(async () => expect((await field(page).innerText()).trim()).toBe("ok"));
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Delete");
  await page.keyboard.press("Alt+Home");
  await showsChat(page, "平台迁移专项组");

  await page.keyboard.press("Alt+Shift+D");
  await page.keyboard.press("Alt+D");
  await page.locator(`[id="${PROJECT}"]`).waitFor({ state: "detached" });
  expect(await callsOf(page, "conversation/removeConversation")).toEqual([{ conversationId: PROJECT }]);
});

test("notifications and search results open their chat from any tab and focus its text box", async () => {
  const { page } = await signedIn();
  await page.getByRole("navigation").getByLabel("通讯录").click();
  await tell(page, "notificationJumpToConversation", LUNCH);
  await showsChat(page, "午饭去哪吃");
  await eventually(async () => {
    const { data } = await ask(page, "conversation/getConversationUnreadCount", { conversationId: LUNCH });
    expect(data.unreadCount).toBe(0);
    expect(await callsOf(page, "conversation/checkConversationLeaveMember")).toEqual([{ conversationId: LUNCH }]);
  });

  await listOf(page).focus();
  await openChat(page, LUNCH);
  await page.keyboard.type("ok");
  await eventually(async () => expect(await field(page).innerText()).toContain("ok"));

  const search = (found: object) => page.evaluate((found) => ipcSend("resetCurrentConversation", found), found);
  await search({ err: 1, msg: "没有这个会话" });
  await page.getByText("没有这个会话").waitFor();
  await search({ userId: "20000009" });
  await showsChat(page, "唐雨桐");
  await eventually(async () => {
    expect(await isInSight(openRow(page))).toBe(true);
    expect(await callsOf(page, "conversation/AddUserFreqByConversation")).toEqual([
      { userId: "20000009", sourceType: 0 },
    ]);
  });
});

test("a chat that needs a permission opens only once it is given, and not if another was chosen since", async () => {
  const { page } = await signedIn();
  const command = "profile/canUseVoipMeeting";
  const search = () => tell(page, "historyJumpToConversation", { conversationId: MEETINGS });
  await openChat(page, TOGETHER);
  await ask(page, "debug/disturb", { command, code: 1, times: 1 });
  await search();
  await page.getByRole("button", { name: "确定" }).click();
  expect(await title(page).innerText()).toContain("陈志远");

  await ask(page, "debug/disturb", { command, delayMs: 1500, times: 1 });
  await search();
  await eventually(async () => expect(await callsOf(page, command)).toHaveLength(2));
  await openChat(page, PROJECT);
  await page.waitForTimeout(2000);
  expect(await title(page).innerText()).toBe("平台迁移专项组");

  await search();
  await showsChat(page, "会议");

  const [outside] = (await ask(page, "conversation/getConversations", { filterType: "outerActive" })).data
    .conversations;
  await tell(page, "historyJumpToConversation", outside!);
  await page.getByRole("listbox", { name: "外部聊天" }).getByRole("option", { selected: true }).waitFor();
  await tell(page, "notificationJumpToConversation", TOGETHER);
  await conversationList(page).getByRole("option", { selected: true }).waitFor();
});

test("late answers never show a group's members beside the next group", async () => {
  const { page } = await signedIn();
  const command = "profile/getGroupMembersDisplayInfo";
  const countOf = async (conversationId: ConversationId) =>
    (await ask(page, command, { conversationId })).data.users.length;
  const [many, few] = [await countOf(PROJECT), await countOf(LUNCH)];
  expect(many).not.toBe(few);
  const asked = (await callsOf(page, command)).length;
  await ask(page, "debug/disturb", { command, delayMs: 1500, times: 1 });
  await openChat(page, PROJECT);
  await eventually(async () => expect((await callsOf(page, command)).length).toBeGreaterThan(asked));
  await openChat(page, LUNCH);
  const shown = memberBar(page).getByRole("treeitem");
  await eventually(async () => expect(await shown.count()).toBe(few));
  await page.waitForTimeout(2000);
  expect(await shown.count()).toBe(few);
});

test("the chat of an application in the folder has a button that leads back to the folder", async () => {
  const { page } = await signedIn();
  await openChat(page, "HIDDEN_APP_CONVERGE");
  const folder = page.getByRole("listbox", { name: "应用提醒" });
  await folder.getByRole("option").first().click();
  await messages(page).first().waitFor();
  await page.getByRole("button", { name: "返回" }).click();
  await folder.waitFor();
});

test("a break is shown above the list until it ends", async () => {
  const { page } = await signedIn();
  await ask(page, "profile/rest", { state: "restShort" });
  const notice = page.getByRole("status").filter({ hasText: "休息中" });
  await notice.getByRole("button", { name: "结束休息" }).click();
  await notice.waitFor({ state: "detached" });
  expect((await ask(page, "profile/isResting")).data.isResting).toBe(false);
});

test("people who have not authorised the cloud service see a notice until they close it", async () => {
  const { page } = await atSignIn();
  await ask(page, "debug/disturb", { command: "profile/isSaasServiceLogin", code: 1 });
  await signIn(page, "linxiaoyu");
  const notice = page.getByRole("status").filter({ hasText: "授权以使用" });
  await notice.getByRole("button", { name: "关闭" }).click();
  await notice.waitFor({ state: "detached" });
  await eventually(async () => {
    const settings = await page.evaluate(() => ipcInvoke("read_user_setting"));
    expect(settings[settings.lastLoginUserId!]?.isCloudUpdateTipsShow).toBe(true);
  });
});

test("nobody is shown as offline before the engine has answered", async () => {
  const { page } = await signedIn();
  await ask(page, "debug/disturb", { command: "conversation/queryUsersOnlineStatus", silent: true, times: 1 });
  await openChat(page, PROJECT);
  const states = (name: string) => memberBar(page).getByRole("img", { name });
  await memberBar(page).getByText("陈志远").waitFor();
  await eventually(async () =>
    expect(await callsOf(page, "conversation/queryUsersOnlineStatus")).toMatchObject([
      { userIds: expect.arrayContaining([CHEN, ZHOU]) },
    ]),
  );
  expect(await states("离线").count()).toBe(0);

  const eventData = { usersStatus: [{ [CHEN]: 1 }, { [ZHOU]: 2 }] };
  await ask(page, "debug/pushEvent", { eventName: "users/onlineStatusChange", eventData });
  await states("离线").waitFor();
  expect(await states("在线").count()).toBe(2);
});
