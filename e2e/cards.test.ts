import { rmSync } from "node:fs";
import type { Locator } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import type { MessageId, UserId } from "../src/bridge/ids.ts";
import type { MsgKvsUpdate } from "../src/bridge/pageMessage.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import type { App } from "./app.ts";
import { organisationIn } from "./app.ts";
import { LIN, openChat, TOGETHER, ZHOU } from "./chatting.ts";
import { inStore, openHistory, webPages } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { listeningBrowser } from "./programs.ts";
import { draw, picture, read, shows, text, type Written } from "./written.ts";

/** Opens the history window with the newest messages of the chat, and returns the position of one of them. */
async function openChatInHistory(app: App) {
  const page = await openHistory(app);
  await page
    .getByRole("listbox", { name: "搜索结果" })
    .getByRole("option", { name: /陈志远/ })
    .first()
    .click();
  return { page, rowOf: (id: MessageId) => page.getByRole("log").locator(`article[id$=":${id}"]`) };
}

test("a text shows mentions, faces, links and search hits of another window, and runs no markup", async () => {
  const hostile = `<img src=x onerror="document.title='run'"> file:///etc/passwd javascript:alert(1) `;
  const opened = listeningBrowser();
  const { app, page, ids, cards } = await read([
    text({ atUserId: LIN }, { text: "Plan 见 plans.example.com/a " }, { emotion: "[微笑]" }, { text: hostile }),
    text({ text: "https://work.kelvo.example/meeting/123" }),
  ]);
  const card = cards[0]!;
  const history = await openChatInHistory(app);
  const kvs = { searchTags: { all: ["plan"], chat: ["plan", "onerror"] } };
  const update: MsgKvsUpdate = { conversationId: TOGETHER, messageId: ids[0], kvs };
  await history.rowOf(ids[0]!).waitFor();
  await inStore(history.page, "updateMsgKvsBroadcast", update);
  for (const place of [history.rowOf(ids[0]!), card]) {
    await eventually(async () =>
      expect(await place.locator(".search_key_tag").allTextContents()).toEqual(["Plan", "plan", "onerror"]),
    );
  }
  await history.page.evaluate(() => ipcInvoke("invoke_current_window", "hide"));

  expect(await card.locator(".mention.me").textContent()).toContain("@林");
  expect(await card.locator("img").evaluateAll((faces: HTMLImageElement[]) => faces.map(({ alt }) => alt))).toEqual([
    "[微笑]",
  ]);
  expect(await card.textContent()).toContain(hostile);
  expect(await card.locator("[href]").allTextContents()).toEqual(["plans.example.com/a"]);
  expect(await page.title()).not.toBe("run");

  await cards[1]!.locator("[href]").click();
  await page.getByText("获取会议信息失败").waitFor();
  await card.locator("[href]").click();
  await eventually(() => expect(opened()).toBe("http://plans.example.com/a"));
});

test("pictures of every format and size are shown; a file that is no picture says so", async () => {
  const [png, tiff] = [await draw().png().toBuffer(), await draw().tiff().toBuffer()];
  const { page, cards } = await read([
    picture("扫描.tiff", tiff),
    picture("DSC.JPG", await draw().jpeg().toBuffer()),
    picture("misnamed.png", tiff),
    picture("large.png", await draw(4800, 200).png().toBuffer(), { width: 4800, height: 200, size: 3145729 }),
    picture("unknown.png", png, { width: 0, height: 0 }),
    picture("broken.png", Buffer.from("no picture")),
  ]);
  const [scan, photo, misnamed, large, unknown, broken] = cards as [Locator, ...Locator[]];
  for (const card of [scan, photo, misnamed, unknown]) await shows(card!, 200);
  await shows(large!, 2400);
  await broken!.getByRole("img", { name: "图片无法显示" }).waitFor();
  for (const card of [unknown, broken]) expect(await card!.boundingBox()).toMatchObject({ width: 200, height: 50 });

  const fileOf = async (card: Locator) => {
    const address = new URL((await card.locator("img").getAttribute("src"))!, page.url());
    return decodeURIComponent(address.pathname.slice("/local".length));
  };
  for (const card of [scan, photo!]) rmSync(await fileOf(card));
  await openChat(page, "FILEASSIST");
  await scan.waitFor({ state: "detached" });
  await openChat(page, TOGETHER);
  for (const card of [scan, photo!]) await shows(card, 200);
});

