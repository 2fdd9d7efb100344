/*
 * Runs the message store of one page against a test engine and checks that the listed messages
 * match what the engine itself answers. Requests of the page go through a replaced `request` to
 * Lin's client, while the engine's pushes are collected by `pushes` and reach the store when a
 * test gives them to `hear`. A test can therefore deliver them late, twice, reversed, joined or
 * during an unanswered request. The engine and its two groups last for the whole run, and the
 * store is made anew before each test. Expected lists are therefore asked from the engine, and
 * counts are relative to the first page of 10.
 */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { createPinia, setActivePinia } from "pinia";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ConversationId, MessageId, UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { MessageRecord } from "../../../../bridge/message.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { ContentType, MessageFlag, MessageSource } from "../../../../common/codes/message.ts";
import { type Client, createOrganisation } from "../../../../engine/testing/client.ts";
import { createLocalMsg } from "../../../lib/message/notices.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";

/** The client whose page this is. Other clients act from outside. */
const page = vi.hoisted(() => ({
  client: undefined as Client | undefined,
  asked: [] as string[],
  /** Answers are delayed until this resolves. */
  gate: Promise.resolve(),
}));

vi.mock("../../../../bridge/ipcBridge.ts");
// The gate is read before the first `await`, so a request stays bound to the gate that was in
// place when it was made. The engine answers first and the delivery waits: a held answer shows the
// state before anything that the test does in the meantime.
vi.mocked(request).mockImplementation(async (command, args) => {
  const { client, asked, gate } = page;
  asked.push(command);
  const answer = await client!.ask(command, args);
  await gate;
  return answer;
});

// This page is the main window, so no other window can be asked for people.
vi.mock("../../../../bridge/pageHelpers.ts", async (original) => ({
  ...(await original<object>()),
  ipcGetMainWinId: async () => undefined,
}));

/**
 * A static import would be evaluated before the lines above have given `request` its
 * implementation. Importing here keeps that order.
 */
const { useMessage } = await import("../Message.ts");
const { useUser } = await import("../User.ts");
const { currentViewer } = await import("../../viewer.ts");
const { processMessages } = await import("../../../lib/messageAccess/processing.ts");
const organisation = createOrganisation();
/**
 * The first id has to belong to the account that signs in as Lin below, because `beforeEach` makes
 * it the current user of the page. The third person never signs in here, and so remains the member
 * who has read nothing.
 */
const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as [UserId, UserId, UserId];
/**
 * Passed on at each opening. Many tests expect 10 rows afterwards and count from there, as in `10
 * + added`.
 */
const HEIGHT = 580;
let lin: Client;
let chen: Client;
let group: ConversationId;
let other: ConversationId;

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
/**
 * Tries again as long as the callback throws or rejects, and passes on its result. A callback must
 * therefore contain an `expect`; one that merely returned false would count as a success at once.
 */
const eventually = <Result>(attempt: () => Result | Promise<Result>) => vi.waitFor(attempt, 10_000);

const textOf = (content: string) => [{ type: "text" as const, content }];
/**
 * Writes past the page, directly through a client. The promise brings the id of the new message,
 * but the page learns of it by a push that is heard or by a request of its own.
 */
const say = async (client: Client, conversationId: ConversationId, text: string, more = {}) =>
  (await client.ask("message/sendMessage", { conversationId, texts: textOf(text), ...more })).data.messageId;

/**
 * Waits for each message before it sends the next, so the ids come back in the order of the
 * conversation, the oldest first.
 */
async function sayMany(client: Client, conversationId: ConversationId, count: number) {
  const ids: MessageId[] = [];
  for (let at = 0; at < count; at++) ids.push(await say(client, conversationId, String(at)));
  return ids;
}

/**
 * Chen is a member as the creator without being in `userIds`. With Lin and Zhou that makes three,
 * so a message from Lin has two possible readers.
 */
async function createGroup(conversationName: string) {
  const made = await chen.ask("conversation/createConversation", { userIds: [LIN, ZHOU], conversationName });
  return made.data.conversationId;
}

