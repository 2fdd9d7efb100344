/** Favourites: their window, their picker, and the window of a single one. */
import { existsSync, rmSync } from "node:fs";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MessageId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { type App, organisationIn } from "./app.ts";
import { inStore, pageOf, theWindow } from "./childWindows.ts";
import { dragTo, onScreen } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab } from "./frame.ts";
import { movePointer } from "./input.ts";
import { listeningBrowser } from "./programs.ts";
import { boxOf, rowOf } from "./writing.ts";
import { read, record, said, text, type Written } from "./written.ts";

const words = (content: string) => text({ text: content });
const line =
  (written: string): Written =>
  (change) =>
    contentWritten(change, written, []);

/** A favourite of each kind, with the name under which it is found. */
const ofEveryKind: [name: string, Written][] = [
  ["割接清单", words("割接清单已经核对过")],
  ["草图", line("!picture 400x200 草图")],
  ["预算测算表", line("!file 预算测算表.xlsx 2048")],
  ["山上的日出", line("!video sunrise|山上的日出|640x360|6")],
  ["语音", line("!voice 好的，我马上到")],
  ["园区东门", line("!link 园区东门封闭|请从南门进出|https://qinghe.example/gate")],
  ["科苑路", line("!location 青禾研究院 B 座|科苑路 18 号|31.2|121.4")],
  ["第三句", record("周会", [said(words("先说的")), said(words("第二句")), said(words("第三句"))])],
];

const keep = (page: Page, ...messageIds: MessageId[]) => ask(page, "conversation/collectMessages", { messageIds });

async function openFavourites(app: App, page: Page): Promise<Page> {
  await tab(page, "收藏").click();
  await theWindow("收藏");
  return pageOf(app, "收藏");
}

const rows = (page: Page) => page.getByRole("listbox", { name: "收藏" }).getByRole("option");
const counts = (list: Locator, count: number) => eventually(async () => expect(await list.count()).toBe(count));
const field = (page: Page) => page.getByRole("textbox", { name: "搜索" }).last();

async function look(page: Page, name: string): Promise<void> {
  if (!process.env.LOOK) return;
  await page.waitForTimeout(1000);
  await page.screenshot({ path: `${process.env.LOOK}/${name}.png` });
}

async function openPicker(app: App, page: Page): Promise<Locator> {
  await page.getByRole("toolbar").getByRole("button", { name: "更多" }).first().click();
  await choose(app, "收藏");
  return page.getByRole("dialog", { name: "收藏" });
}

/** Finds and selects a favourite with the keyboard only. */
async function find(window: Page, ids: MessageId[], name: string): Promise<void> {
  await field(window).fill(name);
  const messageId = ids[ofEveryKind.findIndex(([found]) => found === name)];
  await eventually(async () => {
    expect(await inStore(window, "favoriteData")).toMatchObject({ searchFavoriteMessages: [{ messageId }] });
  });
  await field(window).press("ArrowDown");
  await rows(window).and(window.locator("[aria-selected=true]")).waitFor();
}

