/*
 * Drives one organisation through three signed-in clients and checks which conversations their
 * lists return, which unread counts and marks these carry, which updates are pushed and what the
 * searches find. The organisation is not reset between tests, so messages, groups and removals
 * from one test are still there in the next. That is why several tests first clear a count or read
 * its present value before they compare. What no client here can do, such as posting as an
 * application, is written through a second opening of the same database file.
 */
import { afterAll, expect, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { post } from "../message/posting.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { type RoomId, roomOf } from "./rooms.ts";
import { tellRoom } from "./seats.ts";

const organisation = createOrganisation();
const [LIN, CHEN, JI] = ["20000001", "20000002", "20000055"] as [UserId, UserId, UserId];
/**
 * The second cast makes a tuple of three, so that destructuring gives each name a definite
 * ConversationId, even where index access is checked strictly.
 */
const [OUTSIDE, APPS, MENU] = ["Y:11002", "HIDDEN_APP_CONVERGE", "O:3003"] as ConversationId[] as [
  ConversationId,
  ConversationId,
  ConversationId,
];

afterAll(() => organisation.close());
const lin = await organisation.signedIn("linxiaoyu");
const chen = await organisation.signedIn("chenzhiyuan");
const ji = await organisation.signedIn("jimingxuan");

/**
 * Asks anew on each call, so two calls around a command show its effect.
 */
const list = async (client: Client, filterType: "allActive" | "hiddenApp" | "outerActive") =>
  (await client.ask("conversation/getConversations", { filterType })).data.conversations;
/**
 * Looks only in Lin's top-level list. Undefined therefore also results for a conversation that
 * lies inside a folder; such a one has to be looked up with "outerActive" or "hiddenApp".
 */
const find = async (id: ConversationId) => (await list(lin, "allActive")).find((one) => one.conversationId === id);
const say = (client: Client, conversationId: ConversationId, text: string) =>
  client.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: text }] });

test("every conversation is in exactly one of the three lists", async () => {
  const lists = await Promise.all((["allActive", "hiddenApp", "outerActive"] as const).map((type) => list(lin, type)));
  const ids = lists.flat().map(({ conversationId }) => conversationId);
  // An id that came back in two lists would make the set smaller than the array.
  expect(ids).toHaveLength(new Set(ids).size);
  expect(lists[2]!.every(({ externalType }) => externalType !== "none")).toBe(true);
  expect(ids).toEqual(expect.arrayContaining([OUTSIDE, APPS, MENU, "FILEASSIST"]));
});

test("a message from another company updates its conversation and the folder, unless it is muted", async () => {
  const { data } = await lin.ask("conversation/createConversation", {
    userIds: [CHEN, JI],
    conversationName: "联合设计",
  });
  // Ji belongs to another company than Lin, which is why the new group gets an id with "E:" and is
  // counted in the outside folder.
  const id = data.conversationId;
  expect(id).toMatch(/^E:/);
  // Read only after the group exists, so that the difference below comes from Ji's message alone.
  const before = (await find(OUTSIDE))!.unreadCount;
  // Takes the events that have arrived so far. Without this, the exact list expected below would
  // also contain those of creating the group.
  await lin.news();

  await ji.ask("message/sendMessage", {
    conversationId: id,
    texts: [
      { type: "atUser", content: LIN },
      { type: "text", content: "初稿好了" },
    ],
  });
  expect(await lin.news()).toEqual(["message/receiveEnd", "conversation/update", "conversation/update"]);
  // The events heard include those of earlier commands, so only the last two count: first the
  // conversation itself, then its folder.
  const [own, folder] = lin
    .heard("conversation/update")
    .slice(-2)
    .flatMap(({ conversations }) => conversations);
  expect(own).toMatchObject({ conversationId: id, unreadCount: 1, hasAtMe: true });
  // The folder repeats the mention and the last message of the conversation inside it, but shows
  // no members of its own.
  expect(folder).toMatchObject({
    conversationId: OUTSIDE,
    unreadCount: before + 1,
    hasAtMe: true,
    lastMessageId: own!.lastMessageId,
    memberList: [],
  });

  // Muting takes the one unread message out of the folder's sum, which falls from before + 1 back
  // to before.
  await lin.ask("conversation/blockConversation", { conversationId: id, isBlocked: true });
  expect((await find(OUTSIDE))!.unreadCount).toBe(before);
  // The marks of the folder are removed, but those of its conversations stay.
  await lin.ask("conversation/clearConfirmInviteMessageCount", { conversationId: OUTSIDE });
  expect((await find(OUTSIDE))!.hasAtMe).toBe(false);
  expect((await list(lin, "outerActive")).find((one) => one.conversationId === id)!.hasAtMe).toBe(true);
});

