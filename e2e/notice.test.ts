import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { type App, clickLast, pressLast } from "./app.ts";
import { CHEN, createGroup, LIN, messages, recordOf, ZHOU } from "./chatting.ts";
import { open, pageOf, theWindow, titles } from "./childWindows.ts";
import { askToClose } from "./desktop.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

const TITLE = "群公告";

async function openNotice(app: App, id: ConversationId, type: "edit" | "view"): Promise<Page> {
  await open(app.mainPage(), "showPublicBoard", { type, noticeConversation: await recordOf(app.mainPage(), id) });
  return pageOf(app, TITLE);
}

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const noticeOf = async (by: Asker, id: ConversationId) => (await recordOf(by, id)).notice[0]?.content;

test("a group notice reaches chat and window of the others, and markup in it is text", async () => {
  const lin = await signedIn();
  const chen = await signedInBeside(lin.app, "chenzhiyuan");
  const id = await createGroup(lin.page, "割接", [LIN, CHEN, ZHOU]);
  const text = '今晚 22:00 <img src="x" onerror="document.title=1"> 见 https://wiki.qinghe.example/cutover';

  const editor = await openNotice(lin.app, id, "edit");
  await editor.locator("textarea:focus").waitFor();
  expect(await editor.getByRole("button", { name: "发布" }).isDisabled()).toBe(true);
  await editor.keyboard.type("  ");
  expect(await editor.getByRole("button", { name: "发布" }).isDisabled()).toBe(true);
  await editor.getByRole("textbox").fill(text);
  await press(editor, "发布");
  await editor.getByText("该公告会通知全部群成员，是否发布？").waitFor();
  await press(editor, "确定");
  await eventually(async () => expect(await titles()).not.toContain(TITLE));

  await chen.page.locator(`[role=option][id="${id}"]`).click();
  await messages(chen.page).filter({ hasText: "今晚 22:00 <img" }).waitFor();
  await chen.page.getByRole("complementary", { name: "群成员" }).getByText("今晚 22:00 <img").waitFor();
  const reader = await openNotice(chen.app, id, "view");
  await reader.getByRole("article").getByText("今晚 22:00 <img").waitFor();
  expect(await reader.getByRole("article").locator("img").count()).toBe(0);
  expect(await reader.getByRole("article").locator(".span_link_msg").innerText()).toBe(
    "https://wiki.qinghe.example/cutover",
  );
  await reader.getByRole("heading", { name: "林晓雨" }).waitFor();

  // Further notices appear immediately, and those that come while the client is in the tray once it is shown again.
  const publish = (content: string) =>
    ask(lin.page, "conversation/publishConversationNotice", {
      conversationId: id,
      notice: [{ type: "text", content }],
    });
  await publish("改到明晚");
  await reader.getByText("改到明晚").waitFor();
  await chen.page.evaluate(() => void ipcInvoke("invoke_main_window", "hide"));
  await eventually(async () => expect(await titles()).not.toContain(TITLE));
  await publish("改到周五");
  await eventually(async () => expect(await noticeOf(chen.page, id)).toBe("改到周五"));
  await chen.page.evaluate(() => void ipcInvoke("invoke_main_window", "show"));
  await reader.getByText("改到周五").waitFor();
  await press(reader, "编辑");
  await reader.getByRole("textbox").fill("");
  await press(reader, "发布");
  await reader.getByText("确认清空群公告？").waitFor();
  await press(reader, "确定");
  await eventually(async () => expect(await noticeOf(lin.page, id)).toBeUndefined());
});

test("closing a notice asks if it was changed, whoever closes it", async () => {
  const { app, page: main } = await signedIn();
  const id = await createGroup(main, "割接");
  let page = await openNotice(app, id, "edit");
  await page.getByRole("textbox").fill("写了一半");
  const closings = [
    () => page.getByRole("button", { name: "关闭" }).click(),
    () => page.keyboard.press("Escape"),
    async () => askToClose((await theWindow(TITLE)).id),
    () => press(page, "取消"),
  ];
  for (const close of closings) {
    await close();
    await page.getByText("退出本次编辑？").waitFor();
    await press(page, "继续编辑");
    await page.locator("textarea:focus").waitFor();
    expect(await page.getByRole("textbox").inputValue()).toBe("写了一半");
  }
  await page.keyboard.press("Escape");
  await clickLast(page.getByRole("button", { name: "退出" }));
  await eventually(async () => expect(await titles()).not.toContain(TITLE));

  page = await openNotice(app, id, "edit");
  await page.locator("textarea:focus").waitFor();
  await pressLast(page, "Escape");
  await eventually(async () => expect(await titles()).not.toContain(TITLE));
});

