import { truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { addChats } from "../scripts/makeChats.ts";
import type { ConversationId, MessageId, UserId } from "../src/bridge/ids.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { tellRoom } from "../src/engine/conversation/seats.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import { type App, organisationIn } from "./app.ts";
import {
  CHEN,
  delayTimers,
  distanceToEnd,
  field,
  LIN,
  listOf,
  messages,
  openChat,
  readUpTo,
  recordOf,
  staysAtEnd,
  TOGETHER,
  tell,
} from "./chatting.ts";
import { clipboardAs } from "./clipboard.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { site } from "./webSite.ts";

const LONG_CHAT = "R:11000000000000000000" as ConversationId;
const PROJECT = "R:10000000000000000000" as ConversationId;

const rowOf = (page: Page, id: MessageId) => page.locator(`[id="Message:${id}"]`);
const line = (page: Page, text: string) => messages(page).getByText(text, { exact: true });
const guide = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const confirmed = async (page: Page) =>
  (await callsOf(page, "message/confirmMessage")).flatMap((args) => (args as { messageIds: MessageId[] }).messageIds);

async function isInSight(row: Locator) {
  const [box, view] = await Promise.all([row.boundingBox(), listOf(row.page()).boundingBox()]);
  return box !== null && view !== null && box.y >= view.y - 1 && box.y + box.height <= view.y + view.height + 1;
}
const comesIntoSight = (row: Locator) => eventually(async () => expect(await isInSight(row)).toBe(true));

async function startWriterAndReader() {
  const { app, page } = await signedIn();
  const writer = await colleagueOf(app);
  const say = async (word: string, count = 1, conversationId = TOGETHER) => {
    const ids: MessageId[] = [];
    for (let number = 1; number <= count; number++) {
      const texts = [{ type: "text" as const, content: `${word} ${number}` }];
      ids.push((await ask(writer, "message/sendMessage", { conversationId, texts })).data.messageId);
    }
    return ids;
  };
  const recall = (messageId: MessageId) => ask(writer, "message/revokeMessage", { messageId });
  return { app, page, say, recall };
}

/** Writes many messages of a colleague at the same time. */
function atOnce({ dataDir }: App) {
  const organisation = openOrganisation(organisationIn(dataDir));
  onTestFinished(organisation.close);
  return (word: string, count: number, conversationId = TOGETHER) =>
    organisation.commit((change) => {
      const room = roomOf(conversationId, LIN);
      const ids = Array.from({ length: count }, (_, at) => {
        const content = { contentType: ContentType.TEXT, richMessage: [{ text: `${word} ${at + 1}` }] };
        return post(change, { room, sender: CHEN, content, session: undefined });
      });
      tellRoom(change, room);
      return ids;
    });
}

async function startWithLongChat() {
  const { page } = await signedIn({
    change: (organisation) => addChats(organisation, "linxiaoyu", { conversations: 2, messages: 400 }),
  });
  await ask(page, "debug/disturb", { command: "message/downloadFile", delayMs: 400 });
  return page;
}

/** Opens the chat at this message, as a search does. The event bus is found among the modules of the page. */
const jumpTo = (page: Page, id: MessageId) =>
  page.evaluate(
    `Promise.all([...document.querySelectorAll("link[rel=modulepreload], script[src]")].map((tag) => import(tag.href ?? tag.src)))
      .then((modules) => modules.flatMap(Object.values).find((value) => value?.$emit && value.$on))
      .then((bus) => bus.$emit("Event:jumpShowMessageItem", "${id}", "search"))`,
  );

test("a jump marks its message also if it was never drawn; a chat keeps its exact scroll position", async () => {
  const page = await startWithLongChat();
  await openChat(page, LONG_CHAT);
  await eventually(async () => expect(await messages(page).locator(".picture img").count()).toBeGreaterThan(0));
  await staysAtEnd(page);

  const asked = { conversationId: LONG_CHAT, count: 200, firstMessageId: "0", isNew: false } as const;
  const { data } = await ask(page, "message/getConversationMessages", asked);
  const { messageId } = data.messages.findLast(({ contentType }) => contentType === 0 || contentType === 2)!;
  const row = rowOf(page, messageId);
  const marked = page.evaluate(
    () =>
      new Promise<string>((resolve) => {
        const look = () => {
          const found = document.querySelector("article:has(.found)");
          if (found) resolve(found.id);
        };
        new MutationObserver(look).observe(document.body, { subtree: true, attributes: true, childList: true });
      }),
  );
  await jumpTo(page, messageId);
  expect(await marked).toBe(`Message:${messageId}`);
  expect(await isInSight(row)).toBe(true);
  const place = await row.boundingBox();
  await row.locator(".found").waitFor({ state: "detached" });
  expect(await row.boundingBox()).toEqual(place);

  // Lines with the time may be in other places afterwards, so the position of the topmost message is compared.
  const topmost = () =>
    listOf(page).evaluate((view) => {
      const rows = [...view.querySelectorAll("article")].map(
        (row) => [row.id, row.getBoundingClientRect().bottom] as const,
      );
      return rows.find(([, bottom]) => bottom > view.getBoundingClientRect().top);
    });
  const left = await topmost();
  await openChat(page, TOGETHER);
  await row.waitFor({ state: "detached" });
  await openChat(page, LONG_CHAT);
  await eventually(async () => expect(await topmost()).toEqual(left));

  await guide(page, "回到最新位置").click();
  await comesIntoSight(rowOf(page, data.messages[0]!.messageId));
  await staysAtEnd(page);
  await guide(page, "回到最新位置").waitFor({ state: "detached" });
});

test("at the end, the view follows growing rows, but never pulls back somebody who scrolls up", async () => {
  const page = await startWithLongChat();
  await openChat(page, LONG_CHAT);
  await messages(page).first().waitFor();
  await listOf(page).evaluate((view) => {
    const last = [...view.querySelectorAll("article")].at(-1)!;
    let height = 0;
    const grow = () => {
      height = (height + 1) % 50;
      last.style.paddingBottom = `${16 + height}px`;
      if (last.isConnected) requestAnimationFrame(grow);
    };
    grow();
  });
  await sleep(500);
  expect(await distanceToEnd(page)).toBeLessThanOrEqual(1);
  await listOf(page).hover();
  await page.mouse.wheel(0, -200);
  await eventually(async () => expect(await distanceToEnd(page)).toBeGreaterThan(100));
  await sleep(500);
  expect(await distanceToEnd(page)).toBeGreaterThan(100);
});

test("when older messages are added while the wheel is turned, the view moves by no more than that turn", async () => {
  const page = await startWithLongChat();
  await openChat(page, LONG_CHAT);
  await messages(page).first().waitFor();
  await sleep(500);
  await staysAtEnd(page);
  await listOf(page).evaluate((view) => {
    const addAbove = () => {
      view.style.setProperty("overflow-anchor", "auto"); // as the list does when it adds older messages itself
      const added = document.createElement("div");
      added.style.height = "3000px";
      view.firstElementChild!.prepend(added);
    };
    view.addEventListener("wheel", addAbove, { once: true });
    Object.assign(globalThis, { addAbove });
  });
  await listOf(page).hover();
  await page.mouse.wheel(0, -200);
  await eventually(async () => expect(await distanceToEnd(page)).toBeCloseTo(200, -1));

  // The browser can start from the position before the addition.
  await listOf(page).evaluate(async (view) => {
    const before = view.scrollTop;
    Reflect.get(globalThis, "addAbove")();
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
    view.scrollTop = before - 20;
  });
  await eventually(async () => expect(await distanceToEnd(page)).toBeCloseTo(220, -1));

  // The key Home goes on to the top in large steps.
  const farUp = await listOf(page).evaluate(async (view) => {
    const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    Reflect.get(globalThis, "addAbove")();
    await painted();
    for (const step of [1500, 2000]) {
      view.scrollTop -= step;
      await painted();
    }
    return view.scrollHeight - view.scrollTop - view.clientHeight;
  });
  expect(farUp).toBeCloseTo(3720, -1);
});

test("whoever scrolls up right after sending is not led back when the engine takes the message late", async () => {
  const page = await startWithLongChat();
  await openChat(page, LONG_CHAT);
  await messages(page).first().waitFor();
  await staysAtEnd(page);
  await ask(page, "debug/disturb", { command: "message/canSendSessionMessage", delayMs: 1000 });
  await listOf(page).hover();
  await field(page).pressSequentially("马上来");
  await page.keyboard.press("Enter");
  await page.mouse.wheel(0, -600);
  await eventually(async () => expect(await callsOf(page, "message/sendMessage")).toHaveLength(1));
  await sleep(500);
  expect(await distanceToEnd(page)).toBeGreaterThan(500);

  await field(page).pressSequentially("到了");
  await page.keyboard.press("Enter");
  await comesIntoSight(line(page, "到了"));
});

/** Makes all requests for messages fail until it is called with 0. */
const failReading = (page: Page, times?: 0) =>
  ask(page, "debug/disturb", { command: "message/getConversationMessages", code: 1, times });
const failure = (page: Page) => page.getByText("信息拉取失败");
const retry = (page: Page) => failure(page).getByRole("button", { name: "重试" });

test("a chat that cannot be read says so, and its new messages count as read only once all is loaded", async () => {
  const { page, say } = await startWriterAndReader();
  const unread = async () => (await recordOf(page, TOGETHER)).unreadCount;
  await ask(page, "conversation/clearConversationUnreadCount", { conversationId: TOGETHER });
  await failReading(page);
  await openChat(page, TOGETHER);
  await retry(page).waitFor();
  const [id] = await say("新");
  await line(page, "新 1").waitFor();
  await retry(page).waitFor();
  expect(await messages(page).count()).toBe(1);
  expect([await unread(), await confirmed(page)]).toEqual([1, []]);
  await failReading(page, 0);
  await retry(page).click();
  await failure(page).waitFor({ state: "detached" });
  await eventually(async () => expect(await messages(page).count()).toBeGreaterThan(5));
  await eventually(async () => expect([await unread(), await confirmed(page)]).toEqual([0, [id]]));

  // After sending a message the newest ones are loaded without a click.
  await openChat(page, PROJECT);
  await messages(page).first().waitFor();
  await failReading(page);
  await openChat(page, TOGETHER);
  await retry(page).waitFor();
  await failReading(page, 0);
  await field(page).fill("好");
  await page.keyboard.press("Enter");
  await line(page, "好").waitFor();
  await line(page, "新 1").waitFor();
  await failure(page).waitFor({ state: "detached" });
  await staysAtEnd(page);
});

test("a failure to load older messages is shown, and loading can be repeated", async () => {
  const page = await startWithLongChat();
  await openChat(page, LONG_CHAT);
  await staysAtEnd(page);
  await failReading(page);
  await listOf(page).hover();
  await eventually(async () => {
    await page.mouse.wheel(0, -3000);
    await retry(page).waitFor({ timeout: 500 });
  });
  const top = await messages(page).first().getAttribute("id");
  await failReading(page, 0);
  await retry(page).click();
  await failure(page).waitFor({ state: "detached" });
  await eventually(async () => expect(await messages(page).first().getAttribute("id")).not.toBe(top));
  await messages(page)
    .and(page.locator(`[id="${top}"]`))
    .waitFor();
});

test("messages are ordered by the time of sending, also if an earlier one arrives late", async () => {
  const { app, page } = await signedIn();
  const sayAtOnce = atOnce(app);
  await openChat(page, TOGETHER);
  await messages(page).first().waitFor();
  await field(page).fill("我");
  // After this number of events the client pauses before it reads the next ones.
  sayAtOnce("潮", 300, PROJECT);
  await page.locator(`[id="${PROJECT}"]`).getByText("潮 ").waitFor();
  const [theirs] = sayAtOnce("你", 1);
  await page.keyboard.press("Enter");
  await line(page, "我").waitFor();
  await rowOf(page, theirs!).waitFor();
  const texts = (await messages(page).allInnerTexts()).slice(-2);
  expect(texts).toEqual([expect.stringContaining("你 1"), expect.stringContaining("我")]);
});

test("a file that is sent moves below newer messages, and the view stays at the end", async () => {
  const { app, page, say } = await startWriterAndReader();
  await openChat(page, TOGETHER);
  await messages(page).first().waitFor();
  const path = join(app.dataDir, "录像.bin");
  const size = 100 * 1024 * 1024;
  writeFileSync(path, "");
  truncateSync(path, size);
  const file = () => messages(page).filter({ hasText: "录像.bin" });
  const isLast = () => eventually(async () => expect(await messages(page).last().innerText()).toContain("录像.bin"));
  await ask(page, "message/sendMessage", { conversationId: TOGETHER, file: { name: "录像.bin", size, path } });
  await file().waitFor();
  await say("其间", 20);
  await line(page, "其间 20").waitFor();
  await isLast();
  await file().getByRole("progressbar").waitFor({ state: "detached" });
  await staysAtEnd(page);

  await ask(page, "message/sendMessage", {
    conversationId: TOGETHER,
    file: { name: "迟到.txt", size: 2, path: `${path}.txt` },
  });
  const late = messages(page).filter({ hasText: "迟到.txt" });
  const again = late.getByRole("button", { name: "重新发送" });
  await again.waitFor();
  const last = (await say("后来", 20)).at(-1);
  await rowOf(page, last!).waitFor();
  writeFileSync(`${path}.txt`, "到");
  await again.click(); // this scrolls to the button
  await again.waitFor({ state: "detached" });
  await comesIntoSight(late);
  await staysAtEnd(page);
});

test("buttons lead up to the first unread message and down to the first new one", async () => {
  const { page, say, recall } = await startWriterAndReader();
  await ask(page, "conversation/clearConversationUnreadCount", { conversationId: TOGETHER });
  const unread = await say("未读", 25);
  await page.locator(`[id="${TOGETHER}"]`).getByText("未读 25").waitFor();
  await openChat(page, TOGETHER);
  await guide(page, /条新信息/).waitFor();
  await eventually(async () => expect(await confirmed(page)).toContain(unread.at(-1)));
  expect(await confirmed(page)).not.toContain(unread[0]);
  await guide(page, /条新信息/).click();
  await comesIntoSight(rowOf(page, unread[0]!).getByText("以下为新消息"));
  await eventually(async () => expect(await confirmed(page)).toContain(unread[0]));

  const place = await line(page, "未读 1").boundingBox();
  const [regretted] = await say("算了");
  await guide(page, "1条新信息").waitFor();
  const news = await say("新", 30);
  await guide(page, "31条新信息").waitFor();
  await recall(regretted!);
  await guide(page, "30条新信息").waitFor();
  expect(await line(page, "新 1").count()).toBe(0);
  expect(await line(page, "未读 1").boundingBox()).toEqual(place);

  // The messages are loaded while scrolling down and stay unread until they are visible.
  await listOf(page).evaluate((view) => view.scrollBy(0, 20));
  await line(page, "新 1").waitFor({ state: "attached" });
  await guide(page, "30条新信息").click();
  await comesIntoSight(line(page, "新 1"));
  await eventually(async () => expect(await confirmed(page)).toContain(news[0]));
  expect(await confirmed(page)).not.toContain(news.at(-1));

  await field(page).fill("回来了");
  await page.keyboard.press("Enter");
  await comesIntoSight(line(page, "回来了"));
  await guide(page, "回到最新位置").waitFor({ state: "detached" });
  await guide(page, /条新信息/).waitFor();
});

test("the end of the chat is followed during thousands of messages, and all are there when scrolling up", async () => {
  const { app, page } = await signedIn();
  const sayAtOnce = atOnce(app);
  await ask(page, "conversation/clearConversationUnreadCount", { conversationId: TOGETHER });
  sayAtOnce("未读", 25);
  await page.locator(`[id="${TOGETHER}"]`).getByText("未读 25").waitFor();
  await openChat(page, TOGETHER);
  await guide(page, /条新信息/).waitFor();

  const flood = sayAtOnce("潮", 2000);
  await comesIntoSight(line(page, "潮 2000"));
  await staysAtEnd(page);
  expect(await messages(page).count()).toBeLessThan(500);
  await page.locator(`[id="${TOGETHER}"]`).getByText("潮 2000").waitFor();

  expect([...(await readUpTo(page, flood[1800]!)).keys()]).toEqual(flood.slice(1800));

  await guide(page, /条新信息/).click();
  await comesIntoSight(messages(page).getByText("以下为新消息"));
});

test("new messages are followed also when the focused row is no longer drawn", async () => {
  const { page, say } = await startWriterAndReader();
  await openChat(page, TOGETHER);
  await messages(page).getByRole("button", { name: "Agenda" }).last().focus();
  await say("之后", 30);
  for (let time = 1; time <= 15; time++) {
    await say(Array(12).fill("长").join("\n"));
    await staysAtEnd(page);
  }
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true);
});