// `page.client` must be set before the store asks for anything. The 60 messages give the first
// group several pages to scroll through; the second group exists for switching away.
beforeAll(async () => {
  [lin, chen] = await Promise.all([organisation.client("lin"), organisation.client("chen")]);
  page.client = lin;
  await lin.signIn("linxiaoyu");
  await chen.signIn("chenzhiyuan");
  [group, other] = [await createGroup("割接"), await createGroup("值班")];
  await sayMany(chen, group, 60);
});

afterAll(() => organisation.close());

// The message cache belongs to a module and outlives the store, so a new Pinia alone would not
// empty it: `LOGOUT` does. Unread counts live in the engine and have to be cleared before the
// lists are read, because they enlarge the first page: 12 left over from another test would load
// 17 messages instead of 10. The last call takes the pushes that have piled up until now, so that
// a test starts with its own.
beforeEach(async () => {
  setActivePinia(createPinia());
  useMessage().LOGOUT();
  useUser().setCurrUserInfo({ userId: LIN } as UserRecord);
  for (const conversationId of [group, other]) {
    await lin.ask("conversation/clearConversationUnreadCount", { conversationId });
  }
  await useMessage().getConversations();
  await pushes();
});

/**
 * How many pushes of each name have been taken. It is not reset between tests, because `heard`
 * keeps counting from the start of the client.
 */
const taken = new Map<string, number>();

/** The engine's new pushes in their order. */
async function pushes(): Promise<AnyPush[]> {
  // `news` gives names in the order of arrival, and `heard` gives the data of one name. Counting
  // per name brings them together: for sending, sendEnd, sending with nothing taken yet, the data
  // are sending 0, sendEnd 0 and sending 1.
  return (await lin.news()).map((name) => {
    const eventName = name as AnyPush["eventName"];
    const at = taken.get(eventName) ?? 0;
    taken.set(eventName, at + 1);
    return { eventName, eventData: lin.heard(eventName)[at] } as AnyPush;
  });
}

/**
 * Hands the pushes over in the order of the array and does not wait for work that goes on
 * afterwards. That is why most results are checked with `eventually`.
 */
const hear = (news: AnyPush[]) => news.forEach(useMessage().handlePush);

/** Calls `act` while requests are not answered yet. */
async function meanwhile<Result>(ask: () => Promise<Result>, act: () => unknown): Promise<Result> {
  const { promise, resolve } = Promise.withResolvers<void>();
  page.gate = promise;
  // The new gate must be in place before this call, since a request picks its gate at the moment
  // it is made.
  const answer = ask();
  await lin.news();
  // Requests made from here on are answered at once, while the earlier ones stay held. Otherwise
  // an `act` that waits for a request of its own, such as `open(other)`, would never end, because
  // the gate opens after it.
  page.gate = Promise.resolve();
  await act();
  resolve();
  return answer;
}

/**
 * The record of requests is emptied after the selection, so it afterwards holds what loading has
 * asked. The result tells whether loading came through: true for a loaded page, undefined when
 * another conversation was opened meanwhile.
 */
function open(id = group) {
  useMessage().SELECT_CONVERSATION(id);
  page.asked = [];
  return useMessage().selectConversation(HEIGHT);
}

/**
 * Reduces a message to what both sides must agree on. The mask leaves the recall bit and drops the
 * other flags, so a difference in those does not fail a comparison.
 */
const summary = ({ messageId, flag, sendStatus }: Pick<PageMessage, "messageId" | "flag" | "sendStatus">) =>
  `${messageId} ${flag & MessageFlag.kIsRevoke} ${sendStatus}`;
/**
 * The order comes from the list and the content from the cache, so both are tested together. A
 * listed row without a record makes `summary` throw.
 */
const shownRecords = () => useMessage().currMessages.map(({ uniqid }) => message_cache.getMessage(uniqid)!);
const shown = () => shownRecords().map(summary);

/**
 * Asks the engine directly, past the gate and the record of requests. The answer has the newest
 * message first and is reversed to match the list. By default as many messages are asked for as
 * are listed: 11 rows are compared with the last 11 of the conversation, so a gap, a wrong order
 * or a missing last message shows up. A list that is merely too short would pass, so tests check
 * its length separately or give a count.
 */
