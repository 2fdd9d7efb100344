import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MessageId, UserId } from "../src/bridge/ids.ts";
import { clickLast } from "./app.ts";
import { CHEN, createGroup, LIN, messages, openChat, recordOf, say, TOGETHER, ZHOU } from "./chatting.ts";
import { hasKeys, open, pageOf, theWindow, titles } from "./childWindows.ts";
import { askToClose } from "./desktop.ts";
import { ask, callsOf, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { press } from "./input.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { rowOf } from "./writing.ts";
import { draw, picture, read } from "./written.ts";

const FORWARD = "message/forwardMessage";
const picker = (page: Page) => page.getByRole("dialog", { name: "选择聊天" });
const confirm = (page: Page) => picker(page).getByRole("button", { name: "确认" });
const offered = (page: Page) => picker(page).getByRole("listbox", { name: "会话列表" }).getByRole("option");
const chosen = (page: Page) => page.getByRole("listbox", { name: "已选择的聊天" }).getByRole("option");

test("a message can be forwarded by keyboard alone to a person found by name, and Escape cancels that", async () => {
  const { app, page } = await signedIn();
  const zhou = await signedInBeside(app, "zhouruotong");
  await say(await colleagueOf(app), "评审改到三点");
  await openChat(page, TOGETHER);
  const message = messages(page).getByText("评审改到三点");
  await message.click({ button: "right" });
  await choose(app, "转发");
  await picker(page).waitFor();
  await page.keyboard.press("Escape");
  await picker(page).waitFor({ state: "detached" });
  expect(await callsOf(page, FORWARD)).toEqual([]);

  await message.click({ button: "right" });
  await choose(app, "转发");
  await picker(page).waitFor();
  await page.keyboard.type("zhouruotong");
  await picker(page).getByRole("option", { name: "周若彤" }).first().waitFor();
  await page.keyboard.press("Enter");
  await chosen(page).filter({ hasText: "周若彤" }).waitFor();
  await page.keyboard.press("Enter");
  await picker(page).waitFor({ state: "detached" });
  await rowOf(zhou.page, "林晓雨").getByText("评审改到三点").waitFor();
});

test("a double click forwards once, and a chat that refused the message gets it by trying again", async () => {
  const { app, page } = await signedIn();
  await say(await colleagueOf(app), "看一下附件");
  await openChat(page, TOGETHER);
  await messages(page).getByText("看一下附件").click({ button: "right" });
  await choose(app, "转发");
  await offered(page).filter({ hasText: "外部聊天" }).click();
  await offered(page).filter({ hasText: "年报视觉设计" }).waitFor();
  await page.keyboard.press("Escape"); // leaves the folder, but not the picker
  for (const name of ["平台迁移专项组", "数据开放平台试点", "午饭去哪吃"]) {
    await offered(page).filter({ hasText: name }).click();
    await chosen(page).filter({ hasText: name }).waitFor();
  }
  await chosen(page).filter({ hasText: "午饭去哪吃" }).getByRole("button", { name: "移除" }).click();
  await expect.poll(() => chosen(page).count()).toBe(2);
  await ask(page, "debug/disturb", { command: FORWARD, code: -1, times: 1 });
  await confirm(page).dblclick();
  const report = page.getByRole("dialog", { name: "提示" });
  await report.getByText("平台迁移专项组").waitFor();
  expect(await report.getByText("数据开放平台试点").count()).toBe(0);
  await report.getByRole("button", { name: "重试" }).click();
  await page.getByText("已转发").waitFor();
  expect(await callsOf(page, FORWARD)).toHaveLength(3);
});

test("what is forwarded to several chats reaches all of them, although somebody quits at once", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const names = ["甲组", "乙组", "丙组"];
  const groups = await Promise.all(names.map((name) => createGroup(chen, name)));
  await say(chen, "看一下附件");
  await openChat(page, TOGETHER);
  await messages(page).getByText("看一下附件").click({ button: "right" });
  await choose(app, "转发");
  for (const name of names) await offered(page).filter({ hasText: name }).click();
  await ask(page, "debug/disturb", { command: FORWARD, delayMs: 700 });
  await confirm(page).click();
  await picker(page).waitFor({ state: "detached" });
  await hasKeys(page);
  await press("Control+q");
  expect(await app.ended()).toBe(0);
  const messageIds = await Promise.all(groups.map(async (id) => (await recordOf(chen, id)).lastMessageId));
  const { data } = await ask(chen, "message/getMessages", { messageIds });
  expect(data.messages.map((message) => JSON.stringify(message).includes("看一下附件"))).toEqual([true, true, true]);
});

test("a new request for the chat picker cancels the open one, and each gets exactly one answer", async () => {
  const { app, page } = await signedIn();
  const channel = (name: string) => `ipc_callback_${name}` as const;
  for (const name of ["a", "b"]) await listen(page, channel(name));
  await open(page, "showChatSelector", { param: { cbChannel: channel("a") } });
  await theWindow("选择聊天");
  await open(page, "showChatSelector", { param: { cbChannel: channel("b"), title: "分享给" } });
  await eventually(async () => expect(await heard(page, channel("a"))).toEqual([[{ data: null }]]));
  const window = await pageOf(app, "分享给");
  await window.getByRole("option", { name: "平台迁移专项组" }).click();
  await chosen(window).waitFor();
  await window.getByRole("button", { name: "创建新的聊天" }).click();
  await window.getByRole("treeitem", { name: "青禾研究院" }).first().waitFor();
  await theWindow("创建新的聊天");
  await window.keyboard.press("Escape");
  await theWindow("分享给");
  await window.getByRole("button", { name: "确认" }).click();
  await eventually(async () =>
    expect((await heard(page, channel("b")))[0]).toEqual([
      { data: [expect.objectContaining({ name: "平台迁移专项组" })] },
    ]),
  );
});