test("favourites of every kind are found and opened, also when their messages were deleted", async () => {
  const opened = listeningBrowser();
  const { app, page, ids } = await read(ofEveryKind.map(([, written]) => written));
  const window = await openFavourites(app, page);
  await window.getByText("当前没有收藏").waitFor();
  const organisation = openOrganisation(organisationIn(app.dataDir));
  const past = Date.parse("2023-12-28T10:00:00") / 1000;
  organisation.commit((change) => change.run`UPDATE messages SET time = ${past} WHERE id = ${ids[0]!}`);
  organisation.close();
  await inStore(page, "collectMessages", { messageIds: ids });
  await ask(page, "message/deleteMessages", { messageIds: ids });
  await counts(rows(window), ids.length);
  await look(window, "favourites");

  const openFound = async (name: string) => {
    await find(window, ids, name);
    await window.keyboard.press("Enter");
  };
  await openFound("割接清单");
  const title = "陈志远(Zhiyuan Chen)的聊天记录";
  await theWindow(title);
  const own = await pageOf(app, title);
  await own.getByText("割接清单已经核对过").waitFor();
  await own.getByText("2023-12-28").waitFor();
  await own.getByText(/^收藏于\d{4}年\d{1,2}月\d{1,2}日$/).waitFor();
  await look(own, "text");
  await openFound("草图");
  await theWindow("图片预览");
  await openFound("预算测算表");
  await eventually(() => expect(opened()).toMatch(/预算测算表.*\.xlsx$/));
  // After the file was deleted from the disk it is downloaded again.
  const file = decodeURI(opened().split("\n").at(-1)!.replace("file://", ""));
  rmSync(file);
  await window.keyboard.press("Enter");
  await eventually(() => expect(existsSync(file)).toBe(true));
  await eventually(() => expect(opened().split("\n")).toHaveLength(2));
  await openFound("第三句");
  await theWindow("周会");
  await (await pageOf(app, "周会")).getByText("第三句").waitFor();
});

test("a favourite can be copied, forwarded and played, and its removal reaches every list", async () => {
  const { app, page, ids } = await read(ofEveryKind.map(([, written]) => written));
  await keep(page, ...ids);
  const window = await openFavourites(app, page);
  await find(window, ids, "园区东门");
  await window.keyboard.press("Control+c");
  await boxOf(page).click();
  await eventually(async () => {
    await page.keyboard.press("Control+v");
    await boxOf(page).getByText("园区东门封闭").first().waitFor({ timeout: 500 });
  });
  await rows(window).click({ button: "right" });
  await choose(app, "转发");
  await theWindow("选择聊天");
  const chats = await pageOf(app, "选择聊天");
  for (const name of ["陈志远(Zhiyuan Chen)", "午饭去哪吃"]) await chats.getByRole("option", { name }).click();
  await ask(page, "debug/disturb", { command: "message/forwardMessage", code: -1, times: 1 });
  await chats.getByRole("button", { name: "确认" }).click();
  await window.getByText("陈志远(Zhiyuan Chen): ").waitFor(); // a chat of two people has no name of its own
  await window.getByRole("button", { name: "重试" }).click();
  await rowOf(page, "午饭去哪吃").getByText("[链接]").waitFor();
  await window.getByText("已转发").waitFor();

  await field(window).fill("");
  const picker = await openPicker(app, page);
  for (const one of [window, page]) await counts(rows(one), ids.length);
  await rows(window).getByText("语音").dblclick();
  const own = await pageOf(app, "陈志远(Zhiyuan Chen)的聊天记录");
  await own.getByRole("button", { name: /^语音，\d+秒$/ }).click();
  await own.getByRole("button", { name: /^语音/, pressed: true }).waitFor();
  await look(own, "voice");
  await rows(window).getByText("语音").click({ button: "right" });
  await choose(app, "取消收藏");
  await own.getByText("已取消收藏").waitFor();
  for (const one of [window, page]) await rows(one).getByText("语音").waitFor({ state: "detached" });
  await picker.press("Escape");
  await picker.waitFor({ state: "detached" });
});

test("a favourite of every kind can be inserted into a message, except for voice messages", async () => {
  const { app, page, ids } = await read(ofEveryKind.map(([, written]) => written));
  await keep(page, ...ids);
  await rowOf(page, "午饭去哪吃").click();
  for (const [name] of ofEveryKind) {
    const picker = await openPicker(app, page);
    await counts(rows(page), ids.length);
    await field(page).fill(name === "语音" ? "" : name);
    if (name !== "语音") await counts(rows(page), 1);
    // Clicks on the card, because its disabled parts must not keep the row from being chosen.
    await (name === "语音" ? rows(page).filter({ hasText: name }) : rows(page)).click({ position: { x: 40, y: 50 } });
    await picker.getByRole("button", { name: "确定" }).click();
    if (name === "语音") {
      await picker.getByText("收藏的语音不支持操作").waitFor();
      await look(page, "picker");
      await picker.getByRole("button", { name: "取消" }).click();
    }
    await picker.waitFor({ state: "detached" });
  }
  // After the choice the text box has the focus.
  await page.keyboard.type("请看");
  await look(page, "message");
  await boxOf(page).press("Enter");
  await eventually(async () => {
    const { conversations } = (await ask(page, "conversation/getConversations", { filterType: "allActive" })).data;
    const { conversationId } = conversations.find(({ name }) => name === "午饭去哪吃")!;
    const asked = { conversationId, count: 8, firstMessageId: "0", isNew: false } as const;
    const { messages } = (await ask(page, "message/getConversationMessages", asked)).data;
    expect(messages.map(({ contentType }) => contentType).reverse()).toEqual([0, 1, 3, 5, 13, 6, 4, 0]);
  });
});