async function newest(count = useMessage().currMessages.length, id = group) {
  const asked = { conversationId: id, count, firstMessageId: 0, isNew: false };
  return (await lin.ask("message/getConversationMessages", asked)).data.messages.reverse().map(summary);
}

/** Joins several pushes into one, as for several conversations at once. */
function joined(news: AnyPush[]): AnyPush[] {
  // Keeps the received messages in their order and drops pushes of other kinds, such as updates of
  // conversations.
  const received = news.flatMap((push) => (push.eventName === "message/receiveEnd" ? push.eventData.messages : []));
  return [{ eventName: "message/receiveEnd", eventData: { messages: received } }];
}

/**
 * Goes through the store, unlike `say`. The engine reports such a message with `message/sending`
 * and `message/sendEnd`.
 */
const write = (text: string) => useMessage().sendMessage({ conversationId: group, texts: textOf(text) });
const asIs = (news: AnyPush[]) => news;

// The first page grows with the unread messages within limits: 12 unread load 17, 3 still load 10,
// and 100 stop at 45.
test.each([
  [0, 10],
  [3, 10],
  [12, 17],
  [100, 45],
])("with %i unread messages the first request loads %i", async (unreadCount, count) => {
  const firstUnreadId: MessageId | "" = unreadCount > 0 ? ("1" as MessageId) : "";
  // The count is invented in a push and not known to the engine, so no messages have to be written
  // for it and nothing is left for later tests.
  const conversation = { ...useMessage().getConversationById(group)!, unreadCount, firstUnreadId };
  hear([{ eventName: "conversation/update", eventData: { conversations: [conversation] } }]);
  expect(await open()).toBe(true);
  expect(page.asked).toEqual(["message/getConversationMessages"]);
  expect(shown()).toEqual(await newest(count));
});

// `act` causes the pushes, `order` changes how they are delivered, and `added` says how many rows
// the open group gains. Of three messages in two conversations one belongs to it, so 1 is added; a
// recalled message keeps its row and also counts as 1.
test.each<[string, act: () => Promise<unknown>, order: (news: AnyPush[]) => AnyPush[], added: number]>([
  ["a colleague writes", () => say(chen, group, "好"), asIs, 1],
  ["45 messages at once", () => sayMany(chen, group, 45), joined, 45],
  [
    "several conversations at once",
    async () => [await say(chen, other, "1"), await say(chen, group, "2"), await say(chen, other, "3")],
    joined,
    1,
  ],
  ["writing", () => write("好"), asIs, 1],
  ["the end of sending overtakes its beginning", () => write("好"), (news) => news.toReversed(), 1],
  ["everything comes twice", () => write("好"), (news) => [...news, ...news], 1],
  [
    "a recall overtakes its message",
    async () => {
      const messageId = await say(chen, group, "错");
      const arrived = () => lin.heard("message/receiveEnd").at(-1)?.messages[0]?.messageId;
      // The message has to be pushed before it is recalled, so that there are two pushes whose
      // order can be turned round.
      await eventually(() => expect(arrived()).toBe(messageId));
      await chen.ask("message/revokeMessage", { messageId });
    },
    (news) => news.toReversed(),
    1,
  ],
])("%s: the list ends with the last message of the conversation", async (_, act, order, added) => {
  await open();
  await act();
  hear(order(await pushes()));
  await eventually(async () => {
    // `newest` takes its count from the list, so this line is what notices a row that is missing
    // or doubled: 45 new messages must give 55 rows.
    expect(useMessage().currMessages).toHaveLength(10 + added);
    expect(shown()).toEqual(await newest());
  });
});

