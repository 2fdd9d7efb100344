import { expect, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { ExternalOperateType } from "../src/common/codes/user.ts";
import { organisationIn, pressLast } from "./app.ts";
import { field, LIN, messages } from "./chatting.ts";
import { hasKeys, open, openHistory, pageOf, theWindow } from "./childWindows.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { press } from "./input.ts";
import { button, signIn, startAtLogin } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const [JI, WU] = ["20000055", "20000057"] as [UserId, UserId];

test("a chat with somebody who has to agree first is requested, and both can write after the approval", async () => {
  const { app, page } = await signedIn();
  const { app: other, page: his } = await startAtLogin({ organisation: organisationIn(app.dataDir) });
  await signIn(his, "yuqinghe");
  await page.getByRole("combobox", { name: "搜索" }).fill("俞清和");
  await page.getByRole("option", { name: "俞清和" }).first().click();
  const prompt = page.getByRole("dialog", { name: "提示" });
  await prompt.getByText("对方通过你的申请后，才可以开始聊天").waitFor();
  await hasKeys(page);
  await press(..."hi to you"); // whoever goes to a chat writes on, and answers nothing by it
  await button(page, "申请聊天").click();

  const text = page.getByLabel("申请内容");
  expect(await text.inputValue()).toMatch(/^你好，我是青禾研究院的林晓雨/);
  await text.fill("想请您看一下迁移方案。");
  await ask(page, "debug/disturb", { command: "message/sendChatPermissionsApply", code: 1, times: 1 });
  await button(page, "确定").click();
  await page.getByText("申请失败").waitFor();
  expect(await text.inputValue()).toBe("想请您看一下迁移方案。");
  await button(page, "确定").click();
  await page.getByText("申请已发送").waitFor();
  await text.waitFor({ state: "detached" });

  await his.getByRole("option", { name: "聊天申请" }).click();
  const card = messages(his).filter({ hasText: "想请您看一下迁移方案。" });
  await card.waitFor();
  const history = await openHistory(other);
  await history
    .getByRole("listbox", { name: "搜索结果" })
    .getByRole("option", { name: /聊天申请/ })
    .first()
    .click();
  const past = messages(history).filter({ hasText: "想请您看一下迁移方案。" });
  await past.getByRole("button", { name: "通过" }).waitFor();
  await card.getByRole("button", { name: "通过" }).click();
  await past.getByRole("button", { name: "进入会话" }).waitFor();
  await card.getByRole("button", { name: "进入会话" }).click();
  await his.getByRole("heading", { name: "林晓雨" }).waitFor();
  await field(his).fill("发过来吧");
  await his.keyboard.press("Enter");

  await page.keyboard.press("Escape");
  await page.getByRole("option", { name: "俞清和" }).click();
  await messages(page).filter({ hasText: "发过来吧" }).waitFor();
  await other.quit();
});

test("somebody outside can be added as a contact in the chat that has refused a message", async () => {
  const { app, page } = await signedIn();
  await ask(page, "conversation/createConversation", { userIds: [WU], conversationName: "" });
  await tab(page, "通讯录").click();
  await page.getByRole("combobox", { name: "搜索" }).fill("武长空");
  await button(page, "发消息").click();
  await page.getByRole("heading", { name: "武长空" }).waitFor();
  await field(page).fill("你好");
  await page.keyboard.press("Enter");
  const apply = button(page, "发送联系人申请");
  await apply.waitFor();

  const operation = "profile/operateExternalUserOrApply";
  await ask(page, "debug/disturb", { command: operation, code: -2016, data: { message: "请先认证" }, times: 1 });
  await apply.click();
  await page.getByRole("dialog", { name: "添加前需实名认证" }).getByRole("button", { name: "确认" }).click();
  const verification = await pageOf(app, "实名认证");
  await verification.getByLabel("真实姓名").fill("林小雨");
  await button(verification, "认证").click();
  await verification.getByText("请填写你的真实姓名").waitFor();
  await button(verification, "确认").click();
  await verification.getByLabel("真实姓名").fill("林晓雨");
  await pressLast(verification, "Enter");
  await eventually(() => expect(verification.isClosed()).toBe(true));

  await apply.dblclick();
  const request = page.getByRole("dialog", { name: "发送添加申请" });
  await request.getByRole("textbox").fill("我是林晓雨，一起做年报。");
  await page.keyboard.press("Enter");
  await page.getByText("已发送", { exact: true }).waitFor();
  await request.waitFor({ state: "detached" });
  const wu = await colleagueOf(app, "wuchangkong");
  const { lists } = (await wu.ask("profile/getAllExternalApplys")).data;
  expect(lists).toMatchObject([{ userId: LIN, applyReason: "我是林晓雨，一起做年报。" }]);
});

test("a call to somebody outside who has removed the contact says so, and offers to ask again", async () => {
  const { app, page } = await signedIn();
  const ji = await colleagueOf(app, "jimingxuan");
  const { kDeleteFriend, kAgree } = ExternalOperateType;
  const operate = (client: Asker, userId: UserId, operateType: typeof kDeleteFriend | typeof kAgree) =>
    ask(client, "profile/operateExternalUserOrApply", { userId, operateType });
  await operate(ji, LIN, kDeleteFriend);
  await page.getByRole("combobox", { name: "搜索" }).fill("季明轩");
  await page.getByRole("option", { name: "季明轩" }).first().click();
  await page.getByRole("heading", { name: "季明轩" }).waitFor();
  await page.getByRole("toolbar").getByRole("button", { name: "语音通话" }).click();
  await page.getByRole("dialog").getByText("也无权向季明轩发起通话").waitFor();
  await button(page, "确定").click();

  await field(page).fill("在吗");
  await page.keyboard.press("Enter");
  await button(page, "发送联系人申请").click();
  await page.getByRole("dialog", { name: "发送添加申请" }).getByRole("textbox").fill("还有一个问题");
  await page.keyboard.press("Enter");
  await page.getByText("已发送", { exact: true }).waitFor();
  expect(await operate(ji, LIN, kAgree)).toMatchObject({ code: 0 });
  await field(page).fill("现在呢");
  await page.keyboard.press("Enter");
  await messages(page).filter({ hasText: "现在呢" }).waitFor();

  await operate(page, JI, kDeleteFriend);
  await page.getByRole("status").getByText("添加对方为联系人后，对方才能回复你").waitFor();
});

test("a chat that needs a verified name opens once the name is entered", async () => {
  const { app, page } = await signedIn({
    change: ({ commit }) => commit(({ run }) => run`UPDATE people SET is_real_name_verified = 0 WHERE id = ${LIN}`),
  });
  await page.getByRole("combobox", { name: "搜索" }).fill("康乐");
  await page.getByRole("option", { name: "康乐" }).first().click();
  await page.getByRole("dialog", { name: "创建前需实名认证" }).getByRole("button", { name: "确定" }).click();
  const verification = await pageOf(app, "实名认证");
  await verification.getByLabel("真实姓名").fill("林晓雨");
  await pressLast(verification, "Enter");
  await page.getByRole("heading", { name: "康乐" }).waitFor();
});

test("a window that is too small for a dialog shows it in the main window", async () => {
  const { app, page } = await signedIn();
  const small = await openHistory(app);
  await small.evaluate(() => ipcInvoke("invoke_current_window", { setMinimumSize: [300, 200] }));
  await small.evaluate(() => ipcInvoke("invoke_current_window", { setSize: [420, 300] }));
  await eventually(async () => expect((await theWindow("消息管理器")).bounds).toMatchObject({ width: 420 }));
  const event = { screenX: 100, screenY: 100 };
  await open(small, "showProfileWin", { userInfo: { userId: WU, name: "武长空" }, title: "武长空", event });
  await button(await pageOf(app, "武长空"), "添加为联系人").click();
  const request = page.getByRole("dialog", { name: "发送添加申请" });
  await button(page, "发送").click();
  await page.getByText("已发送", { exact: true }).waitFor();
  await request.waitFor({ state: "detached" });
  await app.quit();
});
