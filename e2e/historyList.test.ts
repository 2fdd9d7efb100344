/** The list of past messages, which the message manager and the history beside a chat share. */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MessageId } from "../src/bridge/ids.ts";
import { field, openChat, say, sayMany, TOGETHER } from "./chatting.ts";
import { openHistory } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const HOSTILE = `<img src=x onerror="document.title='run'"> amp`;

/** Opens the chat in the message manager without a search. */
const show = (history: Page, name: string | RegExp) =>
  history.getByRole("listbox", { name: "搜索结果" }).getByRole("option", { name }).first().click();

const listIn = (history: Page) => history.getByRole("log");
const besideChat = (page: Page) => page.getByRole("complementary", { name: "消息记录" }).getByRole("log");
const rowOf = (list: Locator, id: MessageId) => list.locator(`article[id$=":${id}"]`);
const last = (list: Locator) => list.getByRole("article").last();

/** Turns the wheel. Returns the largest movement of a row between two frames, and whether a message was shown twice. */
async function read(page: Page, list: Locator, deltaY: number, turns: number) {
  await list.hover();
  await list.evaluate((view) => {
    const seen = { furthest: 0, isDouble: false, isOver: false };
    Reflect.set(globalThis, "seen", seen);
    let before = new Map<string, number>();
    const look = () => {
      const area = view.getBoundingClientRect();
      const rows = [...view.querySelectorAll("article")].map((row) => ({
        id: row.id,
        box: row.getBoundingClientRect(),
      }));
      const inSight = rows.filter(({ box }) => box.bottom > area.top && box.top < area.bottom);
      const now = new Map(inSight.map(({ id, box }) => [id, box.top]));
      for (const [id, top] of now) seen.furthest = Math.max(seen.furthest, Math.abs(top - (before.get(id) ?? top)));
      seen.isDouble ||= new Set(rows.map(({ id }) => id)).size < rows.length;
      before = now;
      if (!seen.isOver) requestAnimationFrame(look);
    };
    look();
  });
  for (let turn = 0; turn < turns; turn++) {
    await page.mouse.wheel(0, deltaY);
    // One step for each frame, because several steps would be drawn together.
    await page.evaluate(() => new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted))));
  }
  return page.evaluate(() => {
    const seen = Reflect.get(globalThis, "seen");
    seen.isOver = true;
    return seen;
  });
}

test("a search hit is marked between its neighbours, and after quick changes the last chosen one is shown", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  await sayMany(chen, "早些", 60);
  const hit = await say(chen, HOSTILE);
  await sayMany(chen, "晚些", 60);
  const history = await openHistory(app);
  const list = listIn(history);
  await history.getByRole("combobox", { name: "搜索" }).fill("amp");
  await history.keyboard.press("Enter");
  const found = history.getByRole("listbox", { name: "搜索结果" }).locator("mark", { hasText: "amp" });
  await found.click();
  const row = rowOf(list, hit);
  await row.locator(".search_key_tag").getByText("amp", { exact: true }).waitFor();
  expect(await row.textContent()).toContain(HOSTILE);
  const isInMiddle = async () => {
    const [box, view] = await Promise.all([row.boundingBox(), list.boundingBox()]);
    return box !== null && Math.abs(box.y + box.height / 2 - view!.y - view!.height / 2) < box.height;
  };
  await eventually(async () => expect(await isInMiddle()).toBe(true));
  await list.getByText("早些 60", { exact: true }).waitFor();
  await list.getByText("晚些 1", { exact: true }).waitFor();

  for (const [deltaY, text] of [
    [-100, "早些 20"],
    [100, "晚些 40"],
  ] as const) {
    await eventually(async () => {
      expect(await read(history, list, deltaY, 10)).toMatchObject({ furthest: 100, isDouble: false });
      expect(await list.getByText(text, { exact: true }).count()).toBe(1);
    });
  }

  await found.click();
  await eventually(async () => expect(await isInMiddle()).toBe(true));

  await history.getByRole("button", { name: "清空" }).click();
  for (let time = 0; time < 5; time++) for (const name of [/平台迁移专项组/, /陈志远/]) await show(history, name);
  await eventually(async () => expect(await last(list).textContent()).toContain("晚些 60"));
  expect(await list.getByText("amp", { exact: true }).count()).toBe(0);
  expect(await history.title()).toBe("消息管理器");
});

test("a colleague's new and recalled messages appear in both history lists, which read on after a failure", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await sayMany(chen, "旧的", 80);
  await openChat(page, TOGETHER);
  await page.keyboard.press("Alt+H");
  const history = await openHistory(app);
  await show(history, /陈志远/);
  const lists = [listIn(history), besideChat(page)];
  for (const list of lists) await last(list).getByText("旧的 80").waitFor();

  const id = await say(chen, "说错了");
  for (const list of lists) await last(list).getByText("说错了").waitFor();
  await ask(chen, "message/revokeMessage", { messageId: id });
  for (const list of lists) await last(list).getByText("撤回了一条消息").waitFor();

  await ask(page, "debug/disturb", { command: "message/getConversationMessages", code: 1 });
  for (const list of lists) {
    const retry = list.getByRole("button", { name: "重试" });
    await eventually(async () => {
      await list.evaluate((view) => view.scrollTo(0, 0));
      expect(await retry.isVisible()).toBe(true);
    });
  }
  await ask(page, "debug/disturb", { command: "message/getConversationMessages" });
  for (const list of lists) {
    await list.getByRole("button", { name: "重试" }).click();
    await eventually(async () => {
      await list.evaluate((view) => view.scrollTo(0, 0));
      expect(await list.getByText("旧的 1", { exact: true }).count()).toBe(1);
    });
  }
});

test("messages can be selected, copied and opened by keyboard, and several be copied by menu", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await sayMany(chen, "第", 3);
  const history = await openHistory(app);
  await show(history, /陈志远/);
  const list = listIn(history);
  await last(list).getByText("第 3").waitFor();
  await openChat(page, TOGETHER);
  await field(page).fill("别的");
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Control+C");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe("别的"));

  await list.focus();
  await history.keyboard.press("Control+C");
  for (const key of ["ArrowUp", "ArrowUp"]) await history.keyboard.press(key);
  expect(await clipboardAs("UTF8_STRING")).toBe("别的");
  await history.keyboard.press("Control+C");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe("第 2"));

  await list.getByText("第 1", { exact: true }).click();
  await list.getByText("第 3", { exact: true }).click({ modifiers: ["Shift"] });
  await list.getByText("第 2", { exact: true }).click({ button: "right" });
  await choose(app, "复制");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toMatch(/第 1\n\n.+\n第 2\n\n.+\n第 3/));
});