// The held answer still contains the last message as it was before `act`. Merging it with the
// pushes must give 11 rows after a new message, 10 after a recall and 9 after a deletion.
test.each<[string, act: (last: MessageId) => Promise<unknown>, added: number]>([
  ["a message comes", () => say(chen, group, "好"), 1],
  ["the last one is recalled", (messageId) => chen.ask("message/revokeMessage", { messageId }), 0],
  ["the last one is deleted", (id) => lin.ask("message/deleteMessages", { messageIds: [id] }), -1],
])("%s while the first page is loading", async (_, act, added) => {
  const last = await say(chen, group, "?");
  // Taken and not heard, so the message reaches the page with the first answer and not by a push.
  await pushes();
  await meanwhile(
    () => open(),
    async () => {
      await act(last);
      hear(await pushes());
    },
  );
  await eventually(async () => {
    expect(useMessage().currMessages).toHaveLength(10 + added);
    expect(shown()).toEqual(await newest());
  });
});

test("a late answer is not shown in another conversation, and no requests pile up", async () => {
  const store = useMessage();
  expect(
    await meanwhile(
      () => open(),
      () => open(other),
    ),
  ).toBeUndefined();
  expect(shown()).toEqual(await newest(10, other));
  for (let round = 0; round < 20; round++) await open(round % 2 ? group : other);
  // The cache is shared by all conversations. After 20 openings, the last one of the first group,
  // it must hold records for the listed rows and none from conversations that were left.
  expect(message_cache.getAllcurrentMessages()).toHaveLength(store.currMessages.length);
  store.LOGOUT();
  expect([store.currMessages, message_cache.getAllcurrentMessages()]).toEqual([[], []]);
});

test("the whole conversation can be loaded upwards without a gap", async () => {
  await open();
  const store = useMessage();
  // Resolves to something true as long as there may be more above; the loop has no other end.
  while (await store.loadConversationMessage("top"));
  expect(store.currMessages.length).toBeGreaterThan(60);
  // More than these tests write, so the engine answers with the whole conversation.
  expect(shown()).toEqual(await newest(1000));
});

test("while older messages are read, new ones wait at the end, and the reading position is restored", async () => {
  await open();
  const store = useMessage();
  const place = store.currMessages[2]!.messageId;
  // Marks the third row as the place where somebody reads. From then on new messages must not be
  // added below, but announced by `haveMoreNew`.
  store.rememberPlace(place);
  const before = shown();
  await sayMany(chen, group, 25);
  const news = await pushes();
  hear([...news, ...news]);
  await eventually(() => expect(store.haveMoreNew).toBe(true));
  expect(shown()).toEqual(before);

  // With the 25 messages no longer unread, it is the remembered row that has to bring the reader
  // back to the same place.
  store.clearSelectConvUnreadCount();
  hear(await pushes());
  await open(other);
  await open();
  expect(store.currMessages.map(({ messageId }) => messageId)).toContain(place);
  expect(store.haveMoreNew).toBe(true);
  while (store.haveMoreNew) await store.loadConversationMessage("bottom");
  expect(shown()).toEqual(await newest());
});

test("sending a message while reading older ones leads to the end", async () => {
  const store = useMessage();
  const [first] = await sayMany(chen, group, 40);
  await pushes();
  await open();
  // The first of 40 messages lies far above the 10 that are listed, so this leaves the end of the
  // conversation and newer messages remain to be loaded.
  await store.loadMsgItemCurrMessageById(first!);
  expect(store.haveMoreNew).toBe(true);
  await write("好");
  hear(await pushes());
  await eventually(async () => expect(shown()).toEqual(await newest(10)));
  expect([store.haveMoreNew, store.scrollToBottomAuto]).toEqual([false, true]);
});

test("an upload that ends while older messages are read does not hide newer ones", async () => {
  await open();
  const store = useMessage();
  await say(chen, group, "其间");
  const meanwhile = await pushes();
  await write("慢");
  const own = await pushes();
  const [begun] = own.flatMap((push) => (push.eventName === "message/sending" ? push.eventData.messages : []));
  // Without a number the row stays where it was added. Its final number, given at the end of
  // sending, is greater than that of the message Chen wrote in between. Whoever then asked for
  // everything after the last listed number would skip Chen's message. Twelve rows are right: 10,
  // Chen's and the upload.
  hear([{ eventName: "message/sending", eventData: { messages: [{ ...begun!, sequence: 0 }] } }]);
  await eventually(() => expect(store.currMessages).toHaveLength(11));
  store.rememberPlace(store.currMessages[0]!.messageId);
  hear([...meanwhile, ...own.filter(({ eventName }) => eventName === "message/sendEnd")]);
  await store.loadConversationMessage("bottom");
  expect(shown()).toEqual(await newest(12));
});

