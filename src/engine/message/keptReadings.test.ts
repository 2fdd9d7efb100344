/*
 * Takes one chat through a lost and restored organisation file and checks what counts as read
 * afterwards. The client `laptop` reads while the file is away and stops before it returns.
 * `office` then reads a later message as the same person, so the older readings arrive last and
 * must be merged. Each step builds on the one before, so their order cannot change.
 */
import { renameSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const LIN = "20000001" as UserId;
const conversationId = "S:20000001_20000002" as ConversationId;

test("what was read without a connection outlives a crash, whoever signs in then, and what was done elsewhere", async () => {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const chen = await organisation.signedIn("chenzhiyuan");
  const laptop = await organisation.client("laptop");
  await laptop.signIn("linxiaoyu");
  await laptop.ask("conversation/clearConversationUnreadCount", { conversationId });
  const ids: MessageId[] = [];
  for (const content of ["一", "二", "三", "四", "五", "六"]) {
    const sent = await chen.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] });
    ids.push(sent.data.messageId);
  }
  const see = async (client: Client, ...seenIds: MessageId[]) => [
    (await client.ask("conversation/clearConversationUnreadCount", { conversationId, seenIds })).code,
    (await client.ask("message/confirmMessage", { messageIds: seenIds })).code,
  ];

  // Renaming makes every write to the organisation fail, yet both commands must still answer 0.
  renameSync(organisation.file, `${organisation.file}.away`);
  expect(await see(laptop, ids[1]!, ids[2]!)).toEqual([0, 0]);
  await laptop.stop();
  renameSync(`${organisation.file}.away`, organisation.file);

  const office = await organisation.client("office");
  await office.signIn("linxiaoyu");
  const record = async () => {
    const asked = { filterType: "ids" as const, conversationIds: [conversationId] };
    return (await office.ask("conversation/getConversations", asked)).data.conversations[0]!;
  };
  expect(await record()).toMatchObject({ unreadCount: 6 });
  await see(office, ids[4]!);
  await office.ask("conversation/markAsUnread", { conversationId });
  // Reading the fifth message leaves the four before it as missed, from `ids[0]` on.
  expect(await record()).toMatchObject({ missedCount: 4, firstMissedId: ids[0], markUnRead: true });

  // Nobody has signed in there yet.
  await organisation.client("laptop");
  // The late readings of the second and third message end the gap there, so only the fourth counts
  // as missed, although the first has no reader either.
  expect(await record()).toMatchObject({ missedCount: 1, firstMissedId: ids[3], markUnRead: true });
  const readersOf = async (messageId: MessageId) =>
    (await chen.ask("message/getConfirmMessageReaders", { messageId })).data.users.map(({ userId }) => userId);
  expect(await Promise.all(ids.map(readersOf))).toEqual([[], [LIN], [LIN], [], [LIN], []]);
});
