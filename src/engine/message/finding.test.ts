import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { PlaceSearch } from "../../bridge/commands/conversation.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageRecord } from "../../bridge/message.ts";
import { FileKinds } from "../../common/codes/message.ts";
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
    ...search,
    isNeedKeyword: true,
    converKeywords: words,
    pageIndex: 1,
    pageCount: 20,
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

test("view and index of files name every kind of message that brings one", () => {
  const kinds = Object.values(FileKinds).flat();
  const named = kinds.toSorted((a, b) => a - b).join(", ");
  const made = openOrganisation(organisation.file).rows<{ sql: string }>`
    SELECT sql FROM sqlite_schema WHERE name IN ('findable_messages', 'listed_files_of_room')`;
  expect(made.map(({ sql }) => /kind IN \((.+?)\)/.exec(sql)?.[1])).toEqual([named, named]);
});

test("full-width letters and digits find usual ones, and the other way round", async () => {
  const usual = await say(lin, WITH_CHEN, "Saal 4711");
  const wide = await say(lin, WITH_CHEN, "Ｓａａｌ ４７１１");
  for (const word of ["4711", "４７１１", "ｓａａｌ"])
    expect((await hits(lin, word)).toSorted()).toEqual([usual, wide].toSorted());
});

const sentence = 'V2 与 100%_ 的 PDF："会议" OR É <img src=x> \u{1f600}会';

test("any part of a text is found, like by a plain comparison", async () => {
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
  // Only texts, because other kinds contain further words.
  const texts = all.filter((message) => "richMessage" in message && message.richMessage.every((one) => "text" in one));
  for (const part of parts) {
    const expected = texts.filter((message) => wordsOf(message).toLowerCase().includes(part.toLowerCase()));
    const ids = expected.map(({ messageId }) => messageId);
    const found = (await hits(lin, part)).filter((id) => texts.some(({ messageId }) => messageId === id));
    expect(found.sort(), part).toEqual(ids.sort());
  }
});

const MEETING = {
  meetingId: "1",
  meetingTitle: "迁移专项例会",
  theme: "核对割接步骤",
  creator: "杜衡之",
  creatorId: DU,
  remark: "带上蓝图",
  creatorAvatorUrl: "",
  isVideo: true,
  meetingBeginTime: 1,
  meetingEndTime: 2,
  meetingMvIdList: [],
  attach_list: [],
  meetingMembers: [{ memberId: XIA, memberName: "夏知秋", memberFlag: 0 }],
  meetingStatus: 0,
  meetingAppoingType: 0,
};
const NOTICE = {
  mainTitle: "台风预警",
  mainDesc: "今晚停工",
  cardImageUrl: "",
  cardImageRatio: 0,
  jumpList: [],
  imageTextArea: { imageUrl: "", title: "", desc: "", type: 0, url: "" },
  cardAction: { type: 0, url: "" },
  verticalContentList: [{ title: "集合点", desc: "东门岗亭" }],
  horizontalContentList: [],
};
const article = { title: "国庆假期安排", content: "值班表见附件", url: "", previewImageUrl: "", uniqid: "" };
const origin = {
  time: 1,
  sender: DU,
  uin: "",
  saasUin: "",
  from: "杜衡之",
  name: "杜衡之",
  corpanyId: "",
  corpanyName: "",
  conversationId: "R:1",
  avatarUrl: "",
  showConvNickName: false,
  netStatus: 0,
};
const inner = { ...origin, type: 0, richMessage: [{ text: "藏在记录里的话" }] };
const record = (messages: object[]) => ({ title: "群聊的聊天记录", count: 1, isShareHistory: false, messages });

const CARDS: [kind: string, content: object, words: string[]][] = [
  ["an announcement", { contentType: 35, articles: [article] }, ["国庆假期", "值班表"]],
  ["an emergency notice", { contentType: 601, ...NOTICE }, ["台风", "停工", "东门岗亭"]],
  ["a meeting", { contentType: 95, ...MEETING }, ["专项例会", "割接步骤", "带上蓝图", "夏知秋"]],
  [
    "mentions",
    { contentType: 0, richMessage: [{ text: "麻烦" }, { atUserId: XIA }, { text: "核一下" }, { atUserId: "0" }] },
    ["夏知秋 核一下", "@所有人"],
  ],
  [
    "a record in a record",
    { contentType: 4, forwardMessage: record([{ ...origin, type: 4, forwardMessage: record([inner]) }]) },
    ["记录里的话"],
  ],
  ["other capitals", { contentType: 0, richMessage: [{ text: "Große ΟΔΌΣ" }] }, ["GROSSE", "οδός"]],
];

