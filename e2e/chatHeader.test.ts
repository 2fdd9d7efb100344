import { expect, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { ExternalOperateType } from "../src/common/codes/user.ts";
import { CHEN, createGroup, LIN, openChat, TOGETHER, tell, ZHOU } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { boxOf, rowOf, textIn } from "./writing.ts";

const WU = "20000057" as UserId;

test("a colleague's chat shows presence and department, which can be copied or opened in the directory", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  const header = page.getByRole("toolbar");
  await header.getByText("平台架构师").waitFor();
  expect(await header.getByRole("img", { name: "在线" }).count()).toBe(0);
  await colleagueOf(app);
  await header.getByRole("img", { name: "在线" }).waitFor();
  for (const text of ["陈志远(Zhiyuan Chen)", "8202"]) {
    await header.getByText(text, { exact: true }).click({ button: "right" });
    await choose(app, "复制");
    await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe(text));
    await page.keyboard.press("Control+v");
    await eventually(async () => expect(await textIn(page)).toBe(text));
    await boxOf(page).fill("");
  }
  await header.getByRole("button", { name: "信息化部" }).click();
  await page.getByRole("treeitem", { name: "信息化部", selected: true }).waitFor();
});

test("a colleague's short name stays whole beside all that the organisation shows there", async () => {
  const { page } = await signedIn({
    change: (organisation) =>
      organisation.commit(
        (change) => change.run`
          UPDATE policies SET value = json_set(value, '$.isShowMobile', json('true'), '$.isShowEmail', json('true'))
          WHERE key = 'chatTitleInfo'`,
      ),
  });
  await openChat(page, TOGETHER);
  const header = page.getByRole("toolbar");
  await header.getByText("@qinghe.example").waitFor();
  const name = header.getByRole("heading", { level: 1 }).getByRole("button");
  const [room, needed] = await name.evaluate((shown) => {
    const text = new Range();
    text.selectNodeContents(shown);
    return [shown, text].map((part) => part.getBoundingClientRect().width);
  });
  expect(room).toBeGreaterThanOrEqual(needed!); // a fraction of a pixel less would cut off letters
});

test("a chat with somebody outside offers to add them as a contact until they have agreed", async () => {
  const { app, page } = await signedIn();
  const { data } = await ask(page, "conversation/createConversation", { userIds: [WU], conversationName: "" });
  await tell(page, "notificationJumpToConversation", data.conversationId);
  const notice = page.getByRole("status").filter({ hasText: "添加对方为联系人" });
  await notice.getByRole("button", { name: "添加" }).click();
  await page.getByRole("dialog", { name: "发送添加申请" }).getByRole("textbox").fill("一起做年报");
  await page.keyboard.press("Enter");
  await page.getByText("已发送", { exact: true }).waitFor();
  const wu = await colleagueOf(app, "wuchangkong");
  const accepted = { userId: LIN, operateType: ExternalOperateType.kAgree };
  expect(await wu.ask("profile/operateExternalUserOrApply", accepted)).toMatchObject({ code: 0 });
  await notice.waitFor({ state: "detached" });
});

test("a group's menu opens its windows; muted members cannot write its notice and are told so", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await createGroup(page, "自己的群");
  const row = rowOf(page, "自己的群");
  await row.click({ button: "right" });
  await choose(app, "群管理");
  await theWindow("群管理");
  await row.click({ button: "right" });
  await choose(app, "写群公告");
  await (await pageOf(app, "群公告")).getByRole("textbox").waitFor();

  const conversationId = await createGroup(chen, "别人的群", [LIN, CHEN, ZHOU]);
  await ask(chen, "conversation/modifyConversationMemberGapType", {
    conversationId,
    userIds: [LIN],
    disableSendMsg: true,
    isRemove: false,
  });
  await rowOf(page, "别人的群").click({ button: "right" });
  await choose(app, "写群公告");
  await page.getByRole("dialog").getByText("你已经被群主或群管理员禁言，不能编辑群公告").waitFor();
});
