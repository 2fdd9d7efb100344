import { renameSync } from "node:fs";
import { afterAll, beforeEach, expect, onTestFinished, test } from "vitest";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { openDatabase } from "../data/database.ts";
import { versions } from "../data/organisation.ts";
import { createOrganisation } from "../testing/client.ts";
import { missedStretches } from "./missed.ts";

const organisation = createOrganisation();
const [LIN, ZHOU] = ["20000001", "20000003"] as [UserId, UserId];
const TOGETHER = "S:20000001_20000002" as ConversationId;
const lin = await organisation.signedIn("linxiaoyu");
const chen = await organisation.signedIn("chenzhiyuan");
afterAll(() => organisation.close());

let conversationId: ConversationId;
let ids: MessageId[];

/** Writes so many messages. Those of these places mention the reader, or want a receipt. */
async function talk(count: number, mentions: readonly number[] = [], receipts: readonly number[] = []) {
  for (let at = 1; at <= count; at++) {
    const place = ids.length + 1;
    const texts = [
      { type: "text" as const, content: String(place) },
      ...(mentions.includes(place) ? [{ type: "atUser" as const, content: LIN }] : []),
    ];
    const isNeedConfirm = receipts.includes(place);
    const { data } = await chen.ask("message/sendMessage", { conversationId, texts, isNeedConfirm });
    ids.push(data.messageId);
  }
}

/** Has the messages from one place to another in sight. */
async function see(from: number, to: number) {
  const seenIds = ids.slice(from - 1, to);
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId, seenIds });
  await lin.ask("message/confirmMessage", { messageIds: seenIds });
}

const giveUpTo = (place: number) =>
  lin.ask("conversation/clearConversationUnreadCount", { conversationId, givenUpTo: ids[place - 1] });

async function state() {
  const asked = { filterType: "ids" as const, conversationIds: [conversationId] };
  const [record] = (await lin.ask("conversation/getConversations", asked)).data.conversations;
  const { unreadCount, missedCount = 0, firstMissedId, firstUnreadId, mentionIds, receiptIds = [] } = record!;
  const firstId = firstMissedId ?? (firstUnreadId || undefined);
  const places = (some: readonly MessageId[]) => some.map((id) => ids.indexOf(id) + 1);
  return {
    number: unreadCount,
    missed: missedCount,
    first: firstId && ids.indexOf(firstId) + 1,
    mentions: places(mentionIds),
    receipts: places(receiptIds),
  };
}

beforeEach(async () => {
  const made = { userIds: [LIN, ZHOU], conversationName: "割接" };
  conversationId = (await chen.ask("conversation/createConversation", made)).data.conversationId;
  ids = [];
});

test("the latest stretch of unseen messages is told until all of it was seen, then the one before", async () => {
  await talk(30, [5, 28], [12]);
  expect(await state()).toEqual({ number: 30, missed: 0, first: 1, mentions: [5, 28], receipts: [12] });
  await see(24, 30);
  expect(await state()).toEqual({ number: 0, missed: 23, first: 1, mentions: [5], receipts: [12] });
  await talk(15, [31]);
  expect(await state()).toEqual({ number: 15, missed: 23, first: 1, mentions: [5, 31], receipts: [12] });
  await see(40, 45);
  expect(await state()).toEqual({ number: 0, missed: 9, first: 31, mentions: [5, 31], receipts: [12] });
  await see(1, 8);
  expect(await state()).toEqual({ number: 0, missed: 9, first: 31, mentions: [31], receipts: [12] });
  await see(33, 36);
  expect(await state()).toMatchObject({ missed: 3, first: 37, mentions: [31] });
  await see(37, 39);
  expect(await state()).toMatchObject({ missed: 2, first: 31 });
  await see(31, 32);
  expect(await state()).toMatchObject({ missed: 15, first: 9, mentions: [], receipts: [12] });
  await see(9, 23);
  expect(await state()).toEqual({ number: 0, missed: 0, first: undefined, mentions: [], receipts: [] });
});

test("an answer in between is no stretch of its own, and leaves the others as they are", async () => {
  await talk(20);
  await see(15, 20);
  await see(1, 6);
  const texts = [{ type: "text" as const, content: "好" }];
  ids.push((await lin.ask("message/sendMessage", { conversationId, texts })).data.messageId);
  await talk(10);
  await see(21, 21);
  expect(await state()).toMatchObject({ number: 10, missed: 8, first: 7 });
  await see(29, 31);
  expect(await state()).toMatchObject({ number: 0, missed: 7, first: 22 });
});