test("a picture can be forwarded from its window, and a link that a web application shares arrives", async () => {
  // Data after the end of a picture makes the file larger without changing what it shows.
  const bytes = Buffer.concat([await draw().png().toBuffer(), Buffer.alloc(6_000_000)]);
  const { app, page, cards } = await read([picture("图.png", bytes)]);
  await cards[0]!.dblclick();
  await theWindow("图片预览");
  const viewer = await pageOf(app, "图片预览");
  await viewer.locator("main img").click({ button: "right" });
  await choose(app, "转发");
  await theWindow("选择聊天");
  const window = await pageOf(app, "选择聊天");
  await window.getByRole("combobox").and(window.locator(":focus")).waitFor();
  await window.keyboard.type("年报视觉设计");
  await window.getByRole("option", { name: "年报视觉设计" }).first().click();
  await window.getByRole("button", { name: "确认" }).click();
  await window.getByText("外部沟通时，仅支持转发不大于6M的图片").waitFor();
  await window.getByRole("dialog", { name: "提示" }).getByRole("button", { name: "确定" }).click();
  await chosen(window).getByRole("button", { name: "移除" }).click();
  for (const name of ["午饭去哪吃", "许文博"]) await window.getByRole("option", { name }).click();
  await Promise.all([window.waitForEvent("close"), clickLast(window.getByRole("button", { name: "确认" }))]);
  await askToClose((await theWindow("图片预览")).id); // at once, before the second chat has got it
  for (const name of ["午饭去哪吃", "许文博"]) await rowOf(page, name).getByText("[图片]").waitFor();
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));

  const link = { title: "周报", description: "", imageUrl: "", url: "https://a.example/" };
  await page.evaluate(([id, link]) => ipcSend("webViewSendMessage", [{ conversationId: id }], link), [
    TOGETHER,
    link,
  ] as const);
  await rowOf(page, "陈志远").getByText("周报").waitFor();
});

test("a forwarding that fails after its window was closed still asks, although another picture is open by then", async () => {
  const bytes = await draw().png().toBuffer();
  const { app, page, cards } = await read([picture("甲.png", bytes), picture("乙.png", bytes)]);
  await cards[0]!.dblclick();
  await theWindow("图片预览");
  const viewer = await pageOf(app, "图片预览");
  await viewer.locator("main img").click({ button: "right" });
  await choose(app, "转发");
  await theWindow("选择聊天");
  const window = await pageOf(app, "选择聊天");
  await window.getByRole("option", { name: "午饭去哪吃" }).click();
  await ask(page, "debug/disturb", { command: "message/sendMessage", delayMs: 1000, code: -1, times: 1 });
  await Promise.all([window.waitForEvent("close"), clickLast(window.getByRole("button", { name: "确认" }))]);
  await askToClose((await theWindow("图片预览")).id);
  const again = viewer.getByRole("button", { name: "重试" });
  await again.waitFor();

  await cards[1]!.dblclick();
  await eventually(async () => expect((await titles()).filter((title) => title === "图片预览")).toHaveLength(2));
  await again.click();
  await rowOf(page, "午饭去哪吃").getByText("[图片]").waitFor();
});

test("a new member gets the selected history in its original order", async () => {
  const { app, page } = await signedIn();
  const group = await createGroup(page, "评审", [LIN, CHEN, "20000004" as UserId]);
  const ids: MessageId[] = [];
  for (const text of ["第一句", "第二句", "第三句", "第四句", "第五句"]) {
    const texts = [{ type: "text" as const, content: text }];
    ids.push((await ask(page, "message/sendMessage", { conversationId: group, texts })).data.messageId);
  }
  await ask(page, "conversation/addConversationMembers", { conversationId: group, userIds: [ZHOU] });
  await openChat(page, group);
  await page.getByRole("button", { name: "分享历史消息" }).click();
  const panel = page.getByRole("dialog", { name: "群聊的聊天记录" });
  const box = (text: string) => panel.getByRole("article").filter({ hasText: text }).getByRole("checkbox");
  await box("第五句").click();
  await box("第一句").click({ modifiers: ["Shift"] });
  await panel.getByText("已选择 5 条聊天记录").waitFor();
  // The line with the button is far above the view once others have written on.
  const chen = await colleagueOf(app);
  const texts = [{ type: "text" as const, content: "后来的" }];
  for (let times = 0; times < 150; times++) await ask(chen, "message/sendMessage", { conversationId: group, texts });
  await page.getByRole("option", { name: "评审" }).getByText("后来的").waitFor();
  await box("第二句").click();
  await box("第四句").click();
  await ask(page, "message/revokeMessage", { messageId: ids[4]! });
  await panel.getByText("已选择 2 条聊天记录").waitFor();
  await panel.getByRole("button", { name: "确定" }).click();
  await panel.waitFor({ state: "detached" });

  const zhou = await colleagueOf(app, "zhouruotong");
  const asked = { conversationId: group, firstMessageId: "0", isNew: false } as const;
  const { messages } = (await zhou.ask("message/getConversationMessages", asked)).data;
  expect(messages.filter((message) => "forwardMessage" in message)).toMatchObject([
    { forwardMessage: { isShareHistory: true, messages: ["第一句", "第三句"].map(said) } },
  ]);
});

const said = (text: string) => ({ richMessage: [{ text }] });
