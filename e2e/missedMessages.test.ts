/** What was never in sight stays to be found, whatever its reader does meanwhile. */
import { renameSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId, MessageId, UserId } from "../src/bridge/ids.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import type { Organisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import { organisationIn, startApp } from "./app.ts";
import { createGroup, field, LIN, listOf, messages, openChat, recordOf } from "./chatting.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { movePointer, press } from "./input.ts";
import { conversationsShow } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const guide = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const toUnseen = (page: Page) => guide(page, /条新信息/);
const rowOf = (page: Page, id: ConversationId) => page.locator(`[role=option][id="${id}"]`);
const numberAt = (page: Page, id: ConversationId) => rowOf(page, id).locator("b", { hasText: /^\d+$/ });
const minimise = (page: Page) => page.evaluate(() => ipcInvoke("invoke_main_window", "minimize"));
const comeBack = (page: Page) => page.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
const readersOf = async (by: Asker, messageId: MessageId) =>
  (await ask(by, "message/getConfirmMessageReaders", { messageId })).data.users.map(({ userId }) => userId);

const isInSight = (page: Page, id: MessageId) =>
  listOf(page).evaluate((view, id) => {
    const [row, area] = [document.getElementById(`Message:${id}`), view].map((it) => it?.getBoundingClientRect());
    return row !== undefined && area !== undefined && row.top >= area.top - 1 && row.bottom <= area.bottom + 1;
  }, id);
const comesIntoSight = (page: Page, id: MessageId) =>
  eventually(async () => expect(await isInSight(page, id)).toBe(true));

async function talk(by: Asker, conversationId: ConversationId, count: number, mention?: number) {
  const ids: MessageId[] = [];
  for (let number = 1; number <= count; number++) {
    const texts = [
      { type: "text" as const, content: `第 ${number} 句` },
      ...(number === mention ? [{ type: "atUser" as const, content: LIN }] : []),
    ];
    ids.push((await ask(by, "message/sendMessage", { conversationId, texts })).data.messageId);
  }
  return ids;
}

test("after absences and a restart, buttons lead to the first unseen message and to mentions", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [group, other] = [await createGroup(chen, "割接"), await createGroup(chen, "值班")];
  await openChat(page, group);
  await messages(page).first().waitFor();
  await minimise(page);
  const first = await talk(chen, group, 30, 12);
  await comeBack(page);
  await toUnseen(page).waitFor();
  await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));

  // Whoever only passes the beginning has not seen it.
  await listOf(page).evaluate(async (view) => {
    view.scrollTo(0, 0);
    await new Promise((resolve) => setTimeout(resolve, 250));
    view.scrollTo(0, view.scrollHeight);
  });
  await sleep(300); // until it is known what is in sight
  expect((await recordOf(page, group)).firstMissedId).toBe(first[0]);
  await toUnseen(page).waitFor();

  await minimise(page);
  const later = await talk(chen, group, 30);
  await comeBack(page);
  await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  await toUnseen(page).click();
  await comesIntoSight(page, later[0]!);
  await page.locator(`[id="Message:${later[0]}"]`).getByText("以下为新消息").waitFor();
  await eventually(async () => expect(await readersOf(chen, later[0]!)).toEqual([LIN]));

  // Somebody is interrupted while reading.
  await openChat(page, other);
  await talk(chen, group, 1);
  await rowOf(page, group).getByText("[有人@我]").waitFor();
  await openChat(page, group);
  await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  await guide(page, "有人@我").waitFor();
  await app.quit();

  const again = (await startApp({ dataDir: app.dataDir })).mainPage();
  await conversationsShow(again);
  await rowOf(again, group).getByText("[有人@我]").waitFor();
  await openChat(again, group);
  const next = (await recordOf(again, group)).firstMissedId!;
  expect(later.slice(1)).toContain(next);
  await toUnseen(again).click();
  await comesIntoSight(again, next);
  await openChat(again, other);
  await openChat(again, group);
  const call = guide(again, "有人@我");
  await eventually(async () => {
    if (await call.isVisible()) await call.click({ timeout: 1000 });
    expect(await isInSight(again, first[11]!)).toBe(true);
  });
  await call.waitFor({ state: "detached" });
  await rowOf(again, group).getByText("[有人@我]").waitFor({ state: "detached" });
});