test("a read confirmation is sent once", async () => {
  const store = useMessage();
  await say(chen, group, "收到请回复", { isNeedConfirm: true });
  await pushes();
  await open();
  page.asked = [];
  // The second call starts while the first is still unanswered, so it cannot rely on a result that
  // is already stored.
  await Promise.all([store.confirmMessage(store.currMessages), store.confirmMessage(store.currMessages)]);
  expect(page.asked).toEqual(["message/confirmMessage"]);
});

test("a confirmation that the engine has refused is sent again when the message is seen the next time", async () => {
  const store = useMessage();
  const messageId = await say(chen, group, "收到请回复", { isNeedConfirm: true });
  await pushes();
  await open();
  // The engine refuses the next confirmation once. The two looks run one after the other, so the
  // first leaves no reader and the second makes Lin one.
  await lin.ask("debug/disturb", { command: "message/confirmMessage", code: 4, times: 1 });
  const readersAfterLook = async () => {
    await store.confirmMessage(store.currMessages);
    return (await chen.ask("message/getConfirmMessageReaders", { messageId })).data.users;
  };
  expect([await readersAfterLook(), await readersAfterLook()]).toEqual([[], [{ userId: LIN }]]);
});

test("a sender sees who has read the message", async () => {
  await open();
  await write("请看");
  hear(await pushes());
  const store = useMessage();
  await eventually(() => expect(store.currMessages).toHaveLength(11));
  const { uniqid, messageId } = store.currMessages.at(-1)!;
  await chen.ask("message/confirmMessage", { messageIds: [messageId] });
  hear(await pushes());
  await eventually(() => expect(message_cache.getMessage(uniqid)).toMatchObject({ readCount: 1, unreadCount: 1 }));
  const { readers, unreadUsers } = await store.getMessageReadInfo(messageId);
  expect([readers, unreadUsers].map((users) => users.map(({ userId }) => userId))).toEqual([[CHEN], [ZHOU]]);
});

test("a message that is sent once more moves to the end", async () => {
  await open();
  const file = { name: "稿.txt", size: 6, path: join(organisation.folder, "稿.txt") };
  const { messageId } = (await lin.ask("message/sendMessage", { conversationId: group, file })).data;
  // The file does not exist yet, so the upload fails. `heard` covers the whole run: the 1 holds as
  // long as no earlier test lets a message fail.
  await eventually(() => expect(lin.heard("message/sendFailed")).toHaveLength(1));
  await say(chen, group, "?");
  hear(await pushes());
  const ends = () => shownRecords().slice(-2);
  await eventually(() => expect(ends()).toMatchObject([{ messageId, sendStatus: "sendFail" }, { sendStatus: "" }]));
  writeFileSync(file.path, "好");
  await lin.ask("message/resendMessage", { messageId });
  await eventually(async () => {
    // The upload reports its progress at its own pace, so each attempt collects what has arrived
    // since the last one.
    hear(await pushes());
    expect(ends()).toMatchObject([{ sendStatus: "" }, { messageId, sendStatus: "sendOk" }]);
  });
  expect(shown()).toEqual(await newest());
});

test("two people who write at once after a pause see the same order, with the time above the first", async () => {
  await open();
  await say(chen, group, "先");
  await write("后");
  // Moves the messages in the pushes one hour on, in place. Rows that are listed already keep
  // their times, which creates the pause.
  const anHourLater = (push: AnyPush) => {
    const { messages = [] } = push.eventData as { messages?: PageMessage[] };
    for (const message of messages) message.sendTime += 3600;
    return push;
  };
  const news = (await pushes()).map(anHourLater);
  const isOwn = ({ eventName }: AnyPush) => eventName.startsWith("message/send");
  const times = () => shownRecords().map(({ showsTime }) => showsTime);
  hear(news.filter(isOwn));
  await eventually(() => expect(times().slice(-2)).toEqual([false, true]));
  // Chen's message has the smaller number but comes later. It is added at index 11 and moves to
  // index 10, above Lin's. The rows around the move get their times decided again, so the time
  // passes from Lin's row to Chen's.
  hear(news.filter((push) => !isOwn(push)));
  await eventually(() => expect(times().slice(-3)).toEqual([false, true, false]));
  expect(shown()).toEqual(await newest());
});

