import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import { RoomFlag } from "../src/common/codes/conversation.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { type App, organisationIn, pressLast } from "./app.ts";
import { CHEN, createGroup, LIN, recordOf, ZHOU } from "./chatting.ts";
import { hasKeys, open, pageOf, titles } from "./childWindows.ts";
import { type Asker, ask, callsOf, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const [HE, XU, OUTSIDER] = ["20000004", "20000005", "20000055"] as [UserId, UserId, UserId];
const EVERYBODY = [LIN, CHEN, ZHOU, HE, XU];
const TITLE = "群管理";

async function manage(app: App, id: ConversationId): Promise<Page> {
  const conv = await recordOf(app.mainPage(), id);
  await open(app.mainPage(), "showGroupManageWin", { conv });
  const page = await pageOf(app, TITLE);
  await page.getByRole("heading", { name: conv.name }).waitFor();
  return page;
}

const partOf = (page: Page, name: string) => page.getByRole("group", { name });
const box = (page: Page, name: string) => page.getByRole("checkbox", { name });
const confirm = (page: Page, button = "确定") =>
  page.getByRole("dialog").getByRole("button", { name: button, exact: true }).click();

async function pick(page: Page, part: string, ...names: string[]) {
  await partOf(page, part).getByRole("button", { name: "添加" }).click();
  for (const name of names) await page.getByRole("treeitem", { name }).click();
  await page.getByRole("button", { name: "确定" }).click();
}

test("switched rules apply to colleagues at once, and those that they switch are shown", async () => {
  const { app, page: main } = await signedIn();
  const id = await createGroup(main, "割接", EVERYBODY);
  await ask(main, "conversation/addConversationAdmin", { conversationId: id, userIds: [CHEN] });
  const chen = await colleagueOf(app);
  const page = await manage(app, id);

  await box(page, "仅群主或管理员可管理").click();
  await eventually(async () => expect((await recordOf(chen, id)).flag & RoomFlag.fMaskMasterControl).not.toBe(0));
  await box(page, "群聊邀请确认").click();
  await confirm(page, "知道了");
  await eventually(async () => expect((await recordOf(chen, id)).flag & RoomFlag.fMaskConirmAddMember).not.toBe(0));
  await ask(chen, "conversation/changeConversationMasterControl", { conversationId: id, isMasterControl: false });
  await eventually(async () => expect(await box(page, "仅群主或管理员可管理").isChecked()).toBe(false));

  await box(page, "群聊邀请确认").click();
  await eventually(async () => expect((await recordOf(chen, id)).flag & RoomFlag.fMaskConirmAddMember).toBe(0));
  await box(page, "群聊邀请确认").click();
  await confirm(page, "取消");
  await eventually(async () => expect(await box(page, "群聊邀请确认").isChecked()).toBe(false));
  expect(await callsOf(main, "conversation/openConversationAddMemberConfir")).toHaveLength(2);
});

test("a group has three administrators at most, and muted people cannot write", async () => {
  const { app, page: main } = await signedIn();
  const id = await createGroup(main, "割接", EVERYBODY);
  const zhou = await colleagueOf(app, "zhouruotong");
  const writes = async () =>
    (await zhou.ask("message/sendMessage", { conversationId: id, texts: [{ type: "text", content: "我说" }] })).code;
  const page = await manage(app, id);
  const names = (part: string) => partOf(page, part).locator("[aria-pressed]").allInnerTexts();

  await partOf(page, "群管理员").getByRole("button", { name: "添加" }).click();
  for (const name of ["陈志远", "何静怡"]) await page.getByRole("treeitem", { name }).click();
  await main.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(main); // who looks something up finds the choices again, and what they are for
  await listen(page, "groupManageData");
  await open(main, "showGroupManageWin", { conv: await recordOf(main, id) });
  await expect.poll(() => heard(page, "groupManageData")).toHaveLength(1);
  await page.getByText("已选择了2个联系人").waitFor();
  await pageOf(app, "选择管理员");
  await page.getByRole("button", { name: "取消" }).click();

  await pick(page, "群管理员", "陈志远", "何静怡", "许文博", "周若彤");
  await page.getByText("最多只能添加3个群管理员").waitFor();
  await confirm(page);
  await page.getByRole("treeitem", { name: "周若彤" }).click();
  await page.getByRole("button", { name: "确定" }).click();
  await eventually(async () => expect(await names("群管理员")).toHaveLength(3));
  await partOf(page, "群管理员").getByRole("button", { name: "许文博" }).click();
  await partOf(page, "群管理员").getByRole("button", { name: "移除" }).click();
  await eventually(async () => expect(await names("群管理员")).toHaveLength(2));
  await pick(page, "群管理员", "许文博");
  await partOf(page, "群管理员").getByRole("button", { name: "许文博", pressed: false }).click();
  await partOf(page, "群管理员").getByRole("button", { name: "移除" }).click();
  await eventually(async () =>
    expect((await recordOf(zhou, id)).memberList.flatMap(({ userId, isAdmin }) => (isAdmin ? userId : []))).toEqual([
      CHEN,
      HE,
    ]),
  );

  await pick(page, "群成员禁言", "周若彤");
  await eventually(async () => expect(await writes()).not.toBe(0));
  await partOf(page, "群成员禁言").getByRole("button", { name: "周若彤" }).click();
  await partOf(page, "群成员禁言").getByRole("button", { name: "移除" }).click();
  await eventually(async () => expect(await writes()).toBe(0));

  const mode = page.getByRole("combobox");
  const silence = async (answer: string) => {
    await mode.click();
    await page.getByRole("option", { name: "全员禁言" }).click();
    await confirm(page, answer);
  };
  await silence("取消");
  await eventually(async () => expect(await mode.inputValue()).toBe("all"));
  expect(await writes()).toBe(0);
  await silence("确定");
  await page.getByText("以下成员可发言").waitFor();
  await eventually(async () => expect(await names("群成员禁言")).toHaveLength(3)); // the people who manage the group
  expect(await writes()).not.toBe(0);
  await pick(page, "群成员禁言", "周若彤");
  await eventually(async () => expect(await writes()).toBe(0));
});

test("a refused change leaves the former value and shows the reason", async () => {
  const { app, page: main } = await signedIn();
  const id = await createGroup(main, "割接", EVERYBODY);
  const page = await manage(app, id);
  const refuse = (command: "conversation/openConversationNickName" | "conversation/changeConversationGag") =>
    ask(main, "debug/disturb", { command, code: 4, times: 1 });
  await refuse("conversation/openConversationNickName");
  await box(page, "自定义群昵称").click();
  await page.getByText("开启自定义群昵称失败").filter({ hasText: "网络不可用，请稍后再试" }).waitFor();
  expect(await box(page, "自定义群昵称").isChecked()).toBe(false);
  await confirm(page);
  await refuse("conversation/changeConversationGag");
  await page.getByRole("combobox").click();
  await page.getByRole("option", { name: "全员禁言" }).click();
  await confirm(page);
  await page.getByText("网络不可用，请稍后再试").waitFor();
  expect(await page.getByRole("combobox").inputValue()).toBe("all");
  expect((await recordOf(main, id)).flag & (RoomFlag.fMaskOpenNickName | RoomFlag.fMaskAllBan)).toBe(0);
});

test.each([
  ["is no administrator any more", "你已不再管理该群聊", "conversation/removeConversationAdmin"],
  ["is removed", "你已不在该群聊中", "conversation/removeConversationMembers"],
  ["sees the group dismissed", "群主已解散该群聊", "conversation/dismissGroupConversation"],
] as const)(
  "somebody who %s while the settings of a group are open sees that in their place",
  async (_, reason, command) => {
    const { app } = await signedIn();
    const chen = await colleagueOf(app);
    const id = await createGroup(chen, "割接", EVERYBODY);
    await ask(chen, "conversation/addConversationAdmin", { conversationId: id, userIds: [LIN] });
    const page = await manage(app, id);
    expect(await page.getByRole("button", { name: "转让群主" }).count()).toBe(0);
    await page.getByRole("combobox").click();
    await page.getByRole("option", { name: "全员禁言" }).click();
    await page.getByRole("dialog").waitFor();

    await ask(chen, command, { conversationId: id, userIds: [LIN] });
    await page.getByRole("alert").getByText(reason).waitFor();
    expect(await page.getByRole("dialog").count()).toBe(0);
    expect(await page.locator("main[inert]").count()).toBe(1);
    await page.locator("button:focus", { hasText: "关闭" }).waitFor();
    await pressLast(page, "Enter");
    await eventually(async () => expect(await titles()).not.toContain(TITLE));
  },
);

test("when the window is opened for another group, late answers for the former one are dropped", async () => {
  const { app, page: main } = await signedIn();
  const [first, second] = [await createGroup(main, "第一", EVERYBODY), await createGroup(main, "第二", EVERYBODY)];
  const page = await manage(app, first);
  await ask(main, "debug/disturb", { command: "conversation/openConversationNickName", delayMs: 1000, times: 1 });
  await box(page, "自定义群昵称").click();
  await ask(main, "debug/disturb", { command: "conversation/dismissGroupConversation", delayMs: 1000, times: 1 });
  await page.getByRole("button", { name: "解散" }).click();
  await confirm(page, "解散");
  await eventually(async () => expect((await recordOf(main, first)).flag & RoomFlag.fMaskDismiss).not.toBe(0));

  await manage(app, second);
  expect(await box(page, "自定义群昵称").isChecked()).toBe(false);
  await page.waitForTimeout(1500); // late answers for the first group must not close this window
  expect(await box(page, "自定义群昵称").isChecked()).toBe(false);
  expect(await page.getByRole("heading", { name: "第二" }).isVisible()).toBe(true);
});

test("the owner can be replaced, and a dissolved group can be read, but not written to", async () => {
  const { app, page: main } = await signedIn();
  const chen = await colleagueOf(app);
  const handed = await createGroup(main, "交接", EVERYBODY);
  const page = await manage(app, handed);
  await partOf(page, "转让群主").getByRole("button").click();
  await page.getByRole("treeitem", { name: "陈志远" }).click();
  await page.getByRole("button", { name: "确定" }).click();
  await page.getByText("为新群主，你将自动放弃群主身份").waitFor();
  await confirm(page);
  await eventually(async () => expect(await titles()).not.toContain(TITLE));
  expect(await recordOf(chen, handed)).toMatchObject({ creatorId: CHEN, count: 5 });

  const ended = await createGroup(main, "告别", EVERYBODY);
  await ask(main, "message/sendMessage", { conversationId: ended, texts: [{ type: "text", content: "以前" }] });
  const again = await manage(app, ended);
  await ask(main, "debug/disturb", { command: "conversation/dismissGroupConversation", code: 4, times: 1 });
  await again.getByRole("button", { name: "解散" }).click();
  await confirm(again, "解散");
  await again.getByText("网络不可用，请稍后再试").waitFor();
  await confirm(again);
  await again.getByRole("button", { name: "解散" }).click();
  await confirm(again, "解散");
  await eventually(async () => expect(await titles()).not.toContain(TITLE));
  for (const member of [main, chen]) {
    const sent = { conversationId: ended, texts: [{ type: "text" as const, content: "以后" }] };
    expect((await ask(member, "message/sendMessage", sent)).code).not.toBe(0);
    const asked = { conversationId: ended, firstMessageId: "0" as const, isNew: false, count: 5 };
    const { messages } = (await ask(member, "message/getConversationMessages", asked)).data;
    expect(JSON.stringify(messages)).toContain("以前");
  }
});

test("a group with people from outside needs a name before renaming can be forbidden", async () => {
  const { app, page: main } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(main, "", [LIN, CHEN, OUTSIDER]);
  await open(main, "showGroupManageWin", { conv: { conversationId: id } });
  const page = await pageOf(app, TITLE);
  const rename = (by: Asker, conversationName: string) =>
    ask(by, "conversation/updateConversationName", { conversationId: id, conversationName });

  await box(page, "禁止改群名").click();
  await page.getByText("你还没设置群名，请先完成设置").waitFor();
  expect(await box(page, "禁止改群名").isChecked()).toBe(false);
  await confirm(page);
  expect(await page.getByRole("combobox").count()).toBe(0); // there are no muted people in this group
  await rename(chen, "联合演练");
  await page.getByRole("heading", { name: "联合演练" }).waitFor();
  await box(page, "禁止改群名").click();
  await eventually(async () => expect((await recordOf(chen, id)).isForbidModify).toBe(true));
  expect([(await rename(chen, "午饭")).code, (await rename(main, "割接")).code]).toEqual([1, 0]);
});

test("a department's group can be closed and opened again, but not dissolved", async () => {
  const { app, page: main } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(main, "平台部", EVERYBODY);
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit(
    (change) => change.run`UPDATE rooms SET flag = flag | ${RoomFlag.fMaskIsDepartment} WHERE id = ${id}`,
  );
  organisation.close();
  const writes = async () =>
    (await chen.ask("message/sendMessage", { conversationId: id, texts: [{ type: "text", content: "在吗" }] })).code;
  const page = await manage(app, id);
  await writes(); // this message informs the window of the change
  await partOf(page, "部门群").getByRole("button", { name: "关闭" }).click();
  await confirm(page);
  await partOf(page, "部门群").getByRole("button", { name: "打开" }).waitFor();
  expect(await writes()).not.toBe(0);
  expect(await page.getByRole("button", { name: "解散" }).count()).toBe(0);
  expect((await ask(main, "conversation/dismissGroupConversation", { conversationId: id })).code).not.toBe(0);
  await partOf(page, "部门群").getByRole("button", { name: "打开" }).click();
  await partOf(page, "部门群").getByRole("button", { name: "关闭" }).waitFor();
  expect(await writes()).toBe(0);
});