test("the folder of applications has its own unread count", async () => {
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId: APPS });
  // The application has no client in this test, so its message is posted directly into the
  // database, with no session as its origin.
  const file = openOrganisation(organisation.file);
  file.commit((change) => {
    const room: RoomId = roomOf(MENU, LIN);
    const content = { contentType: 0 as const, richMessage: [{ text: "今日推荐：番茄牛腩" }] };
    post(change, { room, sender: "3003" as UserId, content, session: undefined });
    tellRoom(change, room);
  });
  file.close();

  expect(await find(APPS)).toMatchObject({ unreadCount: 1 });
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId: APPS });
  expect(await find(APPS)).toMatchObject({ unreadCount: 0 });
  // Reading this folder resets only its own number: the folder is at 0 while the application
  // inside still has 1 unread message. The outside folder behaves differently, as a later test
  // shows.
  expect((await list(lin, "hiddenApp")).find((one) => one.conversationId === MENU)!.unreadCount).toBe(1);
  expect(await list(chen, "allActive")).toContainEqual(expect.objectContaining({ conversationId: APPS }));
});

// The last column is where the message is sent. A folder cannot be written to, so for the second
// row Ji writes in a single chat that lies inside it.
test.each([
  ["conversation", `S:${LIN}_${CHEN}`, chen, `S:${LIN}_${CHEN}`],
  ["folder", OUTSIDE, ji, `S:${LIN}_${JI}`],
] as [string, ConversationId, Client, ConversationId][])(
  "a removed %s is listed again after the next message",
  async (_, id, speaker, place) => {
    await lin.ask("conversation/removeConversation", { conversationId: id });
    await lin.news();
    // Removal is pushed as an update with status 1, and the record is then absent from the list.
    // The next message sets the status back to 0.
    expect(lin.heard("conversation/update").at(-1)!.conversations).toMatchObject([{ conversationId: id, status: 1 }]);
    expect(await find(id)).toBeUndefined();

    await say(speaker, place, "还在吗？");
    expect(await find(id)).toMatchObject({ status: 0 });
  },
);

test("a removed group that is opened again stays in the list", async () => {
  const conversationId = "R:10000000000000000000" as ConversationId;
  await lin.ask("conversation/removeConversation", { conversationId });
  expect(await find(conversationId)).toBeUndefined();
  // Opening the group must be enough to list it again, since no message is sent here.
  await lin.ask("conversation/updateConversationTime", { conversationIds: [conversationId] });
  expect(await find(conversationId)).toMatchObject({ status: 0 });
});

test("marking a folder as read reports every unread conversation in it as changed", async () => {
  const place = `S:${LIN}_${JI}` as ConversationId;
  await say(ji, place, "看一下");
  await lin.news();
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId: OUTSIDE });
  await lin.news();
  const pushed = lin.heard("conversation/update").flatMap(({ conversations }) => conversations);
  // The same id may have been pushed before with a higher count, for example when Ji's message
  // arrived, so only its last record is compared.
  for (const id of [place, OUTSIDE]) expect(pushed.findLast((one) => one.conversationId === id)!.unreadCount).toBe(0);
});

