import { existsSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { addChats } from "../scripts/makeChats.ts";
import type { MessageId, UserId } from "../src/bridge/ids.ts";
import {
  CHEN,
  createGroup,
  field,
  LIN,
  listOf,
  messages,
  openChat,
  recordOf,
  say,
  sayMany,
  staysAtEnd,
  TOGETHER,
  ZHOU,
} from "./chatting.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

async function startTwo() {
  const lin = await signedIn();
  const chen = await signedInBeside(lin.app, "chenzhiyuan");
  return { lin: lin.page, chen: chen.page, folder: chen.app.dataDir };
}

test("typed text arrives unchanged, and the sender sees that it was read", async () => {
  const { lin, chen } = await startTwo();
  await openChat(lin, TOGETHER);
  await field(lin).fill(`<img src=x onerror="document.title='run'">`);
  await lin.keyboard.press("Control+Enter");
  await lin.keyboard.type("https://a.example/?a=1");
  await lin.keyboard.press("Enter");

  const own = messages(lin).last();
  await own.getByText("<img src=x").waitFor();
  await staysAtEnd(lin);

  await openChat(chen, TOGETHER);
  const received = messages(chen).last();
  await eventually(async () =>
    expect(await received.locator(".bubble").innerText()).toBe(
      `<img src=x onerror="document.title='run'">\nhttps://a.example/?a=1`,
    ),
  );
  expect(await chen.title()).not.toBe("run");
  await own.getByRole("img", { name: "全部已读" }).waitFor();
});

test("new messages do not move somebody who reads older ones: a button counts them and leads to the first", async () => {
  const { app, page: lin } = await signedIn();
  const chen = await colleagueOf(app);
  await sayMany(chen, "旧", 30);
  await openChat(lin, TOGETHER);
  await messages(lin).getByText("旧 30", { exact: true }).waitFor();
  await staysAtEnd(lin);
  // Whoever scrolls up sooner has not seen the newest ones, which are then counted too.
  await eventually(async () => expect((await recordOf(lin, TOGETHER)).unreadCount).toBe(0));

  await listOf(lin).evaluate((view) => view.scrollTo(0, view.scrollHeight - view.clientHeight - 700));
  await sleep(300); // waits until scrolling has ended
  const line = messages(lin).getByText("旧 15", { exact: true });
  const place = await line.boundingBox();
  await sayMany(chen, "新", 12);
  const guide = lin.getByRole("button", { name: "12条新信息" });
  await guide.waitFor();
  expect(await line.boundingBox()).toEqual(place);

  // The position is kept when another chat is opened.
  await openChat(lin, "FILEASSIST");
  await line.waitFor({ state: "detached" });
  await openChat(lin, TOGETHER);
  await eventually(async () => expect(await line.isVisible()).toBe(true));

  await guide.click();
  const toNewest = lin.getByRole("button", { name: "回到最新位置" });
  await toNewest.click();
  await toNewest.or(guide).waitFor({ state: "detached" });
  await messages(lin).getByText("新 12", { exact: true }).waitFor();
});

test("only messages that were in sight are confirmed as read, and each once", async () => {
  const { lin, chen } = await startTwo();
  const focus = (page: Page) => page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  const confirmed = async () =>
    (await ask(lin, "debug/listCalls", { command: "message/confirmMessage" })).data.calls.flatMap(
      ({ args }) => (args as { messageIds: MessageId[] }).messageIds,
    );
  const above = await say(chen, "请确认 1", true);
  await sayMany(chen, "说明", 20);
  const atEnd = await say(chen, "请确认 2", true);
  await openChat(lin, TOGETHER);
  await eventually(async () => expect(await confirmed()).toContain(atEnd));

  await focus(chen);
  const unseen = await say(chen, "请确认 3", true);
  await messages(lin).getByText("请确认 3").waitFor();
  await sleep(500);
  expect(await confirmed()).not.toContain(unseen);
  await focus(lin);
  await eventually(async () => expect(await confirmed()).toContain(unseen));

  expect(await confirmed()).not.toContain(above);
  await messages(lin).getByText("请确认 1").scrollIntoViewIfNeeded();
  await eventually(async () => expect(await confirmed()).toContain(above));
  const all = await confirmed();
  expect(all).toEqual([...new Set(all)]);
});

test("scrolling by wheel is not interrupted by pages and pictures that load late", async () => {
  const { page } = await signedIn({
    change: (organisation) => addChats(organisation, "linxiaoyu", { conversations: 2, messages: 500 }),
  });
  await ask(page, "debug/disturb", { command: "message/getConversationMessages", delayMs: 100 });
  await ask(page, "debug/disturb", { command: "message/downloadFile", delayMs: 300 });
  await page.getByRole("option").filter({ hasText: "五万条消息" }).click();
  await messages(page).first().waitFor();
  await listOf(page).hover();
  const turnWheel = async (notches: number) => {
    for (let notch = 0; notch < notches; notch++) {
      await page.mouse.wheel(0, -100);
      await sleep(40);
    }
    await sleep(700);
  };

  const travelled = await followRows(page);
  await turnWheel(60);
  expect(Math.abs((await travelled()) - 6000)).toBeLessThanOrEqual(1);
});

/** Follows how far the visible messages move down on the screen. */
async function followRows(page: Page): Promise<() => Promise<number>> {
  await listOf(page).evaluate((view) => {
    let places = new Map<Element, number>();
    let travelled = 0;
    const look = () => {
      const now = new Map([...view.querySelectorAll("article")].map((row) => [row, row.getBoundingClientRect().top]));
      const known = [...now].find(([row, top]) => places.has(row) && Math.abs(top) < innerHeight);
      if (known) travelled += known[1] - places.get(known[0])!;
      places = now;
      Object.assign(globalThis, { travelled });
      requestAnimationFrame(look);
    };
    look();
  });
  return () => page.evaluate(() => Reflect.get(globalThis, "travelled") as number);
}

test("a picture has its final size before it is loaded, and a deleted file is downloaded again", async () => {
  const { lin, chen, folder } = await startTwo();
  const picture = join(folder, "breit.svg");
  writeFileSync(
    picture,
    '<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="250"><path d="M0 0h1000v250z"/></svg>',
  );
  await ask(lin, "debug/disturb", { command: "message/downloadFile", delayMs: 5000 });
  for (const page of [chen, lin]) await openChat(page, TOGETHER);
  await messages(lin).first().waitFor();
  await ask(chen, "message/sendMessage", {
    conversationId: TOGETHER,
    image: { path: picture, width: 1000, height: 250 },
  });
  const widthOf = (shown: Locator) => shown.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth);

  const shown = messages(lin).last().locator(".picture");
  await shown.waitFor();
  const column = await listOf(lin).evaluate((view) => view.clientWidth);
  const before = (await shown.boundingBox())!;
  expect(await shown.locator("img").count()).toBe(0);
  expect(before.width).toBeCloseTo(0.7 * (column - 40), 0);
  expect(before.height).toBeCloseTo(before.width / 4, 0);
  await eventually(async () => expect(await widthOf(shown)).toBe(1000));
  expect(await shown.boundingBox()).toEqual(before);
  await eventually(async () => expect(await widthOf(messages(chen).last().locator(".picture"))).toBe(1000));

  const address = (await shown.locator("img").getAttribute("src"))!;
  const file = decodeURIComponent(new URL(address, lin.url()).pathname.slice("/local".length));
  await openChat(lin, "FILEASSIST");
  // The chat must show the picture from memory. Reading the file again would use more memory each time.
  await (await lin.context().newCDPSession(lin)).send("HeapProfiler.collectGarbage");
  writeFileSync(file, '<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10"/>');
  await openChat(lin, TOGETHER);
  await eventually(async () => expect(await widthOf(shown)).toBe(1000));

  rmSync(file);
  await openChat(lin, "FILEASSIST");
  await openChat(lin, TOGETHER);
  await eventually(async () => expect(await widthOf(shown)).toBe(1000));
  await eventually(() => expect(existsSync(file)).toBe(true));
});