test("whoever answers while catching up is led on to the next one; only the way back gives up the rest", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [group, other] = [await createGroup(chen, "割接"), await createGroup(chen, "值班")];
  const unseen = async () => (await recordOf(page, group)).firstMissedId;
  const ids = await talk(chen, group, 60);
  await openChat(page, group);
  await eventually(async () => expect(await unseen()).toBe(ids[0]));
  // The second click of a slow double click meets the way back, which has taken the first button's place.
  const isClickedAgain = guide(page, "回到最新位置").dispatchEvent("click", { detail: 1 });
  await toUnseen(page).click();
  await isClickedAgain;
  await comesIntoSight(page, ids[0]!);
  await eventually(async () => expect(ids.indexOf((await unseen())!)).toBeGreaterThan(2));

  await field(page).click();
  await page.keyboard.type("ok");
  await press("Enter");
  await toUnseen(page).waitFor();
  await openChat(page, other);
  await sleep(300); // until it is noted what was seen last
  const next = (await unseen())!;
  expect(ids.indexOf(next)).toBeLessThan(15);
  await openChat(page, group);
  const [news] = await talk(chen, group, 1);
  await comesIntoSight(page, news!);
  await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  await toUnseen(page).click();
  await comesIntoSight(page, next);
  await page.locator(`[id="Message:${next}"]`).getByText("以下为新消息").waitFor();

  await guide(page, "回到最新位置").click();
  await comesIntoSight(page, news!);
  await eventually(async () => expect((await recordOf(page, group)).missedCount).toBe(0));
  await toUnseen(page).waitFor({ state: "detached" });
});

test("in a chat without a text box, too, the way back gives up what was not seen", async () => {
  const announcements = "ANNOUNCE" as ConversationId;
  const change = (organisation: Organisation) =>
    organisation.commit((change) => {
      const content = { contentType: 0 as const, richMessage: [{ text: "停电通知" }] };
      const given = { room: roomOf(announcements, LIN), sender: announcements as string as UserId, content };
      for (let number = 1; number <= 30; number++) post(change, { ...given, session: undefined });
    });
  const { page } = await signedIn({ change });
  await openChat(page, announcements);
  await toUnseen(page).click();
  await guide(page, "回到最新位置").click();
  await eventually(async () => expect((await recordOf(page, announcements)).missedCount).toBe(0));
  await toUnseen(page).waitFor({ state: "detached" });
});

test("a message of which only the end can be seen has a way that leads to it", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [group, other] = [await createGroup(chen, "割接"), await createGroup(chen, "值班")];
  const isRead = () => eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  const ids = await talk(chen, group, 20);
  await openChat(page, group);
  await isRead();
  const areInSight = await Promise.all(ids.map((id) => isInSight(page, id)));
  const fitting = areInSight.filter(Boolean).length;
  await ask(page, "conversation/clearConversationUnreadCount", { conversationId: group });

  await openChat(page, other);
  const texts = [{ type: "text" as const, content: "很长\n".repeat(60) }];
  await ask(chen, "message/sendMessage", { conversationId: group, texts });
  await talk(chen, group, Math.ceil(fitting * 0.7));
  await openChat(page, group);
  await isRead();
  await guide(page, "1条新信息").click();
  await eventually(async () => expect((await recordOf(page, group)).missedCount).toBe(0));
});

test("in a group that is only skimmed, the button leads to the latest messages, then to those before", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [group, other] = [await createGroup(chen, "割接"), await createGroup(chen, "值班")];
  const days: MessageId[][] = [];
  for (const count of [25, 25, 14]) {
    await openChat(page, other);
    days.push(await talk(chen, group, count));
    await openChat(page, group);
    await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  }
  await toUnseen(page).click();
  await comesIntoSight(page, days[2]![0]!);
  // Whoever reads on to the end is led to the day before.
  for (let turn = 0; turn < 4; turn++) {
    await sleep(700);
    await listOf(page).evaluate((view) => view.scrollBy(0, view.clientHeight * 0.5));
  }
  await toUnseen(page).click();
  await comesIntoSight(page, days[1]![0]!);
});

test("new messages keep their number and buttons while somebody reads older ones", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [group, other] = [await createGroup(chen, "割接"), await createGroup(chen, "值班")];
  await talk(chen, group, 40);
  await ask(page, "conversation/clearConversationUnreadCount", { conversationId: group });
  await openChat(page, group);
  await messages(page).last().waitFor();
  await listOf(page).evaluate((view) => view.scrollBy(0, -900));
  await guide(page, "回到最新位置").or(messages(page).first()).first().waitFor();
  await sleep(300);
  const ids = await talk(chen, group, 12, 3);
  await guide(page, "12条新信息").waitFor();
  await numberAt(page, group).getByText("12", { exact: true }).waitFor();
  await openChat(page, other);
  await sleep(300);
  expect(await numberAt(page, group).innerText()).toBe("12");
  await rowOf(page, group).getByText("[有人@我]").waitFor();
  await openChat(page, group);
  await guide(page, "12条新信息").waitFor();
  await guide(page, "有人@我").click();
  await comesIntoSight(page, ids[2]!);

  // What comes into the chat while somebody is elsewhere leads them to its end.
  await openChat(page, other);
  const [last] = await talk(chen, group, 1);
  await openChat(page, group);
  await comesIntoSight(page, last!);
});