test.each(["FILEASSIST", `S:${LIN}_${CHEN}`] as ConversationId[])(
  "%s stays in the list when its messages are deleted",
  async (conversationId) => {
    await lin.ask("conversation/removeConversation", { conversationId });
    // The message brings the removed conversation back. Deleting it afterwards leaves an empty
    // conversation, with "0" as its last message, which must not count as removed.
    await say(lin, conversationId, "备忘");
    await lin.ask("message/deleteConversationMessages", { conversationId });
    expect(await find(conversationId)).toMatchObject({ status: 0, lastMessageId: "0" });
  },
);

test("a mention that was read is not shown again with the next message", async () => {
  const conversationId = "R:10000000000000000000" as ConversationId;
  // The mention of Lin's id sets hasAtMe, and the mention with "0" sets hasAtAll.
  const texts = [LIN, "0"].map((content) => ({ type: "atUser" as const, content }));
  await chen.ask("message/sendMessage", { conversationId, texts, isNeedConfirm: true });
  expect(await find(conversationId)).toMatchObject({ hasAtMe: true, hasAtAll: true, hasRecieptMessage: true });
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId });
  await say(chen, conversationId, "另外");
  const marks = { hasAtMe: false, hasAtAll: false, hasRecieptMessage: false };
  // The count restarts at 1 for the new message, and the marks of the messages already read must
  // not return with it.
  expect(await find(conversationId)).toMatchObject({ unreadCount: 1, ...marks });
});

test("a new single chat is listed for the other person only after its first message", async () => {
  const open = (client: Client, userId: UserId) =>
    client.ask("conversation/createConversation", { userIds: [userId], conversationName: "" });
  const { conversationId } = (await open(ji, CHEN)).data;
  const atChen = async () => (await list(chen, "outerActive")).find((one) => one.conversationId === conversationId);
  expect(await atChen()).toBeUndefined();
  const file = openOrganisation(organisation.file);
  expect((await say(ji, conversationId, "你好")).code).not.toBe(0); // they do not know each other
  // Makes the two contacts of each other's company, after which the same message that was refused
  // is accepted.
  file.commit((change) => change.run`INSERT INTO outside_contacts VALUES (${CHEN}, ${JI})`);
  await say(ji, conversationId, "你好");
  // A fixed time makes the check below exact: had Chen's opening of the chat renewed its time,
  // modifyTime would no longer be 1000. The unread count of 1 also shows that the refused message
  // was not stored for Chen.
  file.commit((change) => change.run`UPDATE messages SET time = 1000 WHERE room = ${conversationId}`);
  file.close();
  expect((await open(chen, JI)).data).toEqual({ conversationId });
  expect(await atChen()).toMatchObject({ modifyTime: 1000, unreadCount: 1 });
});

test("saving a group is reported to that person alone and sets its flag", async () => {
  const conversationId = "R:10000000000000000000" as ConversationId;
  // Empties the waiting events of both clients, so that the empty array for Chen proves that
  // nothing was sent there.
  await Promise.all([lin.news(), chen.news()]);
  await lin.ask("conversation/setCollected", { conversationId, isCollect: true });
  expect([await lin.news(), await chen.news()]).toEqual([["conversation/setCollected"], []]);
  const { conversations } = (await lin.ask("conversation/getAllCollected")).data;
  expect(conversations).toContainEqual(expect.objectContaining({ conversationId, isCollect: true, flag: 134217728 }));
});

// The last row is a person's name. It finds nothing, because this search does not look at members,
// unlike the general search further down.
test.each([
  ["信息", ["信息化部"]],
  ["xinxihua", ["信息化部"]],
  ["许文博", []],
])("saved groups are found by their own name: %s", async (keyword, names) => {
  const asked = { searchType: "collectionConversation" as const, keyword, conversationCount: 200 };
  const { conversations } = (await lin.ask("conversation/searchUserAndConver", asked)).data;
  expect(conversations!.map(({ name }) => name)).toEqual(names);
});