test("many accents on one letter stay inside their message", async () => {
  const heap = (letter: string, mark: string) => text({ text: `${letter}${mark.repeat(200)}` });
  const usual = text({ text: "正常的一句" });
  const { page, cards } = await read([usual, usual, heap("z", "\u0300\u0316"), usual, heap("ก", "็"), usual]);
  const pixels = async (card: Locator) =>
    sharp(await card.screenshot())
      .greyscale()
      .raw()
      .toBuffer();
  const [first, ...others] = await Promise.all([0, 1, 3, 5].map((at) => pixels(cards[at]!)));
  for (const other of others) {
    expect(other.length).toBe(first!.length);
    // Round corners may differ by one or two pixels. A watermark would change dozens.
    expect(other.filter((value, at) => value !== first![at]).length).toBeLessThan(9);
  }
  expect(await page.getByRole("log").evaluate((list) => list.scrollWidth - list.clientWidth)).toBe(0);
});

test("a white picture has a visible border on the white page", async () => {
  const white = await draw(200, 50, "white").png().toBuffer();
  const { cards } = await read([picture("empty.png", white)]);
  await shows(cards[0]!, 200);
  const middle = { top: 25, height: 1, left: 0, width: 100 };
  const [edge, ...inside] = await sharp(await cards[0]!.screenshot())
    .extract(middle)
    .greyscale()
    .raw()
    .toBuffer();
  expect(edge).toBeLessThan(230);
  expect(Math.min(...inside)).toBe(255);
});

test("a forwarded request for a chat can be read and forwarded, but not accepted", async () => {
  const asked = { applyUserId: ZHOU, applyTitle: "周若彤申请与你聊天", applyContent: "看方案", applyState: 0 } as const;
  const { page } = await read([
    () => ({ contentType: ContentType.kChatPermissionsApply, ...asked }),
    text({ text: "你看看" }),
  ]);
  const card = page.getByRole("article").filter({ hasText: asked.applyTitle });
  await card.getByRole("button", { name: "转发" }).waitFor();
  expect(await card.getByRole("button", { name: "通过" }).count()).toBe(0);
});

test("a contact card shows the person's current data unless they have left; others offer an authorisation", async () => {
  const { app, page } = await read([
    (change) => contentWritten(change, "!redPacket 红包已发出", []),
    (change) => contentWritten(change, "!contact a", [ZHOU]),
    (change) => contentWritten(change, "!authorisation 会议|邀请你使用会议", []),
    text({ text: "请联系她" }),
  ]);
  await page.getByText("红包已发出").first().waitFor();
  await page.getByRole("button", { name: "云服务授权" }).last().click();
  await page.getByText("已授权").waitFor();
  const card = page.getByRole("button", { name: "个人名片" }).last();
  await card.getByText("周若彤").waitFor();
  const profile = page.getByRole("dialog", { name: "周若彤" });
  for (const open of [() => card.dblclick(), () => card.press("Enter")]) {
    await open();
    await profile.getByText("zhouruotong@qinghe.example").waitFor();
    await page.keyboard.press("Escape");
    await profile.waitFor({ state: "detached" });
  }

  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => {
    change.run`UPDATE people SET status = 'left' WHERE id = ${ZHOU}`;
    change.announce("peopleChanged", { userIds: [ZHOU] });
  });
  organisation.close();
  await card.dblclick();
  await page.getByText(/管理员已将周若彤.*从单位中删除/).waitFor();
});