test("slightly above the end, new messages are counted until they are seen", async () => {
  const { page, say, recall } = await startWriterAndReader();
  await openChat(page, TOGETHER);
  await say("旧", 15);
  await comesIntoSight(line(page, "旧 15"));
  await staysAtEnd(page);
  // The page notices this in the next frame.
  const leaveEnd = () =>
    listOf(page).evaluate(async (view) => {
      view.scrollBy(0, -30);
      for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
      return view.scrollTop;
    });
  const place = await leaveEnd();
  await say("一", 1);
  await guide(page, "1条新信息").waitFor();
  await line(page, "一 1").waitFor();
  expect(await listOf(page).evaluate((view) => view.scrollTop)).toBe(place);
  await guide(page, "1条新信息").click();
  await comesIntoSight(line(page, "一 1"));
  await guide(page, "1条新信息").waitFor({ state: "detached" });

  await leaveEnd();
  const [regretted] = await say("算了");
  await guide(page, "1条新信息").waitFor();
  await recall(regretted!);
  await guide(page, "1条新信息").waitFor({ state: "detached" });
  await say("二", 12);
  await guide(page, "12条新信息").waitFor();
  await line(page, "二 12").waitFor();
  await openChat(page, PROJECT);
  await line(page, "二 12").waitFor({ state: "detached" });
  await openChat(page, TOGETHER);
  await comesIntoSight(line(page, "二 12"));
});