test("whoever gives up keeps what came later, and mentions", async () => {
  await talk(20, [10]);
  await see(15, 20);
  await talk(10, [29]);
  await see(21, 23);
  await talk(5);
  await giveUpTo(30);
  expect(await state()).toEqual({ number: 5, missed: 0, first: 31, mentions: [10, 29], receipts: [] });
});

test("the mark 'unread' stays until it is taken back, whatever was seen or given up", async () => {
  await talk(20);
  await see(15, 20);
  const isMarked = async () => {
    const asked = { filterType: "ids" as const, conversationIds: [conversationId] };
    return (await lin.ask("conversation/getConversations", asked)).data.conversations[0]!.markUnRead;
  };
  await lin.ask("conversation/markAsUnread", { conversationId });
  await see(14, 14);
  await giveUpTo(20);
  expect(await isMarked()).toBe(true);
  await lin.ask("conversation/takeBackUnreadMark", { conversationId });
  expect(await isMarked()).toBe(false);
});

test("recalled and deleted messages have no mentions, and a chat marked as read has no unseen messages", async () => {
  await talk(20, [3, 4, 5]);
  await see(15, 20);
  await chen.ask("message/revokeMessage", { messageId: ids[2]! });
  await lin.news();
  await lin.ask("message/deleteMessages", { messageIds: [ids[0]!, ids[3]!] });
  expect(await lin.news()).toContain("conversation/update");
  expect(await state()).toEqual({ number: 0, missed: 11, first: 2, mentions: [5], receipts: [] });
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId });
  expect(await state()).toEqual({ number: 0, missed: 0, first: undefined, mentions: [], receipts: [] });
});

test("messages that were seen before are not reported again", async () => {
  await talk(10);
  await see(5, 10);
  await lin.news();
  await see(5, 10);
  await see(7, 8);
  expect(await lin.news()).not.toContain("conversation/update");
});

test("what was stored before stays, and an older client that still runs changes the latest stretch only", async () => {
  const own = createOrganisation();
  onTestFinished(own.close);
  const former = versions.slice(0, versions.indexOf(missedStretches));
  const older = openDatabase(own.file, { versions: former, synchronous: "NORMAL" });
  onTestFinished(older.close);
  const keep = ({ first, until }: { first: number; until: number }) => older.run`
    INSERT INTO missed (person, room, first, until) VALUES (${LIN}, ${TOGETHER}, ${first}, ${until})
    ON CONFLICT DO UPDATE SET first = excluded.first, until = excluded.until`;
  const numbers = older.rows<{ number: number; id: MessageId }>`
    SELECT number, id FROM messages WHERE room = ${TOGETHER} AND sender <> ${LIN} AND counts ORDER BY number`;
  older.run`UPDATE marks SET is_heard = 0`;
  keep({ first: numbers[0]!.number, until: numbers[2]!.number });

  const reader = await own.signedIn("linxiaoyu");
  const writer = await own.signedIn("chenzhiyuan");
  const missed = async () => {
    const asked = { filterType: "ids" as const, conversationIds: [TOGETHER] };
    const { missedCount, firstMissedId } = (await reader.ask("conversation/getConversations", asked)).data
      .conversations[0]!;
    return [missedCount, firstMissedId];
  };
  const seen = (...seenIds: MessageId[]) =>
    reader.ask("conversation/clearConversationUnreadCount", { conversationId: TOGETHER, seenIds });
  expect(await missed()).toEqual([2, numbers[0]!.id]);

  await seen(numbers.at(-1)!.id);
  const said: MessageId[] = [];
  for (const content of ["一", "二", "三"]) {
    const texts = [{ type: "text" as const, content }];
    said.push((await writer.ask("message/sendMessage", { conversationId: TOGETHER, texts })).data.messageId);
  }
  await seen(said[2]!);
  expect(await missed()).toEqual([2, said[0]]);
  const latest = older.row<{ first: number; until: number }>`
    SELECT first, until FROM missed WHERE person = ${LIN} AND room = ${TOGETHER}`!;
  keep({ ...latest, first: latest.first + 1 });
  expect(await missed()).toEqual([1, said[1]]);
  await seen(said[1]!);
  expect(await missed()).toEqual([2, numbers[0]!.id]);
});

test("what was read without a connection is read once it is back, and the writer learns of it", async () => {
  await talk(6);
  renameSync(organisation.file, `${organisation.file}.away`);
  await see(3, 6);
  renameSync(`${organisation.file}.away`, organisation.file);
  await expect.poll(state, { timeout: 10_000 }).toMatchObject({ number: 0, missed: 2, first: 1 });
  const readers = await chen.ask("message/getConfirmMessageReaders", { messageId: ids[5]! });
  expect(readers.data.users).toEqual([{ userId: LIN }]);
});