test("links and places open in the browser; the card of a record shows its first lines at any length", async () => {
  const opened = listeningBrowser();
  const said = (from: string, words: string) => ({
    type: ContentType.TEXT,
    richMessage: [{ text: words }],
    from,
    name: from,
    time: 1,
    sender: "" as UserId,
    uin: "",
    saasUin: "",
    corpanyId: "",
    corpanyName: "",
    conversationId: TOGETHER,
    avatarUrl: "",
    showConvNickName: false,
    netStatus: 0,
  });
  const record =
    (count: number, ...messages: ReturnType<typeof said>[]): Written =>
    () => ({
      contentType: ContentType.FORWARD,
      forwardMessage: { title: "群聊的聊天记录", count, isShareHistory: false, messages },
    });
  const hostile = "<b>粗</b>";
  const { app, cards } = await read([
    (change) => contentWritten(change, `!link ${hostile}|${hostile}|!=!=:https://docs.example/a`, []),
    (change) => contentWritten(change, "!location 南门停车场|青禾路 18 号|31.2|121.4", []),
    record(900, said("甲", hostile), said("乙", "二")),
    record(5, ...["一", "二", "三", "四", "五"].map((words) => said("甲", words))),
  ]);
  const [link, place, short, long] = cards as [Locator, Locator, Locator, Locator];
  expect(await link.locator("strong, .description").allTextContents()).toEqual([hostile, hostile]);
  await link.dblclick();
  await eventually(async () => expect(await webPages(app)).toEqual(["https://docs.example/a"]));
  await place.getByText("青禾路 18 号").waitFor();
  await place.press("Enter");
  await eventually(() => expect(opened()).toContain("31.2/121.4"));

  const linesOf = (card: Locator) => card.locator(".line").allTextContents();
  await eventually(async () => expect(await linesOf(short)).toEqual([`甲: ${hostile}`, "乙: 二"]));
  await eventually(async () => expect(await linesOf(long)).toEqual(["甲: 一", "甲: 二", "甲: 三"]));
  if (process.env.LOOK) await long.page().screenshot({ path: `${process.env.LOOK}/cards.png` });
});

test("restricted content of another network is never shown in any window until the rules change", async () => {
  const open = { restrictedImage: false, restrictedFileType: [], clickTips: "" };
  const restrictions = { in2out: open, out2in: { ...open, restrictedImage: true, clickTips: "请到外网查看" } };
  const png = await draw().png().toBuffer();
  const { app, page, ids, cards } = await read(
    [picture("outer.png", png, { netStatus: 1 }), picture("inner.png", png, { netStatus: 2 })],
    {
      policies: { netStatus: 2, restrictions },
      before: (page) => ask(page, "debug/disturb", { command: "restricted/getRestrictedType", code: 4 }),
    },
  );
  const [outer, inner] = cards as [Locator, Locator];
  await shows(inner, 200);
  await ask(page, "debug/disturb", { command: "restricted/getRestrictedType", times: 0 });
  await outer.getByText("无法查看").waitFor();
  await outer.dblclick();
  await page.getByText("请到外网查看").waitFor();
  await page.getByRole("button", { name: "确定" }).click();

  const history = await openChatInHistory(app);
  await history.rowOf(ids[0]!).getByText("无法查看").waitFor();
  const { data } = await ask(page, "message/getMessages", { messageIds: [ids[0]!] });
  const { url } = data.messages[0] as { url: string };
  expect(JSON.stringify(await ask(page, "debug/listCalls", { command: "message/downloadFile" }))).not.toContain(url);

  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => change.run`UPDATE policies SET value = '1' WHERE key = 'netStatus'`);
  organisation.close();
  await ask(page, "profile/syncCorpConfig");
  await shows(outer, 200);
  await shows(history.rowOf(ids[0]!).locator("[data-card]"), 200);
});

test("the space key opens the file or link of the selected message, and never scrolls", async () => {
  const { app, page } = await read([
    (change) => contentWritten(change, "!link 迁移方案|第三版|https://docs.qinghe.example/3", []),
    text({ text: "请看" }),
  ]);
  await page.getByRole("log").getByText("迁移方案").click();
  // Older messages may still be added above.
  const toEnd = () => page.getByRole("log").evaluate((list) => list.scrollHeight - list.scrollTop);
  const place = await toEnd();
  await page.keyboard.press("Space");
  await eventually(async () => expect(await webPages(app)).toEqual(["https://docs.qinghe.example/3"]));
  expect(await toEnd()).toBe(place);
});