test.each([true, false])("uploads are listed in the order in which they end (overtaken: %s)", async (isOvertaken) => {
  await open();
  const last = shownRecords().at(-1)!.sequence;
  await say(chen, group, "其间");
  const meanwhile = await pushes();
  await write("图");
  await write("说明");
  const own = await pushes();
  const each = (name: "message/sending" | "message/sendEnd") =>
    own.flatMap((push) => (push.eventName === name ? push.eventData.messages : []));
  const tell = (eventName: "message/sending" | "message/sendEnd", messages: MessageRecord[]) =>
    hear([{ eventName, eventData: { messages } }]);
  const ids = () => shownRecords().map(({ messageId }) => messageId);
  const arrived = () => shownRecords().filter(({ sendStatus }) => sendStatus !== "sending");

  // While messages wait, they have the numbers under which they were written.
  tell(
    "message/sending",
    each("message/sending").map((message, at) => ({ ...message, sequence: last + (at + 1) / 10 })),
  );
  await eventually(() => expect(ids()).toHaveLength(12));
  const written = ids();
  const [picture, words] = each("message/sendEnd");
  if (isOvertaken) hear(meanwhile);
  else tell("message/sendEnd", [picture!]);
  // The 10 old rows and the first arrival; the other uploads still wait and are not counted.
  await eventually(() => expect(arrived()).toHaveLength(11));
  // Neither arrival may move the waiting rows. Chen's message has a greater number than both and
  // stays below them. If the picture ends first, it stays above the text, although that has the
  // smaller number, because rows that still wait are passed over when a place is sought.
  expect(ids().slice(0, 12)).toEqual(written);
  // Now the order is settled by the final numbers: Chen's message, the picture, the text. The
  // picture moves below Chen's message if that came first; otherwise Chen's message is put in
  // above the picture.
  if (isOvertaken) tell("message/sendEnd", [picture!]);
  else hear(meanwhile);
  tell("message/sendEnd", [words!]);
  await eventually(async () => expect(shown()).toEqual(await newest()));
});

test("a picture is downloaded when it is seen, and again when its file was deleted", async () => {
  const path = join(organisation.folder, "图.png");
  writeFileSync(path, "pixels");
  await open();
  await chen.ask("message/sendMessage", { conversationId: group, image: { path, width: 600, height: 200 } });
  await eventually(async () => {
    hear(await pushes());
    expect(useMessage().currMessages).toHaveLength(11);
  });
  const look = async () => {
    const entry = useMessage().currMessages.at(-1)!;
    await useMessage().imageCheckAndDownload({ message: message_cache.getMessage(entry.uniqid)! });
    return fileURLToPath(message_cache.getMessage(entry.uniqid)!.imageLocalPath!);
  };
  const found = await look();
  expect(readFileSync(found, "utf8")).toBe("pixels");
  // The record still names the path after this, so the next look has to examine the disk and not
  // just the record.
  rmSync(found);
  expect(readFileSync(await look(), "utf8")).toBe("pixels");
});

/** Chen sends a file of this size, which then is in the list of Lin's page. */
async function receiveFile(name: string, size: number) {
  const path = join(organisation.folder, name);
  writeFileSync(path, Buffer.alloc(size));
  const { data } = await chen.ask("message/sendMessage", { conversationId: group, file: { name, size, path } });
  // A function, because records are replaced in the cache: the caller reads the current state each
  // time. The key joins conversation and message with a colon.
  const record = () => message_cache.getMessage(`${group}:${data.messageId}`);
  await eventually(async () => {
    hear(await pushes());
    expect(record()).toBeDefined();
  });
  return record;
}

