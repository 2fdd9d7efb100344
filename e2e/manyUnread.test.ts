/** A whole morning: whatever interrupts its reader, each message was in sight or can be found by what is on the screen. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId, MessageId } from "../src/bridge/ids.ts";
import { startApp } from "./app.ts";
import { createGroup, distanceToEnd, field, LIN, listOf, messages, openChat, recordOf } from "./chatting.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { conversationsShow } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const CHATS = 10;
const ROUNDS = 3;
const EACH = 10;
const CALLS = [7, 42, 95, 160, 222];
const RECEIPTS = [33, 201];

/** Notes each message that is in sight for almost half a second while the window is in use. */
const watch = (page: Page) =>
  page.evaluate(() => {
    const since = new Map<string, number>();
    const seen = new Set<string>();
    Object.assign(globalThis, { seenIds: seen });
    setInterval(() => {
      const view = document.querySelector("[role=log]")?.getBoundingClientRect();
      const rows = document.hasFocus() && view ? [...document.querySelectorAll("[role=log] article")] : [];
      const inSight = new Set(
        rows.flatMap((row) => {
          const { top, bottom } = row.getBoundingClientRect();
          return view && bottom > view.top && top < view.bottom ? row.id.slice("Message:".length) : [];
        }),
      );
      for (const id of since.keys()) if (!inSight.has(id)) since.delete(id);
      for (const id of inSight) {
        if (!since.has(id)) since.set(id, performance.now());
        if (performance.now() - since.get(id)! > 400) seen.add(id);
      }
    }, 50);
  });
const seenIn = (page: Page) => page.evaluate(() => [...(globalThis as unknown as { seenIds: Set<string> }).seenIds]);

test("300 unread messages in ten chats are all found again despite many interruptions", async () => {
  const { app, page: first } = await signedIn();
  const chen = await colleagueOf(app);
  const groups: ConversationId[] = [];
  for (let at = 1; at <= CHATS; at++) groups.push(await createGroup(chen, `项目 ${at}`));
  const said = new Map<MessageId, ConversationId>();
  const seen = new Set<string>();
  let page = first;
  const guides = () => page.locator(".guides button");
  let interruptions = 0;

  for (let round = 0; round < ROUNDS; round++) {
    await watch(page);
    for (const group of groups) {
      for (let at = 0; at < EACH; at++) {
        const number = said.size;
        const texts = [
          { type: "text" as const, content: `第 ${number} 句` },
          ...(CALLS.includes(number) ? [{ type: "atUser" as const, content: LIN }] : []),
        ];
        const isNeedConfirm = RECEIPTS.includes(number);
        const sent = { conversationId: group, texts, isNeedConfirm };
        const { messageId } = (await ask(chen, "message/sendMessage", sent)).data;
        said.set(messageId, group);
      }
    }
    // She looks into every other chat, follows a guide in some, and never has the time to read to the end.
    for (const group of groups.filter((_, at) => (at + round) % 2 === 0)) {
      await openChat(page, group);
      await messages(page).last().waitFor();
      await sleep(interruptions % 3 === 0 ? 150 : 800);
      if (interruptions % 3 === 1 && (await guides().count()) > 0) {
        await guides().first().click();
        await sleep(700);
        await field(page).fill("好");
        await page.keyboard.press("Enter");
        await eventually(async () => expect(await distanceToEnd(page)).toBeLessThan(2));
        await sleep(600);
        const known = new Set([...seen, ...(await seenIn(page))]);
        const isLeft = [...said].some(([id, chat]) => chat === group && !known.has(id));
        if (isLeft) await guides().filter({ hasText: "条新信息" }).waitFor();
      }
      if (interruptions % 4 === 3) {
        await page.evaluate(() => ipcInvoke("invoke_main_window", "minimize"));
        await sleep(300);
        await page.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
      }
      interruptions++;
    }
    for (const id of await seenIn(page)) seen.add(id);
    if (round !== 1) continue;
    await app.quit();
    page = (await startApp({ dataDir: app.dataDir })).mainPage();
    await conversationsShow(page);
  }

  // What is left has a number, a mark at its row or a guide: following them brings all of it into sight.
  await watch(page);
  for (const group of groups) {
    await openChat(page, group);
    await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
    await sleep(300);
    for (let step = 0; step < 10 && (await guides().count()) > 0; step++) {
      const text = await guides().first().innerText();
      if (text === "回到最新位置") break;
      await guides().first().click();
      // From where a guide has led to, people read on down to the end.
      for (let turn = 0; turn < 12; turn++) {
        await sleep(650);
        const isEnd = await listOf(page).evaluate((view) => {
          view.scrollBy(0, view.clientHeight * 0.6);
          return view.scrollHeight - view.scrollTop - view.clientHeight < 2;
        });
        if (isEnd) break;
      }
      await sleep(650);
    }
    const { missedCount, mentionIds, receiptIds } = await recordOf(page, group);
    expect([group, missedCount, mentionIds, receiptIds]).toEqual([group, 0, [], []]);
  }
  // The last chat has been open for a moment only.
  await eventually(async () => {
    for (const id of await seenIn(page)) seen.add(id);
    expect([...said.keys()].filter((id) => !seen.has(id))).toEqual([]);
  });
});
