/** Calls of web pages that open chats and show people. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { messages } from "./chatting.ts";
import { open, pageOf } from "./childWindows.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { dialogPage } from "./signIn.ts";
import { signedIn } from "./situations.ts";
import { clickIn } from "./tabPages.ts";
import { talkingSite } from "./talkingSite.ts";

/** Opens a page of a foreign site in its own window. It may do little before somebody has clicked in it. */
async function openPage() {
  const shop = await talkingSite({ "/": " " });
  const situation = await signedIn();
  const tag = { tagId: shop.origin, homeUrl: `${shop.origin}/`, name: "Page" };
  await open(situation.page, "showBrowserWin", { params: { browserWinData: { tag } } });
  const call = (name: string, params: object) =>
    shop.run("/", `call(${JSON.stringify(name)}, ${JSON.stringify(params)})`);
  const window = await eventually(() => pageOf(situation.app, "Page"));
  await clickIn(window, shop, "/", "Page");
  return { ...situation, shop, call, window };
}

const answer = (window: Page, name: string) =>
  window.getByRole("dialog").getByRole("button", { name, exact: true }).click();

test("a page can create a group and send a link there, if the person agrees", async () => {
  const { app, page, shop, window, call } = await openPage();
  expect(await call("openEnterpriseChat", { userIds: "nobody" })).toEqual({
    errMsg: "openEnterpriseChat:fail",
    error: 3,
  });
  const made = call("openEnterpriseChat", { userIds: "chenzhiyuan;shenjiashu", groupName: "采购" });
  expect(await window.getByRole("dialog", { name: "创建群聊" }).innerText()).toContain("3");
  await answer(window, "确定");
  const { errMsg, chatId } = (await made) as Record<string, string>;
  expect(errMsg).toBe("openEnterpriseChat:ok");
  await page.getByRole("heading", { name: "采购" }).waitFor();

  const withMessage = JSON.stringify({ chatId, msg: { desc: "三台" } });
  await shop.run("/", `void call("openChatWithMsg", ${withMessage})`); // this call gets no answer
  await window.getByRole("dialog", { name: "发送给" }).getByText("[链接]Page").waitFor();
  await answer(window, "确定");
  await messages(page).filter({ hasText: "三台" }).waitFor();

  // From here on the page itself chooses what is forwarded.
  await shop.run("/", "void (wanted = hear('menu:share:appmessage').then(() => 'forward'))");
  const before = await shop.run("/", "Promise.race([wanted, call('agentConfig')])");
  expect(before).toEqual({ err_msg: "agentConfig:fail" });
  await window.getByRole("button", { name: "转发" }).click();
  expect(await shop.run("/", "wanted")).toBe("forward");
  const choose = async (answer: string) => {
    const sent = call("sendAppMessage", { title: "报价", link: "https://a.example/" });
    const picker = await eventually(() => pageOf(app, "选择聊天"));
    if (answer === "确认") await picker.getByText("采购").first().click();
    await picker.getByRole("button", { name: answer, exact: true }).click();
    return sent;
  };
  expect(await choose("取消")).toEqual({ errMsg: "sendAppMessage:cancel" });
  expect(await choose("确认")).toEqual({ errMsg: "sendAppMessage:ok" });
  await window.getByText("已转发").waitFor();
  await messages(page).filter({ hasText: "报价" }).waitFor();
});

test("a page gets picked people by its own ids, and shares or calls only with the person's consent", async () => {
  const { app, page, shop, window, call } = await openPage();
  const given = { fromDepartmentId: 0, mode: "multi", type: ["user"] };
  for (const [wrong, name] of [
    [{ fromDepartmentId: undefined }, "fromDepartmentId"],
    [{ mode: "all" }, "mode"],
    [{ type: "user" }, "type"],
    [{ mode: "single", selectedUserIds: ["a", "b"] }, "mode"],
    [{ includeExternalContact: 2 }, "includeExternalContact"],
  ] as const) {
    const answered = { errMsg: "selectEnterpriseContact:fail", err_code: `parameter ${name} error` };
    expect(await call("selectEnterpriseContact", { ...given, ...wrong })).toEqual(answered);
  }

  const picking = call("selectEnterpriseContact", { ...given, selectedUserIds: ["chenzhiyuan"] });
  const picked = window.getByRole("listbox", { name: "已选择的联系人" });
  await picked.getByText("陈志远").waitFor();
  await window.keyboard.type("shenjiashu");
  await window.getByRole("treeitem").filter({ hasText: "沈嘉树" }).first().click();
  await picked.getByText("沈嘉树").waitFor();
  // A link opens beside the page meanwhile. Whoever comes back goes on to type names.
  const tag = { tagId: "beside", homeUrl: `${shop.origin}/beside`, name: "Beside" };
  await open(page, "showBrowserWin", { params: { browserWinData: { tag } } });
  await window.getByRole("tab", { name: "Beside", selected: true }).waitFor();
  await shop.run("/beside", "document.title");
  const { x, y } = (await window.getByRole("tab", { name: "Page" }).boundingBox())!;
  const [left, top] = await window.evaluate(() => [screenX, screenY] as const);
  await click({ x: left + x + 40, y: top + y + 15 });
  await picked.getByText("沈嘉树").waitFor();
  await press(..."tyt", "Enter");
  await picked.getByText("唐雨桐").waitFor();
  await answer(window, "确定");
  expect(await picking).toMatchObject({
    err_msg: "selectEnterpriseContact:ok",
    result: {
      departmentList: [],
      userList: [{ id: "chenzhiyuan", name: "陈志远" }, { id: "shenjiashu" }, { id: "tangyutong" }],
    },
  });
  const emptying = call("selectEnterpriseContact", { ...given, selectedUserIds: ["chenzhiyuan"] });
  await window.getByRole("button", { name: "移除", exact: true }).click();
  await answer(window, "确定");
  expect(await emptying).toMatchObject({ result: { userList: [] } });

  const shared = call("shareAppMessage", { title: "A" });
  const picker = await eventually(() => pageOf(app, "选择聊天"));
  await picker.getByRole("button", { name: "取消", exact: true }).click();
  expect(await shared).toEqual({ errMsg: "shareAppMessage:cancle" });

  const called = call("openUserVoip", { mode: "multi" });
  await (await dialogPage(app)).getByRole("button", { name: "允许" }).click();
  expect(await called).toEqual({ errMsg: "openUserVoip:fail", err_info: "接收人为空" });
  expect(await call("openUserProfile", { type: 1, userid: "chenzhiyuan" })).toEqual({ errMsg: "openUserProfile:ok" });
  await expect.poll(() => window.evaluate(() => ipcInvoke("invoke_profile_manager", "isProfileWinShow"))).toBe(true);
});
