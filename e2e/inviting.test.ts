import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { pressLast } from "./app.ts";
import { CHEN, createGroup, LIN, openChat, TOGETHER } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { rowOf } from "./writing.ts";

const MADE = "conversation/createConversation";
const GROUP = "林晓雨、陈志远、周若彤";

const [XU, SHEN, JI] = ["20000005", "20000006", "20000055"] as [typeof LIN, typeof LIN, typeof LIN];
const ADD = "conversation/addConversationMembers";

const searchField = (page: Page) => page.getByRole("combobox", { name: "搜索" });
const picked = (page: Page) => page.getByRole("listbox", { name: "已选择的联系人" }).getByRole("option");

test("typing two names and pressing Enter creates one group with both people", async () => {
  const { app, page } = await signedIn();
  const chen = await signedInBeside(app, "chenzhiyuan");
  const zhou = await signedInBeside(app, "zhouruotong");
  await searchField(page).fill("陈志远 周若彤");
  await searchField(page).press("Enter");
  await searchField(page).press("Enter");
  await page.getByRole("heading", { name: GROUP }).waitFor();
  await expect.poll(() => searchField(page).inputValue()).toBe("");
  expect(await callsOf(page, MADE)).toHaveLength(1);
  await rowOf(chen.page, GROUP).filter({ hasText: "加入了群聊" }).waitFor();
  await rowOf(zhou.page, GROUP).filter({ hasText: "加入了群聊" }).waitFor();
});

test("a known and an unknown name open the picker, with the person selected and the unknown name typed in", async () => {
  const { page } = await signedIn();
  await searchField(page).fill("陈志远，沈嘉");
  await searchField(page).press("Enter");
  const picker = page.getByRole("dialog", { name: "发起群聊" });
  await picked(page).filter({ hasText: "陈志远" }).waitFor();
  const words = picker.getByRole("combobox", { name: "搜索" });
  expect(await words.inputValue()).toBe("沈嘉");
  await picker.getByRole("treeitem", { name: "沈嘉树" }).click();
  await picked(page).filter({ hasText: "沈嘉树" }).waitFor();
  await picker.getByRole("button", { name: "确定" }).click();
  await page.getByRole("heading", { name: "陈志远、沈嘉树" }).waitFor();
});

const memberBar = (page: Page) => page.getByRole("complementary", { name: "群成员" });

async function pick(page: Page, name: string) {
  await page.getByRole("button", { name: "添加成员" }).click();
  const picker = page.getByRole("dialog", { name: "发起群聊" });
  await picker.getByRole("combobox", { name: "搜索" }).fill(name);
  await picker.getByRole("treeitem", { name }).first().click();
  await picked(page).filter({ hasText: name }).waitFor();
  return picker.getByRole("button", { name: "确定" });
}

test("selected people are added to the group; with people from outside, a new group is created", async () => {
  const { app, page } = await signedIn();
  const { page: his } = await signedInBeside(app, "chenzhiyuan");
  const id = await createGroup(page, "评审组");
  await openChat(page, id);
  await openChat(his, id);
  await (await pick(page, "许文博")).click();
  await memberBar(his).getByText("许文博").waitFor();

  const confirm = await pick(page, "季明轩");
  await confirm.click();
  const question = page.getByRole("dialog", { name: "需创建一个新的外部群" });
  await question.waitFor();
  await question.getByRole("button", { name: "取消" }).click();
  await question.waitFor({ state: "detached" });
  await picked(page).filter({ hasText: "季明轩" }).waitFor();
  expect(await callsOf(page, ADD)).toHaveLength(1);
  await confirm.click();
  await page.getByRole("button", { name: "创建" }).click();
  await page.getByText("外部群，含1位外部联系人").waitFor();
  await memberBar(page).getByText("季明轩").waitFor();
  await memberBar(his).getByText("群成员 · 4").waitFor();
});

test("adding people to a chat of two creates a group; else they join the chat in which they were picked", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await openChat(page, TOGETHER);
  await (await pick(page, "许文博")).click();
  await page.getByRole("heading", { name: "林晓雨、许文博、陈志远" }).waitFor();
  expect(await callsOf(page, MADE)).toEqual([{ conversationName: "", otherUserId: CHEN, userIds: [XU, LIN, CHEN] }]);

  const id = await createGroup(chen, "先开的群");
  await openChat(page, id);
  const confirm = await pick(page, "许文博");
  await page.evaluate((id) => ipcSend("resetCurrentConversation", { conversationId: id }), TOGETHER);
  await page.locator(`[role=option][id="${TOGETHER}"][aria-selected=true]`).waitFor();
  await confirm.click();
  await expect.poll(() => callsOf(page, ADD)).toEqual([{ conversationId: id, userIds: [XU] }]);
});

