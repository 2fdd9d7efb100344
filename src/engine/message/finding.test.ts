import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { PlaceSearch } from "../../bridge/commands/conversation.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageRecord } from "../../bridge/message.ts";
import { roomOf } from "../conversation/rooms.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { post } from "./posting.ts";
import { wordsOf } from "./words.ts";

type Keywords = NonNullable<PlaceSearch["keywords"]>;

const organisation = createOrganisation();
const [LIN, CHEN, DU, XIA] = ["20000001", "20000002", "20000038", "20000023"] as [UserId, UserId, UserId, UserId];
const WITH_CHEN = `S:${LIN}_${CHEN}` as ConversationId;

let lin: Client;
let chen: Client;
let du: Client;

beforeAll(async () => {
  [lin, chen, du] = [
    await organisation.signedIn("linxiaoyu"),
    await organisation.signedIn("chenzhiyuan"),
    await organisation.signedIn("duhengzhi"),
  ];
});

afterAll(() => organisation.close());

const createChat = async (userIds: UserId[], conversationName = "") =>
  (await lin.ask("conversation/createConversation", { userIds, conversationName })).data.conversationId;

async function say(client: Client, conversationId: ConversationId, content: string): Promise<MessageId> {
  return (await client.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] })).data
    .messageId;
}

const history = async (client: Client, keywords: Keywords, startTime = 0) =>
  (await client.ask("conversation/searchUserAndConver", { searchType: "messageManager", startTime, keywords })).data;

const hits = async (client: Client, word: string) =>
  (await history(client, [{ type: "message", words: [word] }]))
    .conversationToMessageList!.flat()
    .map(({ messageId }) => messageId);

const inChat = async (client: Client, conversationId: ConversationId, words: string[], more = {}) => {
  const search = { searchType: "messagesInConver", conversationId, startTime: 0, endTime: 0 } as const;
  const { data } = await client.ask("conversation/search", {
    ...{ ...search, isNeedKeyword: true, converKeywords: words, pageIndex: 1, pageCount: 20 },
    ...more,
  });
  return { total: data.totalSize, ids: data.messages!.map(({ messageId }) => messageId) };
};

async function everythingReadableBy(client: Client): Promise<MessageRecord[]> {
  const lists = (["allActive", "hiddenApp", "outerActive"] as const).map(
    async (filterType) => (await client.ask("conversation/getConversations", { filterType })).data.conversations,
  );
  const conversations = (await Promise.all(lists)).flat();
  const all = conversations.map(async ({ conversationId }) => {
    const asked = { conversationId, firstMessageId: "0" as MessageId, isNew: false, count: 10_000 };
    return (await client.ask("message/getConversationMessages", asked)).data.messages;
  });
  return (await Promise.all(all)).flat();
}

const sentence = 'V2 与 100%_ 的 PDF："会议" OR É <img src=x> \u{1f600}会';

test("any part of a text finds what a plain comparison finds", async () => {
  for (const text of [sentence, sentence.toLowerCase(), "100 _", "会 议", "v 2", "1000_"])
    await say(lin, WITH_CHEN, text);
  const all = (await everythingReadableBy(lin)).filter(({ revokeTime }) => !revokeTime);
  const parts = [
    "会",
    "会议",
    "的",
    "v2",
    "V2",
    "100%_",
    "PDF",
    "pdf",
    "é",
    '"',
    "or é",
    "<img",
    "\u{1f600}",
    "没有这个词",
  ];
  for (const part of parts) {
    const expected = all.filter((message) => wordsOf(message).toLowerCase().includes(part.toLowerCase()));
    const ids = expected.map(({ messageId }) => messageId);
    expect((await hits(lin, part)).sort(), part).toEqual(ids.sort());
  }
});

test("nobody finds or counts what is not theirs to see", async () => {
  const id = await createChat([CHEN, XIA]);
  await say(lin, id, "暗号 早于加入");
  await lin.ask("conversation/addConversationMembers", { conversationId: id, userIds: [DU] });
  const [shared, recalled, deleted] = [
    await say(lin, id, "暗号 大家的"),
    await say(lin, id, "暗号 撤回的"),
    await say(lin, id, "暗号 删除的"),
  ];
  await lin.ask("message/revokeMessage", { messageId: recalled });
  await du.ask("message/deleteMessages", { messageIds: [deleted] });
  const file = openOrganisation(organisation.file);
  const forLin = file.commit((change) =>
    post(change, {
      ...{ room: roomOf(id, LIN), sender: LIN, reader: LIN, session: undefined },
      content: { contentType: 0, richMessage: [{ text: "暗号 只给林" }] },
    }),
  );
  file.close();
  await lin.ask("conversation/removeConversationMembers", { conversationId: id, userIds: [DU] });
  const late = await say(lin, id, "暗号 晚于离开");

  expect(await hits(du, "暗号")).toEqual([shared]);
  expect(await inChat(du, id, ["暗号"])).toEqual({ total: 1, ids: [shared] });
  expect(await inChat(du, id, [], { senderId: LIN, converKeywords: ["暗号"] })).toEqual({ total: 1, ids: [shared] });
  expect((await hits(chen, "暗号")).slice(0, 3)).toEqual([late, deleted, shared]);
  expect(await hits(chen, "只给林")).toEqual([]);
  expect(await hits(lin, "只给林")).toEqual([forLin]);
  expect(await hits(lin, "撤回的")).toEqual([]);
});