/** Writes a message as clients of an earlier version do. */
function writeAsBefore(content: object): MessageId {
  const file = openOrganisation(organisation.file);
  const id = file.commit((change) => {
    const room = roomOf(WITH_CHEN, LIN);
    const added = change.row<{ number: number; id: MessageId }>`
      INSERT INTO messages (id, room, sender, kind, time, content, words)
      SELECT CAST(max(id) + 1 AS TEXT), ${room}, ${LIN}, ${(content as MessageRecord).contentType}, unixepoch(),
        ${JSON.stringify(content)}, ${wordsOf(content as MessageRecord)} FROM messages RETURNING number, id`!;
    change.run`INSERT INTO message_index (rowid, traits, signs) VALUES (${added.number}, ${room}, '')`;
    return added.id;
  });
  file.close();
  return id;
}

test.each(CARDS)(
  "%s is found by each of its visible words, whichever version has written it",
  async (_, content, words) => {
    const old = writeAsBefore(content);
    for (const word of words) expect(await hits(lin, word), word).toContain(old);
    const file = openOrganisation(organisation.file);
    const posted = { room: roomOf(WITH_CHEN, LIN), sender: LIN, session: undefined, content: content as MessageRecord };
    const id = file.commit((change) => post(change, posted));
    file.close();
    for (const word of words) expect(await hits(lin, word), word).toEqual(expect.arrayContaining([id, old]));
  },
);