// Pinyin matches from the start of a syllable, in full ("xinxi") or by initials ("xxhb"). "inxi"
// begins in the middle of "xin" and finds nothing.
test.each([
  ["信息", ["信息化部"]],
  ["xinxi", ["信息化部"]],
  ["xxhb", ["信息化部"]],
  ["inxi", []],
])("departments are found by name and pinyin: %s", async (keyword, names) => {
  const asked = { searchType: "department" as const, keyword, departmentCount: 5 };
  const { departmentList } = (await lin.ask("conversation/searchUserAndConver", asked)).data;
  expect(departmentList!.map(({ name }) => name)).toEqual(names);
});

test("one word finds people, messages, and groups by name or member", async () => {
  const counts = { userCount: 5, conversationCount: 50, appConversationCount: 5 };
  const search = async (keyword: string) =>
    (await lin.ask("conversation/searchUserAndConver", { searchType: "userAndConversation", keyword, ...counts })).data;
  expect(await search("午饭")).toMatchObject({ users: [], conversations: [{ name: "午饭去哪吃" }] });
  // The name reads "wu fan qu na chi". The three words match its beginning, a later syllable
  // despite capitals and a space, and the initials.
  for (const letters of ["wufan", "Qu Na", "wfqnc"])
    expect((await search(letters)).conversations).toMatchObject([{ name: "午饭去哪吃" }]);
  expect((await search("ufan")).conversations).toEqual([]);
  expect(await search("食堂")).toMatchObject({ applicationConversationList: [{ conversationId: MENU }] });
  // The map tells why a group was found: the matching member appears with a name, the others as
  // bare ids.
  expect(await search("陈志远")).toMatchObject({
    users: [{ userId: CHEN }],
    conversationUserListMap: { "R:10000000000000000000": [LIN, { userId: CHEN, name: "陈志远" }] },
  });
  const met = await search("乔安娜");
  expect(met.users).toMatchObject([{ name: "乔安娜", isStranger: true }]);
  expect(Object.values(met.conversationUserListMap!)).toMatchObject([[LIN, { name: "乔安娜" }]]);
  // Only those members whom the row shows.
  const [department] = (await search("信息化部")).conversations!;
  // The count covers all 15 members, while the list holds just the 10 that are shown.
  expect([department!.count, department!.memberList.length]).toEqual([15, 10]);

  await say(chen, `S:${LIN}_${CHEN}` as ConversationId, "暗号 100%_");
  // In an SQL LIKE pattern "%" and "_" are wildcards, so this word checks that they are searched
  // for literally. Ji, who is not in that chat, must get no result for the same word.
  const said = { searchType: "messageManager" as const, keywords: [{ type: "message" as const, words: ["100%_"] }] };
  expect((await lin.ask("conversation/searchUserAndConver", said)).data.conversationToMessageList).toHaveLength(1);
  expect((await ji.ask("conversation/searchUserAndConver", said)).data.conversationToMessageList).toEqual([]);
  // The input is split at the full-width semicolon and at the line break, and each part may be a
  // display name or an account name. Parts without a match are returned as they were written.
  expect((await lin.ask("conversation/findOptimumUsers", { userNames: "陈志远；nobody\nlinxiaoyu" })).data).toEqual({
    matchUserIds: [CHEN, LIN],
    unMatchStings: ["nobody"],
  });
});

// Both ids exceed 2^53, so as JavaScript numbers they would round to the same value. They have to
// remain strings throughout, or pinning the second group would also pin the first.
test("ids that differ in their last digit are two conversations", async () => {
  const [one, other] = ["R:10000000000000000000", "R:10000000000000000001"] as ConversationId[];
  await lin.ask("conversation/topConversation", { conversationId: one!, isTop: false });
  await lin.ask("conversation/topConversation", { conversationId: other!, isTop: true });
  expect([(await find(one!))!.isStickied, (await find(other!))!.isStickied]).toEqual([false, true]);
});
