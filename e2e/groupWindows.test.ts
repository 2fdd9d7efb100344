import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationRecord } from "../src/bridge/conversation.ts";
import type { ConversationId } from "../src/bridge/ids.ts";
import { pressLast, startApp } from "./app.ts";
import { CHEN, createGroup, LIN, recordOf, ZHOU } from "./chatting.ts";
import { open, pageOf, titles } from "./childWindows.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { conversationsShow } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const allowNicknames = (by: Asker, conversationId: ConversationId, isOpenNickName: boolean) =>
  ask(by, "conversation/openConversationNickName", { conversationId, isOpenNickName });

test("a nickname has at most 25 letters and is never cut within one; a refusal keeps the typed text", async () => {
  const { app, page: main } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(chen, "割接", [LIN, CHEN, ZHOU]);
  await open(main, "showModifyNickName", { conversation: await recordOf(main, id), nickname: "林晓雨" });
  const page = await pageOf(app, "设置群昵称");
  const field = page.getByLabel("我在本群的昵称");
  await page.locator("input:focus").waitFor();
  expect(await field.inputValue()).toBe("林晓雨");
  await field.fill("");
  expect(await page.getByRole("button", { name: "确定" }).isDisabled()).toBe(true);
  await field.fill(`${"值".repeat(24)}😀班`);
  await eventually(async () => expect(await field.inputValue()).toBe("值".repeat(24)));

  await page.keyboard.press("Enter");
  await page.getByRole("alert").getByText("你没有权限进行此操作").waitFor();
  expect(await field.inputValue()).toBe("值".repeat(24));
  await allowNicknames(chen, id, true);
  await pressLast(page, "Enter");
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
  const lin = (await recordOf(chen, id)).memberList.find(({ userId }) => userId === LIN);
  expect(lin?.nickName).toBe("值".repeat(24));
});

test("the window for nicknames changes that of the group for which it was opened last", async () => {
  const { app, page: main } = await signedIn();
  const [first, second] = [await createGroup(main, "甲组"), await createGroup(main, "乙组")];
  for (const id of [first, second]) {
    await allowNicknames(main, id, true);
    await open(main, "showModifyNickName", { conversation: await recordOf(main, id), nickname: id });
  }
  const page = await pageOf(app, "设置群昵称");
  const field = page.getByLabel("我在本群的昵称");
  await eventually(async () => expect(await field.inputValue()).toBe(second));
  await field.fill("值班");
  await pressLast(page, "Enter");
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
  const nicknames = async (id: ConversationId) => (await recordOf(main, id)).memberList.map(({ nickName }) => nickName);
  expect([await nicknames(first), await nicknames(second)]).toEqual([
    ["", "", ""],
    ["值班", "", ""],
  ]);
});

/** The engine never answers. Each window reports this after its time limit. */
test("when the engine does not answer, every window says so and keeps what was typed", async () => {
  const { app, page: main } = await signedIn();
  const id = await createGroup(main, "割接", [LIN, CHEN, ZHOU]);
  await allowNicknames(main, id, true);
  const group = await recordOf(main, id);
  for (const command of [
    "conversation/modifyConversationNickName",
    "conversation/publishConversationNotice",
    "conversation/openConversationAddMemberConfir",
    "profile/getGroupMembersDisplayInfo",
  ]) {
    await ask(main, "debug/disturb", { command, silent: true });
  }
  const gaveUp = (page: Page) => page.getByText("网络不可用，请稍后再试").first().waitFor();

  await open(main, "showModifyNickName", { conversation: group, nickname: "" });
  const nickname = await pageOf(app, "设置群昵称");
  await nickname.getByLabel("我在本群的昵称").fill("值班");
  await nickname.keyboard.press("Enter");
  await open(main, "showGroupManageWin", { conv: group });
  const management = await pageOf(app, "群管理");
  await management.getByRole("group", { name: "群管理员" }).getByRole("button", { name: "添加" }).click();
  await management.getByRole("checkbox", { name: "群聊邀请确认" }).click();
  await management.getByRole("button", { name: "确定" }).click();
  await open(main, "showPublicBoard", { type: "edit", noticeConversation: group });
  const notice = await pageOf(app, "群公告");
  await notice.getByRole("textbox").fill("今晚 22:00");
  await notice.getByRole("button", { name: "发布" }).click();
  await notice.getByRole("button", { name: "确定" }).click();

  await Promise.all([nickname, management, notice].map(gaveUp));
  expect(await nickname.getByLabel("我在本群的昵称").inputValue()).toBe("值班");
  expect(await notice.getByRole("textbox").inputValue()).toBe("今晚 22:00");
  await eventually(async () =>
    expect(await management.getByRole("checkbox", { name: "群聊邀请确认" }).isChecked()).toBe(false),
  );
});

test("killing the client of an owner who hands over and leaves never leaves the group without an owner", async () => {
  const { app, page: main } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(main, "交接", [LIN, CHEN, ZHOU]);
  await ask(main, "debug/disturb", { command: "conversation/exitGroupConversation", silent: true });
  const ownersIn = ({ creatorId, memberList }: ConversationRecord) =>
    memberList.filter(({ userId }) => userId === creatorId).length;

  await main.getByRole("option").filter({ hasText: "交接" }).click({ button: "right" });
  await choose(app, "退出群聊", "转让群主后退出");
  const picker = main.getByRole("dialog", { name: "转让群主" });
  await picker.getByRole("treeitem", { name: "陈志远" }).click();
  await picker.getByRole("button", { name: "确定" }).click();
  await main.getByRole("dialog", { name: "提示" }).getByRole("button", { name: "确定" }).click();
  await eventually(async () => expect(await recordOf(chen, id)).toMatchObject({ creatorId: CHEN }));
  await app.kill();

  expect(chen.heard("conversation/update").flatMap(({ conversations }) => conversations.map(ownersIn))).not.toContain(
    0,
  );
  expect(await recordOf(chen, id)).toMatchObject({ creatorId: CHEN, count: 3 });
  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await conversationsShow(after);
  await ask(after, "conversation/exitGroupConversation", { conversationId: id });
  expect(await recordOf(chen, id)).toMatchObject({ creatorId: CHEN, count: 2 });
});