test("chats that are only passed by arrow keys or opened by mistake stay unread", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const groups: ConversationId[] = [];
  for (const name of ["一", "二", "三", "四", "五"]) groups.unshift(await createGroup(chen, name));
  for (const group of groups.toReversed()) await talk(chen, group, 2);
  for (const group of groups) await numberAt(page, group).getByText("2", { exact: true }).waitFor();
  // Chats with messages of the same second may stand in any order.
  const heights = new Map<ConversationId, number>();
  for (const group of groups) heights.set(group, (await rowOf(page, group).boundingBox())!.y);
  groups.sort((one, other) => heights.get(one)! - heights.get(other)!);
  await openChat(page, groups[0]!);
  await numberAt(page, groups[0]!).waitFor({ state: "detached" });
  await field(page).and(page.locator(":focus")).waitFor();
  for (let step = 1; step < groups.length; step++) {
    await press("ArrowDown");
    await page.locator(`[id="${groups[step]}"][aria-selected=true]`).waitFor();
    await field(page).and(page.locator(":focus")).waitFor();
  }
  await eventually(async () => expect((await recordOf(page, groups.at(-1)!)).unreadCount).toBe(0));
  for (const passed of groups.slice(1, -1)) {
    expect([(await recordOf(page, passed)).unreadCount, await numberAt(page, passed).innerText()]).toEqual([2, "2"]);
  }
});

test("while nobody is at the machine, nothing counts as seen", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const group = await createGroup(chen, "割接");
  const awayAfter = (seconds: number) => page.evaluate((it) => ipcSend("monitorOnConfigChanged", it), seconds);
  await openChat(page, group);
  await messages(page).first().waitFor();
  await movePointer({ x: 5, y: 5 });
  await awayAfter(1);
  await sleep(3000);
  const ids = await talk(chen, group, 20, 4);
  await numberAt(page, group).getByText("20", { exact: true }).waitFor();
  await sleep(700);
  expect(await readersOf(chen, ids.at(-1)!)).toEqual([]);
  await awayAfter(300);
  await movePointer({ x: 9, y: 9 });
  await eventually(async () => expect(await readersOf(chen, ids.at(-1)!)).toEqual([LIN]));
  await numberAt(page, group).waitFor({ state: "detached" });
  await guide(page, "有人@我").waitFor();
  await toUnseen(page).click();
  await comesIntoSight(page, ids[0]!);
});

test("a chat marked as unread by hand has no new messages, and a skipped mention can be marked as read", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [group, other] = [await createGroup(chen, "割接"), await createGroup(chen, "值班")];
  const toggle = async (name: string) => {
    await rowOf(page, group).click({ button: "right" });
    await choose(app, name);
  };
  await talk(chen, group, 20, 3);
  await openChat(page, group);
  await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  await openChat(page, other);
  const mark = rowOf(page, group).getByText("[有人@我]");
  await mark.waitFor();
  await toggle("标为已读");
  await mark.waitFor({ state: "detached" });

  await toggle("标为未读");
  await numberAt(page, group).waitFor();
  await openChat(page, group);
  await numberAt(page, group).waitFor({ state: "detached" });
  await messages(page).last().waitFor();
  await sleep(700);
  expect(await guide(page, /条新信息/).count()).toBe(0);
});

test("a chat that is read without a connection has no number any more, until something new comes", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const [group, other] = [await createGroup(chen, "割接"), await createGroup(chen, "值班")];
  await openChat(page, other);
  await talk(chen, group, 3);
  await eventually(async () => expect(await numberAt(page, group).innerText()).toBe("3"));
  const total = page.getByRole("navigation").locator("b").first();
  const before = Number(await total.innerText());

  const file = organisationIn(app.dataDir);
  renameSync(file, `${file}.away`);
  const notice = page.getByText("网络不可用，请稍后再试");
  await notice.waitFor();
  await openChat(page, group);
  await sleep(1500); // until it counts as seen
  await openChat(page, other);
  await sleep(300); // until the row would be drawn again
  expect([await numberAt(page, group).count(), Number(await total.innerText())]).toEqual([0, before - 3]);

  renameSync(`${file}.away`, file);
  await notice.waitFor({ state: "detached" });
  await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  await talk(chen, group, 2);
  await eventually(async () => expect(await numberAt(page, group).innerText()).toBe("2"));
});
