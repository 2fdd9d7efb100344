/** The history beside the open chat. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Bounds } from "../src/bridge/geometry.ts";
import type { ConversationId, MessageId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { organisationIn } from "./app.ts";
import { CHEN, createGroup, LIN, messages, openChat, say, sayMany, TOGETHER, ZHOU } from "./chatting.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { boxOf, compose } from "./writing.ts";
import { read, record, said, text, type Written } from "./written.ts";

const PROJECT = "R:10000000000000000000" as ConversationId;
const BAR = 360;

const bar = (page: Page) => page.getByRole("complementary", { name: "消息记录" });
const order = (page: Page, name: "maximize" | "unmaximize" | Partial<Bounds>) =>
  page.evaluate(
    (spec) => ipcInvoke("invoke_current_window", typeof spec === "string" ? spec : { setBounds: [spec] }),
    name,
  );
const sayIn = async (by: Asker, conversationId: ConversationId, content: string) =>
  (await ask(by, "message/sendMessage", { conversationId, texts: [{ type: "text", content }] })).data.messageId;
const boundsOf = (page: Page) =>
  page.evaluate(() => ipcInvoke("invoke_current_window", "getBounds")) as Promise<Bounds>;

test("the window is wider while the history is open, and gets its former width back", async () => {
  const { app, page } = await signedIn();
  const { x, width } = await boundsOf(page);
  const isWide = (expected: number) =>
    eventually(async () => {
      expect((await boundsOf(page)).width).toBe(expected);
      expect(await page.evaluate(() => innerWidth)).toBe(expected);
    });
  const screenWidth = await page.evaluate(() => screen.availWidth);
  await openChat(page, TOGETHER);
  await boxOf(page).waitFor();
  await page.keyboard.press("Alt+H");
  await bar(page).waitFor();
  await isWide(width + BAR);
  // The size is saved without the history, because it is closed at the next start.
  await order(page, { y: 40 });
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("get_global_attribute", "sharedObject.homeWinBounds"))).toMatchObject({
      y: 40,
      width,
    }),
  );
  await page.keyboard.press("Alt+H");
  await isWide(width);

  // Opened in a normal window and closed in a maximised one.
  await page.keyboard.press("Alt+H");
  await isWide(width + BAR);
  await order(page, "maximize");
  await isWide(screenWidth);
  await page.keyboard.press("Alt+H");
  await bar(page).waitFor({ state: "detached" });
  await order(page, "unmaximize");
  await isWide(width);

  // The other way round. Opening another chat closes the history.
  await order(page, "maximize");
  await isWide(screenWidth);
  await page.keyboard.press("Alt+H");
  await bar(page).waitFor();
  await order(page, "unmaximize");
  await isWide(width + BAR);
  await openChat(page, PROJECT);
  await bar(page).waitFor({ state: "detached" });
  await isWide(width);

  // In the narrowest window the button that closes the history is still there.
  await openChat(page, TOGETHER);
  await page.keyboard.press("Alt+H");
  await isWide(width + BAR);
  await order(page, { width });
  await isWide(width);
  const closing = page.getByRole("button", { name: "关闭消息记录" });
  const [button, history] = [(await closing.boundingBox())!, (await bar(page).boundingBox())!];
  expect(button.x + button.width).toBeLessThanOrEqual(history.x);
  await closing.click();
  await bar(page).waitFor({ state: "detached" });
  await order(page, { width });
  await openChat(page, PROJECT);

  // The history takes the place of the members. At the edge of the screen the window moves aside.
  await order(page, { x: screenWidth - width });
  const members = (await page.getByRole("complementary", { name: "群成员" }).boundingBox())!.width;
  await page.getByRole("button", { name: "打开消息记录" }).click();
  await isWide(width + BAR - members);
  expect((await boundsOf(page)).x).toBe(screenWidth - width - BAR + members);
  await page.getByRole("button", { name: "关闭消息记录" }).click();
  await isWide(width);
  expect((await boundsOf(page)).x).toBe(screenWidth - width);
  await order(page, { x });

  // Changing the order of the members shows them again, but only in this chat.
  await page.getByRole("complementary", { name: "群成员" }).getByRole("button", { name: "更多" }).click();
  await choose(app, "手动排序");
  await page.getByRole("button", { name: "完成" }).waitFor();
  await page.keyboard.press("Alt+H");
  await openChat(page, TOGETHER);
  await page.getByRole("button", { name: "完成" }).waitFor({ state: "detached" });
  await page.keyboard.press("Alt+H");
  await bar(page).waitFor();
});

test("the calendar offers the days with messages, and leads to the first message of the day", async () => {
  const { app, page } = await signedIn({ env: { TZ: "America/St_Johns" } });
  const chen = await colleagueOf(app);
  const group = await createGroup(chen, "日历");
  const yesterday = new Date(Date.now() - 86_400_000); // on the first of January the client is still in the year before
  const year = yesterday.getFullYear() - 1;
  // In this time zone the second Sunday in March has 23 hours.
  const day = String(14 - new Date(year, 2, 7).getDay());
  const said = [
    [`${year - 1}-03-${day.padStart(2, "0")}T12:00:00-03:00`, "a year before"],
    [`${year}-03-${day.padStart(2, "0")}T00:00:00-03:30`, "its first second"],
    [`${year}-03-${day.padStart(2, "0")}T23:59:59-02:30`, "its last second"],
    [`${year}-03-31T23:30:00-02:30`, "the evening before April"],
    [`${year}-04-02T09:00:00-02:30`, "in April"],
  ] as const;
  const seconds = (time: string) => Date.parse(time) / 1000;
  const ids: MessageId[] = [];
  for (const [, text] of said) ids.push(await sayIn(chen, group, text));
  await openChat(page, group);
  await messages(page).getByText("in April").waitFor();
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => {
    const [[first]] = said;
    change.run`UPDATE messages SET time = ${seconds(first)} WHERE room = (SELECT room FROM messages WHERE id = ${ids[0]!})`;
    for (const [at, [time]] of said.entries()) {
      change.run`UPDATE messages SET time = ${seconds(time)} WHERE id = ${ids[at]!}`;
    }
  });
  organisation.close();

  await page.keyboard.press("Alt+H");
  const line = bar(page).locator("[aria-haspopup=dialog]");
  const days = () => bar(page).locator(".cell[aria-disabled=false]").allInnerTexts();
  const offers = (...expected: string[]) => eventually(async () => expect(await days()).toEqual(expected));
  await bar(page).getByText("in April").waitFor();
  // The oldest message is at the top.
  expect(await line.innerText()).toBe(`${year - 1}年3月${day}日`);
  await line.click();
  await offers(day);
  for (let month = 0; month < 12; month++) await page.keyboard.press("PageDown");
  await offers(day, "31");
  // New messages move the list to another day. The calendar stays where somebody has gone to.
  for (let at = 0; at < 15; at++) await sayIn(chen, group, `news ${at}`);
  await eventually(async () => expect(await line.innerText()).not.toContain(String(year - 1)));
  await offers(day, "31");
  await bar(page).getByRole("button", { name: day, exact: true }).click();
  await eventually(async () => expect(await line.innerText()).toBe(`${year}年3月${day}日`));
  // The same date exists in two years.
  const headlines = await bar(page)
    .getByText(new RegExp(`^— .*3月${day}日 —$`))
    .allInnerTexts();
  expect(headlines).toEqual([`— ${year - 1}年3月${day}日 —`, `— ${year}年3月${day}日 —`]);
});

test("messages are found by sender, time and words, and each hit leads to its place in the chat", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const needle = await say(chen, "the needle, and <img src=x onerror=alert(1)> amp");
  await sayMany(chen, "hay", 70);
  await ask(page, "message/sendMessage", { conversationId: TOGETHER, texts: [{ type: "text", content: "my needle" }] });
  await openChat(page, TOGETHER);
  await page.keyboard.press("Alt+H");
  const search = bar(page).getByRole("combobox");
  const hits = bar(page).getByRole("article");
  const tags = () => bar(page).locator(".tag").allInnerTexts();
  await search.click();

  // Text that is still being composed by an input method is not searched.
  const composition = await compose(page, "needle");
  await composition.press("Enter");
  expect(await tags()).toEqual([]);
  await composition.finish("needle");
  await page.keyboard.press("Enter");
  await bar(page).getByText("2条相关记录").waitFor();
  expect(await tags()).toEqual(["聊天记录: needle"]);
  await page.keyboard.type("amp the\n");
  await bar(page).getByText("1条相关记录").waitFor();
  const all = ["needle", "amp", "the"].map((word) => `聊天记录: ${word}`);
  expect(await tags()).toEqual(all);
  // Only Backspace and Delete remove the selected condition.
  await bar(page).getByRole("button", { name: all[1]! }).click();
  await page.keyboard.press("z");
  expect([await search.inputValue(), await tags()]).toEqual(["z", all]);
  await page.keyboard.press("Backspace");
  for (const tag of all.slice(1)) {
    await bar(page).getByRole("button", { name: tag }).click();
    await page.keyboard.press("Delete");
  }
  await bar(page).getByText("2条相关记录").waitFor();

  await page.keyboard.type("chenzhi");
  await bar(page).getByRole("option", { name: "陈志远" }).waitFor();
  await page.keyboard.press("Enter");
  await bar(page).getByText("1条相关记录").waitFor();
  expect(await hits.count()).toBe(1);
  expect(await hits.locator("[style*=search-hit]").allInnerTexts()).toEqual(["needle"]);

  await hits.getByText("the needle").click();
  const row = page.getByRole("log").first().locator(`[id="Message:${needle}"]`);
  await eventually(async () => expect(await row.isVisible()).toBe(true));

  // The conditions are removed one by one. After a refusal the engine is asked again.
  await search.click();
  await page.keyboard.press("Backspace");
  await bar(page).getByText("2条相关记录").waitFor();
  await page.keyboard.press("Backspace");
  await ask(page, "debug/disturb", { command: "conversation/search", code: -1, times: 1 });
  await bar(page).getByRole("button", { name: "时间", exact: true }).click();
  await choose(app, "最近一周");
  await bar(page).getByRole("button", { name: "重试" }).waitFor();
  // A message changes the record of the chat, which is no reason to search again.
  await say(chen, "one more");
  await page.getByText("one more").first().waitFor();
  expect(await hits.count()).toBe(0);
  await bar(page).getByRole("button", { name: "重试" }).click();
  await bar(page).getByText("条相关记录").waitFor();
  expect(await tags()).toEqual(["时间: 最近一周"]);

  // Without conditions all messages are shown, and new ones are added.
  await bar(page).getByRole("button", { name: "清空" }).click();
  await bar(page).getByText("my needle").waitFor();
  const id = await say(chen, "said meanwhile");
  await bar(page).getByText("said meanwhile").waitFor();
  await ask(chen, "message/revokeMessage", { messageId: id });
  await bar(page).getByText("撤回了一条消息").waitFor();
  expect(await bar(page).getByText("said meanwhile").count()).toBe(0);

  // After a date was chosen, its first message is at the top.
  await bar(page).locator("[aria-haspopup=dialog]").click();
  await bar(page).locator(".cell[aria-pressed=true][aria-disabled=false]").click();
  await eventually(async () => {
    const view = (await bar(page).getByRole("log").boundingBox())!;
    expect((await bar(page).locator("article.chosen").boundingBox())!.y).toBeCloseTo(view.y, 0);
  });
});

test("new messages do not move the list, day or search hits that somebody is reading", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const group = await createGroup(page, "码头", [LIN, CHEN, ZHOU]);
  const zhou = await colleagueOf(app, "zhouruotong");
  const ids: MessageId[] = [];
  for (let at = 0; at < 70; at++) ids.push(await sayIn(at % 2 ? chen : zhou, group, `第 ${at} 句，报价 甲`));
  await ask(page, "conversation/removeConversationMembers", { conversationId: group, userIds: [ZHOU] });
  await openChat(page, group);
  await messages(page).getByText("第 69 句").waitFor();
  await page.keyboard.press("Alt+H");

  const list = bar(page).getByRole("log");
  const hits = bar(page).getByRole("article");
  const places = () =>
    list.evaluate((view) =>
      [...view.querySelectorAll("article")]
        .map((row) => [row.id, Math.round(row.getBoundingClientRect().top - view.getBoundingClientRect().top)] as const)
        .filter(([, top]) => top > 0 && top < view.clientHeight),
    );
  let said = 0;
  /** Both write, and nothing in sight moves. */
  async function staysWhileOthersWrite() {
    await page.waitForTimeout(300);
    const before = await places();
    for (const by of [chen, page]) {
      await sayIn(by, group, `其间 ${++said}`);
      await page.getByRole("log").first().getByText(`其间 ${said}`, { exact: true }).waitFor();
      await page.waitForTimeout(300);
    }
    expect(await places()).toEqual(before);
  }
  async function goBack() {
    await list.hover();
    for (let turn = 0; turn < 5; turn++) await page.mouse.wheel(0, -200);
  }

  await hits.getByText("第 69 句").waitFor();
  await goBack();
  await staysWhileOthersWrite();
  // What is picked stays so, and can be copied.
  const inSight = (await places()).slice(1, 3).map(([id]) => bar(page).locator(`[id="${id}"] [data-card]`));
  await inSight[0]!.click();
  await inSight[1]!.click({ modifiers: ["Shift"] });
  await staysWhileOthersWrite();
  expect(await bar(page).locator("article.chosen").count()).toBe(2);

  await bar(page).locator("[aria-haspopup=dialog]").click();
  await bar(page).locator(".cell[aria-pressed=true][aria-disabled=false]").click();
  await bar(page).locator("article.chosen").waitFor();
  await staysWhileOthersWrite();

  // All that was typed is searched for. What is recalled or deleted is no hit any more.
  await bar(page).getByRole("combobox").click();
  await page.keyboard.type("报价 甲");
  await page.keyboard.press("Enter");
  await bar(page).getByText("70条相关记录").waitFor();
  await goBack();
  await staysWhileOthersWrite();
  const [gone] = (await places()).at(-1)!;
  await ask(page, "message/deleteMessages", { messageIds: [gone.replace("History:", "") as MessageId] });
  await bar(page).getByText("69条相关记录").waitFor();
  await ask(chen, "message/revokeMessage", { messageId: ids[69]! });
  await bar(page).getByText("68条相关记录").waitFor();
  await list.evaluate((view) => view.scrollTo(0, view.scrollHeight));
  await hits.getByText("第 68 句").waitFor();
  for (const lost of ["撤回了一条消息", "第 69 句"]) expect(await bar(page).getByText(lost).count()).toBe(0);

  // Somebody who has left is offered too.
  await bar(page).getByRole("combobox").click();
  await page.keyboard.type("周若彤");
  await bar(page).getByRole("option", { name: "周若彤" }).first().waitFor();
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await bar(page).locator(".tag").last().innerText()).toContain("周若彤"));
  await bar(page)
    .getByText(/^3[45]条相关记录$/)
    .waitFor();
});