test("no message counts as read behind another tab or in a chat that was marked as unread", async () => {
  const { page, say } = await startWriterAndReader();
  const tab = (name: string) => page.getByRole("navigation").getByLabel(name).first().click();
  await openChat(page, TOGETHER);
  await messages(page).first().waitFor();
  await tab("通讯录");
  const behind = await say("在别处", 15);
  await rowOf(page, behind.at(-1)!).waitFor({ state: "attached" });
  await page.locator(`[id="${TOGETHER}"]`).getByText("15", { exact: true }).waitFor({ state: "attached" });
  await sleep(500);
  expect(await confirmed(page)).not.toContain(behind.at(-1));
  await tab("消息");
  await eventually(async () => expect(await confirmed(page)).toContain(behind.at(-1)));
  await staysAtEnd(page);
  expect(await confirmed(page)).not.toContain(behind[0]);
  await guide(page, /条新信息/).waitFor();

  await ask(page, "conversation/markAsUnread", { conversationId: TOGETHER });
  await page.locator(`[id="${TOGETHER}"]`).getByText("1", { exact: true }).waitFor();
  await line(page, "在别处 1").scrollIntoViewIfNeeded();
  await sleep(500);
  expect(await confirmed(page)).not.toContain(behind[0]);
  await openChat(page, TOGETHER);
  await eventually(async () => expect(await confirmed(page)).toContain(behind[0]));
});