test("the text of a notice stays if it cannot be published or another notice is opened", async () => {
  const { app, page: main } = await signedIn();
  const [id, other] = [await createGroup(main, "割接"), await createGroup(main, "午饭")];
  const page = await openNotice(app, id, "edit");
  await page.getByRole("textbox").fill("今晚 22:00");
  const reachable = (isNetworkReachable: boolean) =>
    ask(main, "debug/pushEvent", { eventName: "network/change", eventData: { isNetworkReachable } });

  await reachable(false);
  await press(page, "发布");
  await page.getByText("网络不可用").waitFor();
  await reachable(true);
  await page.getByText("网络不可用").waitFor({ state: "detached" });
  await ask(main, "debug/disturb", { command: "conversation/publishConversationNotice", code: 72, times: 1 });
  await press(page, "发布");
  await press(page, "确定");
  await page.getByText("你已退出群聊，不可以发布群公告").waitFor();

  await open(main, "showPublicBoard", { type: "view", noticeConversation: await recordOf(main, other) });
  await main.getByText("当前正在编辑群公告，无法编辑其他群公告").waitFor();
  expect(await page.getByRole("textbox").inputValue()).toBe("今晚 22:00");
  await press(page, "发布");
  await press(page, "确定");
  await eventually(async () => expect(await noticeOf(main, id)).toBe("今晚 22:00"));
  expect(await noticeOf(main, other)).toBeUndefined();
});

test("publishing over a notice that somebody has not seen yet tells them whose it is", async () => {
  const { app, page: main } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(main, "割接");
  const publish = (content: string) =>
    ask(chen, "conversation/publishConversationNotice", {
      conversationId: id,
      notice: content ? [{ type: "text" as const, content }] : [],
    });
  await publish("今晚 22:00 割节");
  await eventually(async () => expect(await noticeOf(main, id)).toBe("今晚 22:00 割节"));
  let page = await openNotice(app, id, "edit");
  await page.getByRole("textbox").fill("今晚 22:00 割接");

  // This window is hidden with the main window and gets no messages meanwhile.
  const ofMain = (operation: "hide" | "present") =>
    main.evaluate((name) => void ipcInvoke("invoke_main_window", name), operation);
  await ofMain("hide");
  await eventually(async () => expect(await titles()).not.toContain(TITLE));
  await publish("带上工牌");
  await eventually(async () => expect(await noticeOf(main, id)).toBe("带上工牌"));
  await ofMain("present");
  await theWindow(TITLE);
  await press(page, "发布");
  const question = () => page.getByText("陈志远(Zhiyuan Chen)在你编辑期间修改了群公告，是否替换？");
  await question().waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "取消" }).click();
  await page.getByRole("textbox").and(page.locator(":focus")).waitFor();
  expect(await noticeOf(main, id)).toBe("带上工牌");

  // After the window was closed, its unfinished text is still there.
  const gone = page.waitForEvent("close");
  // the page closes before it can answer
  await page.evaluate(() => void ipcInvoke("invoke_current_window", "destroy")).catch(() => {});
  await gone;
  await eventually(async () => expect(await titles()).not.toContain(TITLE));
  page = await openNotice(app, id, "edit");
  await page.getByText("已恢复上次未发布的内容").waitFor();
  await press(page, "发布");
  await question().waitFor();
});

test("people who may not write the notice can read it and see who may", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(chen, "割接");
  const notice = [{ type: "text" as const, content: "今晚 22:00" }];
  await ask(chen, "conversation/publishConversationNotice", { conversationId: id, notice });
  const page = await openNotice(app, id, "view");
  await page.getByRole("button", { name: "编辑" }).waitFor();

  const mute = { conversationId: id, userIds: [LIN], disableSendMsg: true };
  await ask(chen, "conversation/modifyConversationMemberGapType", mute);
  await eventually(async () => {
    await press(page, "编辑");
    await page.getByText("你已经被群主或群管理员禁言，不能编辑群公告").waitFor({ timeout: 1000 });
  });
  await press(page, "确定");
  await ask(chen, "conversation/changeConversationMasterControl", { conversationId: id, isMasterControl: true });
  await page.getByText("—— 仅群主或管理员可编辑 ——").waitFor();
  await ask(chen, "conversation/removeConversationMembers", { conversationId: id, userIds: [LIN] });
  await eventually(async () => expect(await page.getByRole("button", { name: "编辑" }).isDisabled()).toBe(true));
});