test("a click on a found card of any kind leads to its message and marks the words", async () => {
  const line =
    (content: string): Written =>
    (change) =>
      contentWritten(change, content, []);
  const words = (content: string) => text({ text: content });
  const found = [
    line("!file 预算测算表.xlsx 2048"),
    line("!video sunrise|预算|640x360|6"),
    line("!link 预算说明|怎样填写预算|https://docs.example/"),
    line("!location 预算办公室|青禾路 18 号|31.2|121.4"),
    record("预算的聊天记录", [said(words("预算先填一半"))]),
  ];
  const { page, ids } = await read([...found, ...Array.from({ length: 30 }, (_, at) => words(`hay ${at}`))]);
  await page.keyboard.press("Alt+H");
  await bar(page).getByRole("combobox").fill("预算");
  await page.keyboard.press("Enter");
  await bar(page).getByText("5条相关记录").waitFor();
  // The match in the file's name is split, because the name is shown in two parts.
  await eventually(async () =>
    expect(await bar(page).locator("mark").allInnerTexts()).toEqual([
      "预",
      "算",
      "预算",
      "预算",
      "预算",
      "预算",
      "预算",
    ]),
  );
  const chat = page.getByRole("log").first();
  for (const id of ids.slice(0, found.length)) {
    await chat.evaluate((view) => view.scrollTo(0, view.scrollHeight));
    await bar(page).locator(`[id="markId:${id}"]`).click();
    await chat.locator(`[id="Message:${id}"] .found`).waitFor();
  }
});