test("only messages that the person can see are found and counted", async () => {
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
      room: roomOf(id, LIN),
      sender: LIN,
      reader: LIN,
      session: undefined,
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

test("former members still find a group, its members and the messages of that time", async () => {
  const group = await createChat([CHEN, DU], "旧港收尾");
  await say(lin, group, "进度怎么样");
  const promised = await say(du, group, "周五一定交图");
  await lin.ask("conversation/removeConversationMembers", { conversationId: group, userIds: [DU] });
  await say(lin, group, "那就不等了");
  const conversations = async (client: Client, ...keywords: Keywords) =>
    (await history(client, keywords)).conversations!.map(({ conversationId }) => conversationId);
  const speakers = async (client: Client) =>
    (await client.ask("conversation/getFormerSpeakers", { conversationId: group })).data.userIds;

  expect(await conversations(lin, { type: "participant", words: ["杜衡之"] })).toContain(group);
  const narrowed = await history(lin, [
    { type: "participant", words: ["杜衡之"] },
    { type: "message", words: ["一定交图"] },
  ]);
  expect(narrowed.conversationToMessageList).toMatchObject([[{ messageId: promised }]]);
  expect(await speakers(lin)).toEqual([DU]);
  expect(new Set(await speakers(du))).toEqual(new Set([LIN, DU]));

  await du.ask("conversation/removeConversation", { conversationId: group });
  expect(await conversations(du, { type: "groupConversation", words: ["旧港"] })).toEqual([group]);
  const asked = { searchType: "userAndConversation", keyword: "旧港", userCount: 5, conversationCount: 5 } as const;
  const { conversations: found } = (await du.ask("conversation/searchUserAndConver", asked)).data;
  expect(found).toMatchObject([{ conversationId: group }]);
  // Nobody learns who has spoken in a group that was never theirs.
  expect(await speakers(await organisation.signedIn("xiazhiqiu"))).toEqual([]);
});

test("a received file is found once, at its place on this machine", async () => {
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

test("several conditions must all be met", async () => {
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
  const groups = places!.filter((id) => id.startsWith("R:"));
  expect([groups.slice(0, 2), found]).toEqual([[withDu, withChen], []]);
  expect(await search([], Math.floor(Date.now() / 1000) + 60)).toEqual([[], []]);
});

test("the calendar gets the first message of each day by the machine's clock", async () => {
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

test("messages of an older version are found from the first start on", async () => {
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

test.each(["Özlem Ångström", "Отчёт", "Νίκος", "İstanbul Işık", "ＡＩ小组", "会议 Alpha"])(
  "%s is found in exact, small and capital letters: as person, group, file, application, favourite",
  async (name) => {
    const group = await createChat([CHEN, XIA], name);
    const said = await say(lin, group, name);
    await lin.ask("conversation/collectMessages", { messageIds: [said] });
    await lin.ask("message/sendMessage", {
      conversationId: group,
      file: { name: `${name}.txt`, size: 1, fileId: name },
    });
    const file = openOrganisation(organisation.file);
    const { app, was } = file.commit((change) => {
      change.run`UPDATE people SET name = ${name} WHERE id = ${DU}`;
      const found = change.row<{ app: number; was: string }>`
      SELECT apps.id AS app, apps.name AS was FROM seats JOIN rooms ON rooms.id = room JOIN apps ON apps.id = CAST(owner AS INTEGER)
      WHERE person = ${LIN} AND room GLOB 'O:*' AND apps.id IN (SELECT app FROM app_users WHERE app_users.person = ${LIN})`!;
      change.run`UPDATE apps SET name = ${name} WHERE id = ${found.app}`;
      return found;
    });
    for (const typed of [name, name.toLowerCase(), name.toUpperCase()]) {
      const counts = { userCount: 5, conversationCount: 5, appConversationCount: 5 };
      const { data } = await lin.ask("conversation/searchUserAndConver", {
        searchType: "userAndConversation",
        keyword: typed,
        ...counts,
      });
      expect(data.users, typed).toMatchObject([{ userId: DU }]);
      expect(data.conversations![0], typed).toMatchObject({ conversationId: group });
      expect(data.applicationConversationList, typed).toMatchObject([{ appId: String(app) }]);
      const asked = { conversationId: group, fileType: "file", direction: 1, pageIndex: 1, pageCount: 5 } as const;
      const files = await lin.ask("message/getConversationFilesByMatchConditions", { ...asked, keywords: [typed] });
      expect(files.data.files, typed).toHaveLength(1);
      const { collections } = (await lin.ask("conversation/searchCollections", { keyWords: typed })).data;
      expect(collections, typed).toHaveLength(1);
      expect((await history(lin, [{ type: "groupConversation", words: [typed] }])).conversations, typed).toHaveLength(
        1,
      );
      expect(await hits(lin, typed), typed).toContain(said);
    }
    file.commit((change) => {
      change.run`UPDATE people SET name = '杜衡之' WHERE id = ${DU}`;
      change.run`UPDATE apps SET name = ${was} WHERE id = ${app}`;
    });
    file.close();
  },
);

test("applications are found by the sound of their names", async () => {
  const asked = { searchType: "workbench", appConversationCount: 9 } as const;
  const found = async (keyword: string) =>
    (await lin.ask("conversation/search", { ...asked, keyword })).data.applicationConversationIdList;
  const byName = await found("会议");
  expect(byName?.length).toBeGreaterThan(0);
  for (const typed of ["huiyi", "HUI YI", "hy"])
    expect(await found(typed), typed).toEqual(expect.arrayContaining(byName!));
});

test("all results can be read and counted, also very many", async () => {
  const rooms = [
    await createChat([CHEN, XIA], "旧组"),
    await createChat([DU, XIA], "新组"),
    await createChat([CHEN, DU], "中组"),
  ];
  const file = openOrganisation(organisation.file);
  const sizes = [1, 260, 250];
  file.commit((change) => {
    for (const [at, id] of rooms.entries()) {
      for (let count = 0; count < sizes[at]!; count++) {
        const richMessage = [{ text: `年度询价 ${count}` }];
        const content = { contentType: 0 as const, richMessage };
        post(change, { room: roomOf(id, LIN), sender: LIN, session: undefined, content });
      }
    }
  });
  file.close();
  const search: PlaceSearch = { searchType: "messageManager", keywords: [{ type: "message", words: ["年度询价"] }] };
  const first = (await lin.ask("conversation/searchUserAndConver", search)).data;
  expect(first.conversationToMessageList!.map(({ length }) => length)).toEqual([200, 100]);
  expect(first.hasMoreMessages).toBe(true);
  const [old, middle, late] = [rooms[0]!, rooms[1]!, rooms[2]!];
  const { counts } = (await lin.ask("conversation/countHistory", search)).data;
  expect(counts).toEqual([
    { conversationId: late, count: 250 },
    { conversationId: middle, count: 260 },
    { conversationId: old, count: 1 },
  ]);
  const olderThan = first.conversationToMessageList![0]!.at(-1)!.messageId;
  const further = { ...search, conversationIds: [late], olderThan };
  const rest = (await lin.ask("conversation/searchUserAndConver", further)).data;
  expect([rest.conversationToMessageList!.flat().length, rest.hasMoreMessages, rest.conversations]).toEqual([
    50,
    false,
    [],
  ]);
  const elsewhere = (await lin.ask("conversation/searchUserAndConver", { ...search, conversationIds: [old] })).data;
  expect(elsewhere.messageConversations).toMatchObject([{ conversationId: old }]);
});