test("a member's invitation needs a reason and approval, and two approvals at once add the people once", async () => {
  const lin = await signedIn();
  const [chen, zhou] = await Promise.all([
    signedInBeside(lin.app, "chenzhiyuan"),
    signedInBeside(lin.app, "zhouruotong"),
  ]);
  const conversationId = await createGroup(lin.page, "要确认的群");
  await ask(lin.page, "conversation/addConversationAdmin", { conversationId, userIds: [CHEN] });
  await ask(lin.page, "conversation/openConversationAddMemberConfir", { conversationId, isOpenConfirm: true });
  for (const { page } of [lin, chen, zhou]) await openChat(page, conversationId);

  // While the window is open, another person is added.
  for (const name of ["许文博", "沈嘉树"]) {
    await (await pick(zhou.page, name)).click();
    await theWindow("提示");
  }
  const request = await pageOf(zhou.app, "提示");
  const reason = request.getByRole("textbox", { name: "群聊邀请确认" });
  await reason.fill("他负责压测");
  const command = "conversation/requestAddMemebers";
  await ask(zhou.page, "debug/disturb", { command, code: -1, times: 1 });
  await request.getByRole("button", { name: "发送" }).click();
  await request.getByRole("alert").getByText("操作失败").waitFor();
  expect(await reason.inputValue()).toBe("他负责压测");
  await ask(zhou.page, "debug/disturb", { command, delayMs: 500, times: 1 });
  await Promise.all([
    request.waitForEvent("close"),
    request.getByRole("button", { name: "发送" }).dblclick({ noWaitAfter: true }),
  ]);
  const sent = { conversationId, userIds: [XU, SHEN], reason: "他负责压测" };
  expect(await callsOf(zhou.page, command)).toEqual([sent, sent]);
  const stored = { key: "ELECTRON_inviteReason" };
  await expect.poll(async () => (await ask(zhou.page, "features/getValue", stored)).data.value).toBe("");

  const link = ({ page }: typeof lin, name: string) => page.getByRole("log").getByRole("button", { name });
  const windows: Page[] = [];
  for (const manager of [lin, chen]) {
    await link(manager, "去确认").click();
    const window = await pageOf(manager.app, "邀请详情");
    await window.getByText("想要邀请2位联系人加入群聊").waitFor();
    await window.getByText('"他负责压测"').waitFor();
    windows.push(window);
  }
  await Promise.all(
    windows.map((window) => window.getByRole("button", { name: "确认邀请" }).click({ noWaitAfter: true })),
  );
  await memberBar(zhou.page).getByText("许文博").waitFor();
  await expect.poll(() => windows.filter((window) => window.isClosed()).length).toBe(1);
  const slower = windows.find((window) => !window.isClosed())!;
  await slower.getByText("此申请已处理").waitFor();
  await slower.getByRole("button", { name: "知道了" }).click();
  expect(await slower.getByRole("button", { name: "已确认" }).isDisabled()).toBe(true);
  for (const manager of [lin, chen]) await link(manager, "已确认").waitFor();
  expect(await zhou.page.getByRole("log").getByText("许文博、沈嘉树加入了群聊").count()).toBe(1);
});

test("each approval of people from outside explains the external group first, and then opens it", async () => {
  let messengerUser = LIN;
  const { app, page } = await signedIn({
    change: (organisation) => {
      messengerUser = organisation.row<{ id: typeof LIN }>`SELECT id FROM people WHERE name = '康乐'`!.id;
      organisation.commit((change) => {
        change.run`UPDATE people SET is_real_name_verified = 0 WHERE id = ${LIN}`;
        change.run`INSERT OR IGNORE INTO outside_contacts VALUES (${JI}, ${CHEN}), (${messengerUser}, ${CHEN})`;
      });
    },
  });
  const chen = await colleagueOf(app);
  const conversationId = await createGroup(page, "内部评审");
  await openChat(page, conversationId);
  const agree = async (userId: typeof LIN) => {
    await ask(chen, "conversation/requestAddMemebers", { conversationId, userIds: [userId], reason: "" });
    await page.getByRole("log").getByRole("button", { name: "去确认" }).click();
    const window = await pageOf(app, "邀请详情");
    await window.getByText("确认后，大家会在一个外部群中").waitFor();
    await window.getByRole("button", { name: "确认邀请" }).click({ noWaitAfter: true });
    return window;
  };
  const led = async () => {
    await page.getByText("外部群，含1位外部联系人").waitFor();
    return page.getByRole("option", { selected: true }).getAttribute("id");
  };
  await agree(JI);
  const joined = await led();
  await page.getByRole("button", { name: "外部聊天" }).click();
  await openChat(page, conversationId);
  await agree(JI);
  expect(await led()).toBe(joined);

  await page.getByRole("button", { name: "外部聊天" }).click();
  await openChat(page, conversationId);
  const window = await agree(messengerUser);
  await window.getByRole("dialog", { name: "创建前需实名认证" }).waitFor();
});

test("people picked for two groups are confirmed one after the other; an inviter who was removed is told", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const groups = [await createGroup(chen, "一组"), await createGroup(chen, "二组")] as const;
  for (const conversationId of groups) {
    await ask(chen, "conversation/openConversationAddMemberConfir", { conversationId, isOpenConfirm: true });
    await openChat(page, conversationId);
    await (await pick(page, "许文博")).click();
    await page.getByRole("dialog", { name: "发起群聊" }).waitFor({ state: "detached" });
  }
  for (const conversationId of groups) {
    const request = await pageOf(app, "提示");
    await request.getByRole("textbox").fill("压测");
    const gone = request.waitForEvent("close");
    await pressLast(request, "Control+Enter");
    await gone;
    const sent = { conversationId, userIds: [XU], reason: "压测" };
    await expect.poll(() => callsOf(page, "conversation/requestAddMemebers")).toContainEqual(sent);
  }

  const confirm = await pick(page, "沈嘉树");
  await ask(chen, "conversation/removeConversationMembers", { conversationId: groups[1], userIds: [LIN] });
  await memberBar(page).waitFor({ state: "detached" });
  await confirm.click();
  await page.getByRole("dialog").getByText("你已不在该群聊中").waitFor();
});