test("no message counts as read below a web page, which closes when a tab or chat is opened", async () => {
  const { page, say } = await startWriterAndReader();
  const tab = (name: string) => page.getByRole("navigation").getByLabel(name).first().click();
  const company = await site({ "/": "<title>Company</title>" });
  const webPage = page.getByRole("region", { name: "网页" });
  const openWebPage = async () => {
    await tell(page, "openWebPrompt", { url: `${company.origin}/` });
    await webPage.waitFor();
  };
  await openChat(page, TOGETHER);
  await messages(page).first().waitFor();
  await openWebPage();
  const [below] = await say("在下面");
  await page.locator(`[id="${TOGETHER}"]`).getByText("1", { exact: true }).waitFor({ state: "attached" });
  await sleep(500);
  expect(await confirmed(page)).not.toContain(below);
  await tab("消息");
  await webPage.waitFor({ state: "detached" });
  await eventually(async () => expect(await confirmed(page)).toContain(below));

  await openWebPage();
  await tab("通讯录");
  await page.getByRole("region", { name: "通讯录" }).waitFor();
  expect(await webPage.count()).toBe(0);

  await tab("消息");
  await openWebPage();
  await tell(page, "notificationJumpToConversation", PROJECT);
  await webPage.waitFor({ state: "detached" });
  await page.locator(`[id="${PROJECT}"][aria-selected=true]`).waitFor();
});