test("the list loads to its end and repeats failures; new favourites come first, and markup is text", async () => {
  const hostile = `<img src=x onerror="document.title='run'"> amp`;
  const { app, page, ids } = await read([words("说了很多遍"), words(hostile)]);
  await keep(page, ids[0]!);
  const store = openOrganisation(organisationIn(app.dataDir));
  store.commit((change) => {
    for (let hours = 1; hours < 45; hours++) {
      change.run`
        INSERT INTO favourites (owner, type, time, conversation_name, messages, words)
        SELECT owner, type, time - 3600 * ${hours}, conversation_name, messages, words FROM favourites WHERE id = 1`;
    }
  });
  store.close();
  const failOnce = (command: string) => ask(page, "debug/disturb", { command, code: 4, times: 1 });
  await failOnce("conversation/fetchCollections");
  const window = await openFavourites(app, page);
  const again = window.getByRole("alert").getByRole("button", { name: "重试" });
  await again.click();
  await rows(window).first().click();

  const listed = async () => {
    const { favoriteMessages } = (await inStore(window, "favoriteData")) as { favoriteMessages: unknown[] };
    return favoriteMessages.length;
  };
  await failOnce("conversation/fetchCollections");
  await window.keyboard.press("End");
  await again.waitFor();
  expect(await listed()).toBe(20);
  await again.click();
  await rows(window).first().click();
  const asked = async () => (await callsOf(page, "conversation/fetchCollections")).length;
  // Three pages, two failures, and an empty page at the end. Each page is loaded only when the last rows are visible.
  await eventually(async () => {
    await window.keyboard.press("End");
    expect([await listed(), await asked()]).toEqual([45, 6]);
  });

  await window.keyboard.press("Home");
  await page.getByText(hostile).last().click({ button: "right" });
  await choose(app, "收藏");
  await rows(window).first().getByText(hostile).waitFor();
  await failOnce("conversation/searchCollections");
  await field(window).fill("AMP");
  await again.click();
  await rows(window).locator(".search_key_tag").getByText("amp", { exact: true }).waitFor();
  expect(await rows(window).getByText(hostile).count()).toBe(1);
  expect(await window.title()).toBe("收藏");
  await field(window).press("Escape");
  await rows(window).nth(1).waitFor();
  expect(await field(window).inputValue()).toBe("");
  await window.evaluate(() => document.documentElement.setAttribute("data-size", "3"));
  await look(window, "largest");
});

test("a favourite can be dragged from its picker into the text box, and the picker appears again", async () => {
  const { app, page, ids } = await read([
    line("!link 园区东门封闭|请从南门进出|https://a.example/gate"),
    line("!file 方案.docx 2048"),
  ]);
  await keep(page, ...ids);
  const picker = await openPicker(app, page);
  for (const name of ["园区东门封闭", "方案"]) {
    await dragTo(picker.getByText(name), boxOf(page));
    await boxOf(page).getByText(name).waitFor();
    await movePointer(await onScreen(rowOf(page, "周若彤")));
    await picker.waitFor();
  }
  await picker.press("Escape");
  await picker.waitFor({ state: "detached" });
});
