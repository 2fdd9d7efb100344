/** The tab with the directory. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { addCrowd, divideIntoUnits } from "../scripts/makeOrganisation.ts";
import type { UserId } from "../src/bridge/ids.ts";
import type { Change, Organisation } from "../src/engine/data/organisation.ts";
import { administrator } from "../src/engine/testing/administrator.ts";
import { organisationIn } from "./app.ts";
import { CHEN, createGroup, LIN, messages, ZHOU } from "./chatting.ts";
import { pageOf } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab } from "./frame.ts";
import { openOwnCard, signIn, startAtLogin } from "./signIn.ts";
import { atSignIn, colleagueOf, signedIn } from "./situations.ts";

const DATA_CENTRE = 130;
const [DIRECTOR, JI] = ["20000019", "20000055"] as [UserId, UserId];

const tree = (page: Page) => page.getByRole("tree", { name: "通讯录" });
const row = (page: Page, name: string) => tree(page).getByRole("treeitem").filter({ hasText: name }).first();
const highlighted = (page: Page) => tree(page).getByRole("treeitem", { selected: true });
const openDirectory = (page: Page) => tab(page, "通讯录").click();
const searchField = (page: Page) => page.getByRole("combobox", { name: "搜索" });
const title = (page: Page, name: string) => page.getByRole("heading", { name, exact: true });
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

const changing = (work: (change: Change) => unknown) => ({
  change: (organisation: Organisation) => organisation.commit((change) => void work(change)),
});

test.each([
  ["departments", {}],
  ["units", { change: divideIntoUnits }],
])(
  "a card leads to the directory, a search there to a person, and a department to a group chat: %s",
  async (_, options) => {
    const { app, page } = await signedIn(options);
    await page.getByRole("option", { name: "平台迁移专项组" }).click();
    await page.getByRole("complementary", { name: "群成员" }).getByRole("treeitem", { name: "高远航" }).click();
    await page.getByRole("dialog", { name: "高远航" }).getByRole("button", { name: "运行保障组" }).click();
    await highlighted(page).filter({ hasText: "高远航" }).waitFor();
    await title(page, "高远航").waitFor();

    await page.keyboard.press("Control+f");
    await page.keyboard.type("若彤");
    await title(page, "周若彤").waitFor();
    // A click on one of her departments ends the search and shows it in the tree.
    await button(page, "青禾研究院/数据治理中心").click();
    await highlighted(page).filter({ hasText: "周若彤" }).waitFor();

    await row(page, "运行保障组").click({ button: "right" });
    await choose(app, "发起群聊");
    await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
    await page.getByRole("heading", { level: 1, name: "运行保障组" }).waitFor();
    const members = page.getByRole("complementary", { name: "群成员" });
    await members.getByRole("treeitem", { name: "高远航" }).waitFor();
    await members.getByRole("treeitem", { name: "林晓雨" }).waitFor();
  },
);

test("holding an arrow key down always shows the highlighted person, and ends at the right one", async () => {
  const { page } = await signedIn({ change: (organisation) => addCrowd(organisation, 1100) });
  await openDirectory(page);
  const { users } = (await ask(page, "profile/getDepartmentUsers", { departmentId: await largest(page) })).data;
  const [first, last] = await Promise.all(
    [users[0]!, users[199]!].map(async ({ userId }) => (await ask(page, "profile/getUser", { userId })).data),
  );
  await row(page, "客户服务中心").click();
  await row(page, first!.name).waitFor();
  await page.evaluate(() => {
    const wrong: string[] = [];
    Reflect.set(globalThis, "wrong", wrong);
    const look = () => {
      const chosen = document.querySelector("[role=treeitem][aria-selected=true]")?.textContent?.trim() ?? "";
      const shown = document.querySelector("article h2")?.textContent?.trim() ?? "";
      if (chosen && shown && !chosen.includes(shown)) wrong.push(`${chosen}: ${shown}`);
      requestAnimationFrame(look);
    };
    look();
  });
  for (let step = 0; step < 200; step++) await page.keyboard.down("ArrowDown");
  await page.keyboard.up("ArrowDown");
  await page.getByRole("article").getByText(last!.emailAddr).waitFor();
  expect(await page.evaluate(() => Reflect.get(globalThis, "wrong"))).toEqual([]);
});

async function largest(page: Page) {
  const { departments } = (await ask(page, "profile/getDepartments", { departmentId: 100 })).data;
  return departments.find(({ name }) => name === "客户服务中心")!.departmentId;
}

test("a request from outside is counted on the tab, and accepting it adds each to the other's contacts", async () => {
  const { app, page } = await signedIn(
    changing((change) => {
      change.run`UPDATE people SET contact_rule = 'ask' WHERE id = ${LIN}`;
      change.run`UPDATE contact_applications SET is_read = 1`;
    }),
  );
  const { app: other, page: his } = await startAtLogin({ organisation: organisationIn(app.dataDir) });
  await signIn(his, "wuchangkong");
  await openDirectory(his);
  await row(his, "新的联系人").click();
  await button(his, "添加").click();
  const panel = his.getByRole("dialog", { name: "添加外部联系人" });
  await panel.getByLabel("搜索手机号").fill("15400001001");
  await his.keyboard.press("Enter");
  await panel.getByText("林晓雨").waitFor();
  await button(his, "添加").last().click();
  const request = his.getByRole("dialog", { name: "发送添加申请" });
  await request.getByRole("textbox").fill("一起做年报");
  await his.keyboard.press("Enter");
  await panel.getByText("已发送申请").waitFor();

  await expect.poll(() => tab(page, "通讯录").innerText()).toBe("1");
  await openDirectory(page);
  await expect.poll(() => row(page, "新的联系人").innerText()).toMatch(/1$/);
  await row(page, "新的联系人").click();
  await expect.poll(() => row(page, "新的联系人").innerText()).toMatch(/人$/);
  await expect.poll(() => tab(page, "通讯录").innerText()).toBe("");
  const application = page.getByRole("listitem").filter({ hasText: "武长空" });
  await application.getByRole("button", { name: "接受" }).click();
  await application.getByText("已添加").waitFor();
  await row(page, "外部联系人").click();
  await row(page, "武长空").waitFor();

  await panel.getByRole("button", { name: "关闭" }).click();
  await row(his, "外部联系人").click();
  await row(his, "林晓雨").waitFor();
  await other.quit();
});

test("a department's group is created without people who must agree first; clicks beside rows do nothing", async () => {
  const { app, page } = await signedIn();
  await openDirectory(page);
  await searchField(page).fill("俞清和");
  await title(page, "俞清和").waitFor();
  const { x, y, height } = (await page.getByRole("tree", { name: "搜索结果" }).boundingBox())!;
  await page.mouse.dblclick(x + 20, y + height - 5);
  await searchField(page).fill("院办公室");
  const found = page.getByRole("tree", { name: "搜索结果" }).getByRole("treeitem", { name: /^院办公室/ });
  await found.click({ button: "right" });
  await choose(app, "发起群聊");
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await page.getByRole("dialog").getByText("俞清和").waitFor();
  await page.getByRole("dialog").getByRole("button").last().click();
  await page.getByRole("heading", { level: 1, name: "院办公室" }).waitFor();
  const members = page.getByRole("complementary", { name: "群成员" }).getByRole("treeitem");
  await members.filter({ hasText: "林晓雨" }).waitFor();
  expect(await members.filter({ hasText: "俞清和" }).count()).toBe(0);
  await openDirectory(page);
  await row(page, "院办公室").waitFor(); // the search has served
});

test("an outside contact keeps favourite and importance when the attempt to delete it fails", async () => {
  const { app, page } = await signedIn();
  await openDirectory(page);
  await row(page, "外部联系人").click();
  const contact = row(page, "季明轩");
  const chooseFor = async (item: string) => {
    await contact.click({ button: "right" });
    await choose(app, item);
  };
  await chooseFor("设为收藏联系人");
  await expect.poll(isMarked).toEqual([true, false]);
  await chooseFor("他的消息特别提醒");
  await expect.poll(isMarked).toEqual([true, true]);

  const command = "profile/operateExternalUserOrApply";
  await ask(page, "debug/disturb", { command, code: 4, data: { message: "服务器没有应答" }, times: 1 });
  await chooseFor("删除外部联系人");
  await button(page, "确定").click();
  await page.getByText("服务器没有应答").waitFor();
  expect(await isMarked()).toEqual([true, true]);

  // Deleting a contact from the search results also ends the search.
  await searchField(page).fill("季明轩");
  await page.getByRole("tree", { name: "搜索结果" }).getByRole("treeitem").click({ button: "right" });
  await choose(app, "删除外部联系人");
  await button(page, "确定").click();
  await expect.poll(() => searchField(page).inputValue()).toBe("");
  await contact.waitFor({ state: "detached" });
  await expect.poll(isMarked).toEqual([false, false]);

  async function isMarked() {
    const favourite = await ask(page, "conversation/isFrequentContact", { userId: JI });
    const important = await ask(page, "profile/OperationImportantContacts", { operation: "query", userIds: [JI] });
    return [favourite.data.result, important.data.isImportantContact];
  }
});

test("people without access to the directory see only the company's name, and find nobody", async () => {
  const { page } = await atSignIn();
  await signIn(page, "guest");
  await openDirectory(page);
  await row(page, "青禾研究院").click();
  await page.getByText("无权限查看通讯录").waitFor();
  const rows = await tree(page).getByRole("treeitem").allInnerTexts();
  expect(rows).toEqual(["新的联系人", "外部联系人", "青禾研究院"]);
  await searchField(page).last().fill("陈志远");
  await page.getByText("无搜索结果").waitFor();
});

test("markup in names of people, departments and groups is shown as text everywhere", async () => {
  const marked = (name: string) => `<img src=x onerror=document.title=1>${name}`;
  const { app, page } = await signedIn(
    changing((change) => {
      change.run`UPDATE people SET name = ${marked("人")} WHERE id IN (${CHEN}, '20000056')`;
      change.run`UPDATE departments SET name = ${marked("部")} WHERE id = 120`;
      change.run`UPDATE departments SET name = ${marked("组")} WHERE id = 122`;
      change.run`UPDATE rooms SET name = ${marked("群")} WHERE name = '信息化部'`;
    }),
  );
  const before = await page.title();
  await openDirectory(page);
  await row(page, "群聊").click();
  await row(page, marked("群")).click();
  await title(page, marked("群")).waitFor();
  await row(page, "新的联系人").click();
  await page.getByRole("listitem").getByText(marked("人")).waitFor();
  await row(page, marked("部")).click();
  await title(page, marked("部")).waitFor();
  await row(page, marked("人")).click();
  await title(page, marked("人")).waitFor();
  await row(page, marked("组")).click({ button: "right" });
  await choose(app, "发起群聊");
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await page.getByRole("heading", { level: 1, name: marked("组") }).waitFor();
  expect(await page.title()).toBe(before);
});

test("the message that offers to add somebody as a favourite opens the list of favourites", async () => {
  const { app, page } = await signedIn();
  const director = await colleagueOf(app, "yuqinghe");
  await ask(page, "message/sendChatPermissionsApply", { userId: DIRECTOR, description: "汇报迁移进度" });
  const messageId = await eventually(() => director.heard("message/receiveEnd").at(-1)!.messages[0]!.messageId);
  await director.ask("message/confirmChatPermissions", { messageId });
  await page.getByRole("option", { name: "俞清和" }).click();
  await button(page, "收藏联系人").click();
  await highlighted(page).filter({ hasText: "收藏通讯录" }).waitFor();
  await title(page, "收藏通讯录").waitFor();
});

test("a former employee's messages can be read, but nothing can be written to them", async () => {
  const { app, page } = await signedIn(
    changing((change) => void change.run`UPDATE people SET status = 'left' WHERE id = ${ZHOU}`),
  );
  await openDirectory(page);
  await row(page, "收藏通讯录").click();
  await row(page, "周若彤").click();
  await page.getByRole("article").getByText("已离职").waitFor();
  expect(await button(page, "语音通话").count()).toBe(0);
  await row(page, "周若彤").click({ button: "right" });
  await page.getByText("管理员已将周若彤从单位中删除").waitFor();
  await button(page, "确定").click();
  await button(page, "查看历史消息").click();
  await page.getByRole("heading", { level: 1, name: "周若彤" }).waitFor();
  await messages(page).first().waitFor();

  // One's own profile, which opens in a window, leads to the department too.
  await openOwnCard(page, "林晓雨");
  await button(page, "编辑").click();
  const profile = await pageOf(app, "编辑个人信息");
  await button(profile, "青禾研究院/信息化部").click();
  await highlighted(page).filter({ hasText: "林晓雨" }).waitFor();
});

test("in the directory a group can be removed, a note about a person written, and all of it read anew by hidden keys", async () => {
  const { page } = await signedIn();
  await ask(page, "conversation/setCollected", { conversationId: await createGroup(page, "甲组"), isCollect: true });
  await openDirectory(page);
  await row(page, "群聊").click();
  // There is also a department with this name.
  await expect.poll(() => tree(page).getByRole("treeitem").filter({ hasText: "信息化部" }).count()).toBe(2);
  await row(page, "甲组").waitFor();
  const [first, second] = (await tree(page).getByRole("treeitem").allInnerTexts()).filter((name) =>
    ["甲组", "信息化部"].includes(name),
  );
  await row(page, second!).click();
  await button(page, "从通讯录移除").dblclick(); // a double click removes one
  await title(page, first!).waitFor();
  await button(page, "从通讯录移除").click();
  await row(page, "群聊").waitFor({ state: "detached" });
  await row(page, "数据治理中心").click();
  await row(page, "周若彤").click();
  await button(page, "添加备注和描述").click();
  await page.getByLabel("描述").fill("周五不在");
  await page.getByLabel("备注名").press("Enter");
  await button(page, "周五不在").waitFor();

  // The keys belong to the page, not to a field.
  await page.getByRole("article").click({ position: { x: 20, y: 500 } });
  await page.keyboard.press("Control+Shift+Alt+S");
  await page.getByRole("dialog").getByText("刷新组织架构").waitFor();
  await button(page, "确定").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await row(page, "周若彤").waitFor();
});

test("Escape gives up a note about a person and not the window, and the keys return to where it was opened", async () => {
  const { page } = await signedIn();
  await openDirectory(page);
  await row(page, "数据治理中心").click();
  await row(page, "周若彤").click();
  const focused = page.locator(":focus");
  const note = button(page, "添加备注和描述");
  const name = page.getByLabel("备注名");
  await note.press("Enter");
  await name.and(focused).waitFor();
  await page.keyboard.press("Escape");
  await note.and(focused).waitFor();
  await page.keyboard.press("Enter");
  await name.and(focused).waitFor();
  await page.keyboard.type("小周");
  await page.keyboard.press("Escape");
  await button(page, "退出").press("Enter");
  await note.and(focused).waitFor();
  await title(page, "周若彤").waitFor();
});

test("saved groups and departments follow renames, and groups that the person has left disappear", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [renamed, left] = [await createGroup(chen, "旧群名"), await createGroup(chen, "临时群")] as const;
  for (const conversationId of [renamed, left]) {
    await ask(page, "conversation/setCollected", { conversationId, isCollect: true });
  }
  await ask(page, "conversation/changeFrequentDepartments", { departmentIds: [DATA_CENTRE], isAdd: true });
  await openDirectory(page);
  await row(page, "群聊").click();
  await page.getByText("- 3个群聊 -").waitFor();
  await row(page, "临时群").waitFor();
  await row(page, "旧群名").click();
  await title(page, "旧群名").waitFor();

  await ask(chen, "conversation/updateConversationName", { conversationId: renamed, conversationName: "新群名" });
  await title(page, "新群名").waitFor();
  await row(page, "新群名").waitFor();
  await ask(chen, "conversation/removeConversationMembers", { conversationId: left, userIds: [LIN] });
  await row(page, "临时群").waitFor({ state: "detached" });
  await row(page, "群聊").click();
  await page.getByText("- 2个群聊 -").waitFor();

  await row(page, "收藏通讯录").click();
  const staff = administrator(organisationIn(app.dataDir));
  staff.renameDepartment(DATA_CENTRE, "数据中心");
  await expect.poll(() => tree(page).getByRole("treeitem", { name: "数据中心" }).count()).toBe(2);

  // Search results show the new name too.
  await searchField(page).fill("周若彤");
  await page.getByRole("article").getByText("青禾研究院/数据中心").waitFor();
  staff.renameDepartment(DATA_CENTRE, "数据局");
  await page.getByRole("article").getByText("青禾研究院/数据局").waitFor();
  await page.getByRole("treeitem").getByText("青禾研究院/数据局").waitFor();
  staff.close();
});
