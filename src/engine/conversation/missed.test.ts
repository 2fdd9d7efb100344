import { afterAll, beforeEach, expect, test } from "vitest";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [LIN, ZHOU] = ["20000001", "20000003"] as [UserId, UserId];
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
async function see(from: number, to: number, isCaughtUp?: boolean) {
  const seenIds = ids.slice(from - 1, to);
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId, seenIds, isCaughtUp });
  await lin.ask("message/confirmMessage", { messageIds: seenIds });
}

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

test("skipped messages count as unseen until they were read, from either end", async () => {
  await talk(30, [5, 28], [12]);
  expect(await state()).toEqual({ number: 30, missed: 0, first: 1, mentions: [5, 28], receipts: [12] });
  await see(24, 30);
  expect(await state()).toEqual({ number: 0, missed: 23, first: 1, mentions: [5], receipts: [12] });
  await talk(15, [31]);
  expect(await state()).toEqual({ number: 15, missed: 23, first: 1, mentions: [5, 31], receipts: [12] });
  await see(40, 45);
  expect(await state()).toEqual({ number: 0, missed: 39, first: 1, mentions: [5, 31], receipts: [12] });
  await see(1, 8);
  expect(await state()).toEqual({ number: 0, missed: 31, first: 9, mentions: [31], receipts: [12] });
  await see(33, 39);
  expect(await state()).toEqual({ number: 0, missed: 24, first: 9, mentions: [31], receipts: [12] });
  await see(9, 32);
  expect(await state()).toEqual({ number: 0, missed: 0, first: undefined, mentions: [], receipts: [] });
});

test("going from the first unseen message to the end leaves only unseen mentions", async () => {
  await talk(20, [10]);
  await see(15, 20);
  await see(1, 2);
  await see(16, 20, true);
  expect(await state()).toMatchObject({ number: 0, missed: 0, first: undefined, mentions: [10] });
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