test("the open list of readers follows who has read; the others can be invited to a group chat", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const conversationId = await createGroup(page, "回执", [LIN, CHEN, ZHOU, "20000004" as UserId]);
  await openChat(page, conversationId);
  const texts = [{ type: "text" as const, content: "请大家确认" }];
  const { messageId } = (await ask(page, "message/sendMessage", { conversationId, texts, isNeedConfirm: true })).data;
  await messages(page).getByRole("button", { name: "未读" }).click();
  const readers = page.getByRole("dialog");
  const shows = (read: number, unread: number) =>
    eventually(async () =>
      expect(await readers.getByRole("tab").allInnerTexts()).toEqual([`${read} 已读`, `${unread} 未读`]),
    );
  const people = () =>
    readers
      .getByRole("tabpanel")
      .getByRole("button", { name: /^(?!查看)/ })
      .allInnerTexts();
  await shows(0, 3);
  await eventually(async () => expect((await people()).length).toBe(3));
  const gather = readers.getByRole("button", { name: "发起群聊" });
  expect(await gather.count()).toBe(0);

  await ask(chen, "message/confirmMessage", { messageIds: [messageId] });
  await shows(1, 2);
  await eventually(async () => expect(await people()).not.toContain("陈志远"));
  if (process.env.LOOK) await page.screenshot({ path: `${process.env.LOOK}/readers.png` });
  const unread = await people();
  expect(unread.length).toBe(2);

  await gather.click();
  await page.getByText("确认向未读成员发起群聊？").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "发起群聊" }).dblclick();
  await readers.waitFor({ state: "detached" });
  await page.getByRole("option", { selected: true }).filter({ hasNotText: "回执" }).waitFor();
  expect(await callsOf(page, "conversation/createConversation")).toHaveLength(2);
});

test("in an open chat, the time of today's messages changes to yesterday at midnight", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  const time = messages(page)
    .getByText(/[上下]午 \d\d:\d\d$/)
    .last();
  await time.waitFor();
  await page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() + 24 * 3_600_000;
  });
  await expect.poll(() => time.innerText()).toMatch(/^(昨天|星期.) /); // just after midnight the message is from yesterday
});
