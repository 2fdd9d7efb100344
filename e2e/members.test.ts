/** The list of a group's members beside the chat. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { addCrowd } from "../scripts/makeOrganisation.ts";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import { RoomFlag } from "../src/common/codes/conversation.ts";
import { UserType } from "../src/common/codes/user.ts";
import type { RoomId } from "../src/engine/conversation/rooms.ts";
import { seatPeople, tellRoom, unseatPeople } from "../src/engine/conversation/seats.ts";
import { type Change, type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { organisationIn } from "./app.ts";
import { CHEN, createGroup, field, LIN, openChat, tell, ZHOU } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { textIn } from "./writing.ts";

const PROJECT = "R:10000000000000000000" as ConversationId;
const LUNCH = "R:10000000000000000004" as ConversationId;

const bar = (page: Page) => page.getByRole("complementary", { name: "群成员" });
const members = (page: Page) => bar(page).getByRole("treeitem");
const member = (page: Page, name: string) => members(page).filter({ hasText: name });
const selected = (page: Page) => bar(page).getByRole("treeitem", { selected: true }).allInnerTexts();
const title = (page: Page) => page.getByRole("heading", { level: 1 });
const membersOf = async (page: Page, id: ConversationId) =>
  (
    await ask(page, "conversation/getConversations", { filterType: "ids", conversationIds: [id] })
  ).data.conversations[0]!.memberList.map(({ userId }) => userId);

async function openBarMenu(page: Page) {
  await bar(page).getByRole("button", { name: "更多" }).click();
}

async function openMenuOf(page: Page, name: string) {
  await member(page, name).click({ button: "right" });
}

const changing = (work: (change: Change) => unknown) => ({
  change: (organisation: Organisation) => organisation.commit((change) => void work(change)),
});

test("selected members can be mentioned together and gathered in a new group", async () => {
  const { app, page } = await signedIn();
  await openChat(page, PROJECT);
  await member(page, "陈志远").click();
  await member(page, "何静怡").click({ modifiers: ["Shift"] });
  const downwards = await selected(page);
  expect(downwards).toEqual(["陈志远", "丁若水", "高远航", "何静怡"]);
  await member(page, "何静怡").click();
  expect(await selected(page)).toEqual(["何静怡"]);
  await member(page, "陈志远").click({ modifiers: ["Shift"] });
  expect(await selected(page)).toEqual(downwards);
  await member(page, "丁若水").click({ modifiers: ["Control"] });
  await member(page, "高远航").click({ modifiers: ["Control"] });
  expect(await selected(page)).toEqual(["陈志远", "何静怡"]);

  await openMenuOf(page, "陈志远");
  await choose(app, "@多人");
  await eventually(async () => expect(await textIn(page)).toContain("@陈志远(Zhiyuan Chen)@何静怡"));
  expect(await selected(page)).toEqual([]);

  // With the keyboard.
  await member(page, "陈志远").click();
  await page.keyboard.press("Shift+ArrowDown");
  await page.keyboard.press("Shift+ArrowDown");
  expect(await selected(page)).toEqual(["陈志远", "丁若水", "高远航"]);
  await page.keyboard.press("ContextMenu");
  await choose(app, "发消息");
  await title(page).filter({ hasText: "丁若水" }).waitFor();
  await eventually(async () => expect(await members(page).allInnerTexts()).toHaveLength(4));
  await field(page).waitFor();
});

test("removing a member affects the group in which it was begun, and a refusal is shown", async () => {
  const { app, page } = await signedIn();
  const both = { userIds: [CHEN, LIN, ZHOU], conversationName: "甲组" };
  const one = (await ask(page, "conversation/createConversation", both)).data.conversationId;
  const other = await createGroup(page, "乙组");
  await openChat(page, one);
  await openMenuOf(page, "周若彤");
  await (await menuOf(app)).getByRole("menuitem", { name: "移出群聊" }).waitFor();
  await tell(page, "notificationJumpToConversation", other);
  await title(page).filter({ hasText: "乙组" }).waitFor();
  await choose(app, "移出群聊");
  await eventually(async () => expect(await membersOf(page, one)).not.toContain(ZHOU));
  expect(await membersOf(page, other)).toContain(ZHOU);

  await ask(page, "debug/disturb", { command: "conversation/removeConversationMembers", code: 1, times: 1 });
  await openMenuOf(page, "周若彤");
  await choose(app, "移出群聊");
  await page.getByRole("dialog").getByText("操作失败").waitFor();
  expect(await membersOf(page, other)).toContain(ZHOU);
  await page.keyboard.press("Enter");

  // One person leaves while another one joins, so their number stays the same.
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => {
    const room = other as string as RoomId;
    unseatPeople(change, room, [ZHOU]);
    seatPeople(change, room, ["20000004" as UserId]);
    tellRoom(change, room, { former: [ZHOU] });
  });
  organisation.close();
  await member(page, "何静怡").waitFor();
  expect(await member(page, "周若彤").count()).toBe(0);
});

test("the manual order of members is the same for everybody, and new members come last", async () => {
  const { app, page } = await signedIn({ change: (organisation) => addCrowd(organisation, 60) });
  const crowd = Array.from({ length: 50 }, (_, at) => String(20_100_001 + at) as UserId);
  const id = await createGroup(page, "大组", [LIN, CHEN, ...crowd]);
  await openChat(page, id);
  await members(page).first().waitFor();
  await openBarMenu(page);
  await choose(app, "手动排序");
  const done = bar(page).getByRole("button", { name: "完成" });
  expect(await done.isDisabled()).toBe(true);

  // The pointer stays below the lower edge until the list has scrolled to its end.
  const lin = (await member(page, "林晓雨").boundingBox())!;
  const list = (await bar(page).getByRole("tree").boundingBox())!;
  await page.mouse.move(lin.x + 30, lin.y + 15);
  await page.mouse.down();
  await page.mouse.move(lin.x + 30, list.y + list.height + 40, { steps: 5 });
  await eventually(async () => expect((await members(page).allInnerTexts()).at(-1)).toContain("林晓雨"));
  await page.mouse.up();
  expect(await done.isDisabled()).toBe(false);
  // Back up by one place, with the keyboard.
  await page.keyboard.press("Alt+ArrowUp");

  await ask(page, "debug/disturb", { command: "conversation/resortConversationMember", code: 1, times: 1 });
  await done.click();
  await page.getByText("手动排序失败").waitFor();
  await done.click();
  await done.waitFor({ state: "detached" });
  const order = await membersOf(page, id);
  expect(order.indexOf(LIN)).toBe(order.length - 2);

  const chen = await signedInBeside(app, "chenzhiyuan");
  await openChat(chen.page, id);
  await ask(page, "conversation/addConversationMembers", { conversationId: id, userIds: [ZHOU] });
  const lastOf = async (one: Page) => {
    await bar(one).getByRole("tree").focus();
    await one.keyboard.press("End");
    return (await members(one).allInnerTexts()).slice(-3);
  };
  for (const one of [page, chen.page]) {
    await eventually(async () => expect(await lastOf(one)).toEqual(["林晓雨", expect.any(String), "周若彤"]));
  }
});

test("applications and robots are listed below the people; only applications open a chat", async () => {
  const program = (change: Change, id: string, name: string, type: number) =>
    change.run`INSERT INTO people (id, company, name, type) SELECT ${id}, company, ${name}, ${type} FROM people WHERE id = ${LIN}`;
  const { page } = await signedIn(
    changing((change) => {
      program(change, "3001", "青禾助手", UserType.kApp);
      program(change, "3999", "旧应用", UserType.kApp);
      program(change, "7001", "发布机器人", UserType.kRobot);
      seatPeople(change, PROJECT as string as RoomId, ["3001", "3999", "7001"] as UserId[]);
    }),
  );
  await openChat(page, PROJECT);
  await bar(page).getByText("群机器人 ·1").waitFor();
  const lines = (await bar(page).getByRole("tree").innerText()).split("\n").filter((line) => line.length > 1);
  expect(lines.slice(-5)).toEqual(["群应用", "旧应用", "青禾助手", "群机器人 ·1", "发布机器人"]);
  await bar(page).getByRole("heading", { name: "群成员 · 9" }).waitFor();

  await member(page, "发布机器人").dblclick();
  await member(page, "旧应用").dblclick();
  await page.getByText("该应用已停用，请联系公司管理员").waitFor();
  expect(await title(page).innerText()).toBe("平台迁移专项组");
  await member(page, "青禾助手").dblclick();
  await title(page).filter({ hasText: "青禾助手" }).waitFor();
});

test("3,000 members scroll without gaps, can be selected as a range, and are found by initials", async () => {
  const change = async (organisation: Organisation) => {
    await addCrowd(organisation, 3000);
    organisation.commit(({ run }) => run`UPDATE switches SET value = 'true' WHERE key = 'qz256_5000_crowd_chat'`);
  };
  const { app, page } = await signedIn({ change });
  const crowd = Array.from({ length: 2998 }, (_, at) => String(20_100_001 + at) as UserId);
  const id = await createGroup(page, "全员", [LIN, CHEN, ...crowd]);
  await openChat(page, id);
  await members(page).first().click();

  const gaps = await bar(page)
    .getByRole("tree")
    .evaluate(async (tree) => {
      const view = tree.querySelector(".scroller")!;
      const { top, bottom } = view.getBoundingClientRect();
      let gaps = 0;
      for (let turn = 0; turn < 150; turn++) {
        view.scrollTop += 240; // two steps of the wheel for each frame
        await new Promise(requestAnimationFrame);
        const rows = [...tree.querySelectorAll("[role=treeitem]")].filter(({ textContent }) => textContent);
        const seen = rows.map((row) => row.getBoundingClientRect());
        for (let y = top + 5; y < bottom; y += 30) {
          if (!seen.some((row) => row.top <= y && row.bottom >= y)) gaps++;
        }
      }
      return gaps;
    });
  expect(gaps).toBe(0);

  await page.keyboard.press("End");
  await members(page)
    .last()
    .click({ modifiers: ["Shift"] });
  await members(page).last().click({ button: "right" });
  await choose(app, "复制帐号");
  await eventually(async () => expect((await clipboardAs("UTF8_STRING")).split(";")).toHaveLength(3001));
  expect(await clipboardAs("UTF8_STRING")).toContain("陈志远(Zhiyuan Chen);");

  await openBarMenu(page);
  await choose(app, "搜索群成员");
  await bar(page).getByLabel("搜索群成员").and(page.locator(":focus")).waitFor();
  await page.keyboard.type("czy");
  await eventually(async () => expect(await members(page).allInnerTexts()).toContain("陈志远"));
  await page.keyboard.press("Escape");
  await bar(page).getByRole("heading", { name: "群成员 · 3000" }).waitFor();
});

test("copying addresses names people without one, and muted members cannot open the notice", async () => {
  const { app, page } = await signedIn(
    changing((change) => change.run`UPDATE people SET email = '' WHERE id = ${CHEN}`),
  );
  await openChat(page, PROJECT);
  await members(page).first().waitFor();
  await openBarMenu(page);
  await choose(app, "复制群成员邮箱地址");
  await page.getByRole("dialog").getByText("无法获取以下成员的邮箱地址：陈志远。").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  expect(await clipboardAs("UTF8_STRING")).toMatch(/^(\w+@qinghe\.example;){8}$/);

  const tang = await colleagueOf(app, "tangyutong");
  await ask(tang, "conversation/publishConversationNotice", {
    conversationId: LUNCH,
    notice: [{ type: "text", content: "<b>周五</b>聚餐" }],
  });
  await openChat(page, LUNCH);
  const notice = bar(page).getByRole("button", { name: "<b>周五</b>聚餐" });
  await notice.click();
  const window = await pageOf(app, "群公告");
  await window.getByText("<b>周五</b>聚餐").waitFor();
  const beside = (await theWindow("群公告")).bounds;
  expect(beside.x).toBeGreaterThan(await page.evaluate(() => screenX + outerWidth));

  await ask(tang, "conversation/changeConversationGag", { conversationId: LUNCH, isOpen: true });
  await page.getByText("本群已设为仅群主和群管理员可发言").first().waitFor();
  await notice.click();
  await page.getByRole("dialog").getByText("不能编辑群公告").waitFor();
});

test("a new nickname is shown where the person is mentioned, and a new remark beside the chat", async () => {
  const { app, page } = await signedIn(
    changing((change) => change.run`UPDATE rooms SET flag = flag | ${RoomFlag.fMaskOpenNickName} WHERE id = ${LUNCH}`),
  );
  const tang = await colleagueOf(app, "tangyutong");
  const texts = [{ type: "atUser" as const, content: "20000009" }];
  await ask(page, "message/sendMessage", { conversationId: LUNCH, texts });
  const row = page.locator(`[role=option][id="${LUNCH}"]`);
  await row.getByText("@唐雨桐").waitFor();
  await ask(tang, "conversation/modifyConversationNickName", { conversationId: LUNCH, nickName: "糖糖" });
  await row.getByText("@糖糖").waitFor();

  await openChat(page, LUNCH);
  await member(page, "糖糖").waitFor();
  // One's own name for a person is shown instead of all others.
  await ask(page, "profile/changeColleagueRemark", { userId: "20000009" as UserId, remark: "小唐", description: "" });
  await member(page, "小唐").waitFor();
});

test("members that could not be loaded are requested again", async () => {
  const { page } = await signedIn();
  const command = "profile/getGroupMembersDisplayInfo";
  await ask(page, "debug/disturb", { command, code: -1, times: 1 });
  await openChat(page, PROJECT);
  await bar(page).getByRole("alert").getByText("加载失败").waitFor();
  await bar(page).getByRole("button", { name: "重试" }).click();
  await member(page, "陈志远").waitFor();
  expect(await bar(page).getByRole("alert").count()).toBe(0);
});