test("files up to the organisation's limit are downloaded automatically, also when they were deleted", async () => {
  // The limit itself is still allowed: 3,145,728 bytes are downloaded, one byte more is not.
  const LIMIT = 3072 * 1024;
  await open();
  const large = await receiveFile("大.bin", LIMIT + 1);
  const small = await receiveFile("小.bin", LIMIT);
  const downloaded = () =>
    eventually(() => {
      expect(small()?.fileStatus).toBe("downloaded");
      return fileURLToPath(small()!.fileLocalPath!);
    });
  rmSync(await downloaded());
  await open(other);
  await open();
  expect(readFileSync(await downloaded())).toHaveLength(LIMIT);
  expect([large()?.fileStatus, useMessage().fileMessagePretreatmentQueue]).toEqual([undefined, {}]);
});

test("only videos of other companies are downloaded at any size, not the files after them", async () => {
  await open();
  const [known] = message_cache.getAllcurrentMessages();
  // All three are far above the limit, and their addresses lead nowhere. An attempted download
  // therefore shows as "failed", and one that was not attempted leaves the status undefined.
  const large = (id: string, contentType: ContentType, isSaasMessage: boolean) =>
    ({ ...known, richMessage: undefined, messageId: id, contentType, isSaasMessage, url: id, size: 1e9 }) as never;
  const messages = [
    large("1", ContentType.VIDEO, true),
    large("2", ContentType.FILE, true),
    large("3", ContentType.VIDEO, false),
  ];
  hear([{ eventName: "message/receiveEnd", eventData: { messages } }]);
  const states = () => ["1", "2", "3"].map((id) => message_cache.getMessage(`${group}:${id}`)?.fileStatus);
  await eventually(() => expect(states()).toEqual(["failed", undefined, undefined]));
});

test("an update for a message whose page is still loading is applied", async () => {
  const messageId = await say(chen, group, "?");
  await pushes();
  const update = () => useMessage().beforeUpdateMsgKvs({ conversationId: group, messageId, kvs: { isChecked: true } });
  // The message is not in the cache when the update comes, so the change has to be kept until the
  // page has been added.
  await meanwhile(() => open(), update);
  await eventually(() => expect(useMessage().currMessages.at(-1)).toMatchObject({ messageId, isChecked: true }));
});

test("the recall of a message that is not listed yet is applied later; one without a kind is kept", async () => {
  const [first] = await sayMany(chen, group, 15);
  await pushes();
  await open();
  await chen.ask("message/revokeMessage", { messageId: first! });
  hear(await pushes());
  await useMessage().loadConversationMessage("top");
  // 10 rows were listed at first, so loading upwards has added 21, among them the recalled one,
  // which was the 15th from the end.
  expect(shown()).toEqual(await newest(31));

  const last = shownRecords().at(-1);
  const strange = { ...last, messageId: "1", contentType: undefined } as never;
  hear([{ eventName: "message/receiveEnd", eventData: { messages: [strange] } }]);
  // It has the same number as the row before it. Equal numbers keep the order in which they were
  // added, so it belongs at the end.
  await eventually(() => expect(useMessage().currMessages.at(-1)?.messageId).toBe("1"));
});

test("opening a conversation marks each missed call as seen once", async () => {
  await open();
  const [known] = message_cache.getAllcurrentMessages();
  const call = (messageId: string, recordType: number) =>
    ({ ...known, messageId, contentType: ContentType.kPVMergeSingleMsg, recordType, hasRead: 0 }) as never;
  hear([{ eventName: "message/receiveEnd", eventData: { messages: [call("1", 3), call("2", 5)] } }]);
  await eventually(() => expect(useMessage().currMessages).toHaveLength(12));
  page.asked = [];
  // The other conversation is not open and asks for nothing, the first call for the open group
  // sends one request, and the repeated call finds nothing left to report.
  for (const id of [other, group, group]) useMessage().clearRedPointInConv(id);
  expect(page.asked).toEqual(["conversation/sendReadState"]);
});