test("that the other person is typing is shown at the end of the chat only", async () => {
  const { page } = await signedIn();
  const types = (typeStatus: number) =>
    ask(page, "debug/pushEvent", {
      eventName: "conversation/memberTypingStatusDidChange",
      eventData: { conversationId: TOGETHER, userId: "20000002", typeStatus },
    });
  await openChat(page, TOGETHER);
  await eventually(async () => expect(await listOf(page).evaluate((view) => view.scrollTop)).toBeGreaterThan(50));
  await types(1);
  const notice = page.getByText("对方正在输入...");
  await notice.waitFor();
  await listOf(page).hover();
  await page.mouse.wheel(0, -30);
  await notice.waitFor({ state: "detached" });
  await page.mouse.wheel(0, 1000);
  await notice.waitFor();
  await types(2);
  await page.getByText("对方正在讲话...").waitFor();
  await types(0);
  await page.getByText("对方正在").waitFor({ state: "detached" });
});

test("an own message shows who has read it, and can be recalled and edited again", async () => {
  const { page } = await signedIn();
  await openChat(page, PROJECT);
  await field(page).fill("请确认时间");
  await page.keyboard.press("Enter");
  const own = messages(page).filter({ hasText: "请确认时间" });
  await own.getByRole("button", { name: "未读" }).click();
  const readers = page.getByRole("dialog");
  await readers.getByRole("tab", { name: "8 未读", selected: true }).waitFor();
  await page.keyboard.press("Escape");
  await readers.waitFor({ state: "detached" });

  const messageId = (await own.getAttribute("id"))!.split(":")[1] as MessageId;
  await own.getByRole("button", { name: "未读" }).click();
  await readers.getByRole("button", { name: /^陈志远/ }).click();
  await page.getByRole("heading", { level: 1, name: "陈志远" }).waitFor();

  await openChat(page, PROJECT);
  await rowOf(page, messageId).waitFor();
  await ask(page, "message/revokeMessage", { messageId });
  await rowOf(page, messageId).getByRole("button", { name: "重新编辑" }).click();
  await page.getByRole("button", { name: "我知道了" }).click();
  await eventually(async () => expect(await field(page).innerText()).toContain("请确认时间"));
});