test("a file is found where it has arrived, once", async () => {
  const path = join(organisation.folder, "图纸.txt");
  writeFileSync(path, "x");
  const id = await createChat([CHEN]);
  const sent = await lin.ask("message/sendMessage", { conversationId: id, file: { name: "图纸.txt", size: 1, path } });
  const after = await say(lin, id, "图纸在上面");
  await vi.waitFor(async () => expect(await hits(chen, "图纸")).toHaveLength(2));
  const page = { conversationId: id, firstMessageId: 0, isNew: false } as const;
  const { messages } = (await chen.ask("message/getConversationMessages", page)).data;
  const order = messages.map(({ messageId }) => messageId).filter((id) => [sent.data.messageId, after].includes(id));
  expect(await hits(chen, "图纸")).toEqual(order);
  const files = (await history(chen, [{ type: "file", words: ["图纸"] }])).conversationToMessageList!;
  expect(files).toMatchObject([[{ messageId: sent.data.messageId }]]);
});

test("conditions narrow one another", async () => {
  const [withChen, withDu] = [await createChat([CHEN, XIA], "报价组"), await createChat([DU, XIA], "预算组")];
  const [one, other] = [await say(lin, withChen, "新报价单"), await say(lin, withDu, "新报价单")];
  const search = async (keywords: Keywords, startTime = 0) => {
    const { conversations, conversationToMessageList } = await history(lin, keywords, startTime);
    return [
      conversations!.map(({ conversationId }) => conversationId),
      conversationToMessageList!.flat().map(({ messageId }) => messageId),
    ];
  };
  const said = { type: "message" as const, words: ["新报价"] };
  expect(await search([said])).toEqual([[], [other, one]]);
  expect(await search([{ type: "participant", words: ["杜衡之"] }, said])).toEqual([[], [other]]);
  expect(await search([{ type: "groupConversation", words: ["报价组"] }, said])).toEqual([[], [one]]);
  expect(await search([{ type: "groupConversation", words: ["报价组"] }])).toEqual([[withChen], []]);
  expect(await search([{ type: "participant", words: ["杜衡之", "陈志远"] }, said])).toEqual([[], []]);

  const [places, found] = await search([], Math.floor(Date.now() / 1000) - 60);
  expect([places!.slice(0, 2), found]).toEqual([[withDu, withChen], []]);
  expect(await search([], Math.floor(Date.now() / 1000) + 60)).toEqual([[], []]);
});

test("a calendar gets the first message of each day, by the machine's clock", async () => {
  const id = await createChat([CHEN]);
  await lin.ask("message/deleteConversationMessages", { conversationId: id });
  const said: MessageId[] = [];
  for (const text of ["一", "二", "三", "四"]) said.push(await say(lin, id, text));
  const file = openOrganisation(organisation.file);
  const times = ["2026-03-06T23:59:59", "2026-03-07T00:00:00", "2026-03-07T23:59:59", "2026-03-08T00:00:00"];
  for (const [index, time] of times.entries()) {
    file.commit(
      (change) => change.run`UPDATE messages SET time = ${Date.parse(time) / 1000} WHERE id = ${said[index]!}`,
    );
  }
  file.close();
  const { ids } = await inChat(lin, id, [], { isNeedKeyword: false, pageCount: undefined });
  expect(ids).toEqual([said[0], said[1], said[3]]);
});

test("what an older version has written is found from the first start on", async () => {
  const recalled = await say(lin, WITH_CHEN, "旧档案 撤回");
  const kept = await say(lin, WITH_CHEN, "旧档案 留下");
  const file = openOrganisation(organisation.file);
  file.commit((change) => {
    change.run`INSERT INTO message_index (message_index) VALUES ('delete-all')`;
    change.run`UPDATE unindexed_messages SET below = (SELECT max(number) + 1 FROM messages)`;
    change.run`DROP INDEX messages_by_time`;
  });
  await lin.ask("message/revokeMessage", { messageId: recalled });
  const fresh = await say(lin, WITH_CHEN, "旧档案 新的");
  const found = await Promise.all([hits(lin, "旧档案"), hits(lin, "旧档案")]);
  const { below } = file.row<{ below: number }>`SELECT below FROM unindexed_messages`!;
  file.close();
  expect([found, below]).toEqual([
    [
      [fresh, kept],
      [fresh, kept],
    ],
    0,
  ]);
});