test("the history for new members is loaded page by page with its senders, and nothing is selected", async () => {
  await open();
  const store = useMessage();
  const listed = () => store.shareHistoryMessages;
  await store.loadHistoryMessages(group);
  // Two calls at once must load one page between them: together with the first call that makes 42
  // messages, not three pages.
  await Promise.all([store.loadHistoryMessages(group), store.loadHistoryMessages(group)]);
  expect(listed().map(summary)).toEqual(await newest(42));
  expect(listed()[0]).toMatchObject({ sendUser: { userId: listed()[0]!.sender } });
  expect(store.currMessages).toHaveLength(10);

  store.SET_SHARE_HISTORY_MSG_CHECKED(listed()[1]!);
  expect(listed().flatMap(({ isChecked }, at) => (isChecked ? at : []))).toEqual([1]);
});

test("a personal card gets its person, and a forwarded message its sender from the cloud service", async () => {
  await open();
  const known = message_cache.getAllcurrentMessages()[0]!;
  const card = { ...known, messageId: "1", contentType: ContentType.PersonalCard, vid: ZHOU } as never;
  hear([{ eventName: "message/receiveEnd", eventData: { messages: [card] } }]);
  await eventually(() => expect(message_cache.getMessage(`${group}:1`)?.userInfo?.userId).toBe(ZHOU));

  // The sender's id leads to nobody here, so the person has to be found through `saasUin`.
  const inner = { ...known, sender: "0" as UserId, corpanyId: "", saasUin: ZHOU };
  const [forwarded] = await processMessages([inner], currentViewer(), { source: MessageSource.forward });
  expect(forwarded).toMatchObject({ isSelf: false, sendUser: { userId: ZHOU } });
});

test("after the history was cleared, new messages are shown at any reading position", async () => {
  const store = useMessage();
  await open(other);
  store.rememberPlace(store.currMessages[0]!.messageId);
  // Uses the second group, because other tests need the long history of the first. The remembered
  // row is gone afterwards and must not hold back the new message.
  await store.deleteConversationMessages(other);
  await say(chen, other, "好");
  hear(await pushes());
  await eventually(() => expect(store.currMessages).toHaveLength(1));
});

test("selected messages are forgotten when selecting ends or another conversation is opened", async () => {
  await open();
  const store = useMessage();
  const pick = () => {
    store.setShowMultiSelectCheckbox(true);
    for (const entry of store.currMessages.slice(0, 2)) store.setMessageItemChecked(entry, true);
    return store.multiSelectedMessages.length;
  };
  expect(pick()).toBe(2);
  store.setShowMultiSelectCheckbox(false);
  expect(store.multiSelectedMessages).toEqual([]);
  // Two again and not four: the first selection has left nothing behind.
  expect(pick()).toBe(2);
  await open(other);
  expect([store.showMultiSelectCheckbox, store.multiSelectedMessages]).toEqual([false, []]);
});

test("names of unknown people are added after the text is shown", async () => {
  const texts = [{ type: "atUser" as const, content: ZHOU }, ...textOf("看一下")];
  await chen.ask("message/sendMessage", { conversationId: group, texts });
  await pushes();
  await open();
  const text = () => message_cache.getMessage(useMessage().currMessages.at(-1)!.uniqid)?.msgStr;
  // Checked directly after opening, before the name can have arrived. The text is shown with an
  // empty name and completed later.
  expect(text()).toBe("@ 看一下");
  await eventually(() => expect(text()).toMatch(/^@周.+ 看一下$/));
});

test("local notices are listed one after the other, and disappear when they are deleted", async () => {
  await open();
  const store = useMessage();
  const contentType = ContentType.kContentTextControl;
  const notice = (controlContent: string) => createLocalMsg({ conversationId: group, contentType, controlContent });
  await store.addLocalControlMessages([notice("a"), notice("b")]);
  expect(store.currMessages).toHaveLength(12);
  // The notices exist on this page alone and have no number in the conversation. Loading downwards
  // with them at the end must still work, and deleting them must leave the engine's last 10
  // messages.
  await store.loadConversationMessage("bottom");
  await store.deleteMessages(store.currMessages.slice(-2));
  await eventually(async () => expect(shown()).toEqual(await newest(10)));
});