test("the text box offers receipts as long as the organisation does not want them for all messages", async () => {
  const { app, page } = await signedIn();
  const organisation = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(organisation.close);
  await openChat(page, TOGETHER);
  const offer = page.getByRole("button", { name: "回执消息" });
  for (const isForAll of ["false", "true"]) {
    organisation.commit(
      (change) => change.run`UPDATE switches SET value = ${isForAll} WHERE key = 'isReadReceiptMode'`,
    );
    await ask(page, "profile/syncCorpConfig");
    await offer.waitFor({ state: isForAll === "true" ? "detached" : "visible" });
  }
});

test("selected messages are copied in their order, and own ones can be shown on the left", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  for (const text of ["第一句", "第二句", "第三句"]) {
    await field(page).fill(text);
    await page.keyboard.press("Enter");
    await line(page, text).waitFor();
  }
  await delayTimers(page);
  await line(page, "第三句").click();
  await line(page, "第一句").click({ modifiers: ["Shift"] });
  await page.keyboard.press("Control+c");
  await eventually(async () =>
    expect(await clipboardAs("UTF8_STRING")).toMatch(
      /^林晓雨 [-\d :]+\s+第一句\s+林晓雨.+\s+第二句\s+林晓雨.+\s+第三句\s*$/,
    ),
  );

  await tell(page, "ipc:isLeftBubleMode", true);
  await messages(page).last().getByText("林晓雨").waitFor();
  const [bubble, view] = await Promise.all([line(page, "第三句").boundingBox(), listOf(page).boundingBox()]);
  expect(bubble!.x - view!.x).toBe(20);
  await staysAtEnd(page);
});

test("the message about new administrators opens the list of them", async () => {
  const { page } = await signedIn();
  await openChat(page, PROJECT);
  await messages(page).first().waitFor();
  await ask(page, "conversation/addConversationAdmin", { conversationId: PROJECT, userIds: ["20000005" as UserId] });
  await messages(page).last().getByRole("button", { name: "查看详情" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "许文博" }).waitFor();
});
