/*
 * Tests how the message store keeps its three lists of conversations, the open conversation and
 * the last message of each row. Changes mostly arrive through handlePush, as they do from the
 * engine, and a mocked bridge gives the answers to requests. Several tests hold an answer back
 * with answerLater, so that a push, a sign-out or another choice comes in between. The
 * conversation and last message caches outlive a store, so they are reset before each test.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import { effect, isReactive } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { MessageRecord } from "../../../../bridge/message.ts";
import type { AnyPush, Command } from "../../../../bridge/native.ts";
import { type EngineAnswer, type EngineAnswers, engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import type { Sketch } from "../../../../bridge/testing/sketch.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { currentViewer } from "../../viewer.ts";
import { useMessage } from "../Message.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

/**
 * engineAnswers gets this very object, so an answer that a test adds later still counts.
 */
let answers: EngineAnswers;

/**
 * Records with this type belong in outerconvs, the second of the three lists.
 */
const FOLDER = { externalType: "outerConv" } as const;
const ids = (...texts: string[]) => texts as ConversationId[];

/**
 * The records share modifyTime 10 unless a test sets another, so many rows tie on time and the
 * tests also fix how ties are ordered.
 */
function conversation(id: string, fields: Partial<ConversationRecord> = {}): ConversationRecord {
  const record: Partial<ConversationRecord> = {
    conversationId: id as ConversationId,
    name: id,
    status: 0,
    memberList: [],
    externalType: "none",
    isHiddenApp: false,
    modifyTime: 10,
    isStickied: false,
    isBlocked: false,
    unreadCount: 0,
    ...fields,
  };
  return record as ConversationRecord;
}

const messageRecord = (fields: Sketch<MessageRecord>) => fields as MessageRecord;

function push(...conversations: ConversationRecord[]) {
  useMessage().handlePush({ eventName: "conversation/update", eventData: { conversations } });
}

/**
 * Gives the ids of the three lists in a fixed order: ordinary, external, hidden applications. An
 * empty list gives an empty string.
 */
function shown() {
  const { conversations, outerconvs, hiddenAppConvs } = useMessage();
  return [conversations, outerconvs, hiddenAppConvs].map((list) => list.map((entry) => entry.conversationId).join(" "));
}

/** The answer to the command is held back until it is released. */
function answerLater<Name extends Command>(command: Name) {
  // The pending promise is itself the answer, so a request made after this call waits until the
  // test calls the returned function. It must therefore be called before the action that sends the
  // request.
  const { promise, resolve } = Promise.withResolvers<EngineAnswer<Name>>();
  Object.assign(answers, { [command]: promise });
  return resolve;
}

const listOf = (...conversations: ConversationRecord[]) => ({ data: { conversations } });

beforeEach(() => {
  setActivePinia(createPinia());
  conversation_cache.reset();
  lastMessageCache.reset();
  answers = {};
  engineAnswers(answers, { code: 1 });
  // mockClear forgets the recorded calls but keeps the implementation, so it can follow
  // engineAnswers.
  vi.mocked(request).mockClear();
});

// Pinned rows come first, then the latest modifyTime. A known row with an unchanged time keeps its
// place, while one that enters a list goes before rows of the same time, as O:9 does when it
// leaves its folder. Status 1 removes a row. Status 3 leaves a listed row alone but adds no new
// one, and status 2 is still added.
test.each([
  ["a new message", [conversation("R:3", { modifyTime: 30 })], ["R:pinned R:3 R:1 R:2 O:1", "E:1", "O:9"]],
  ["pinning", [conversation("R:2", { isStickied: true })], ["R:2 R:pinned R:1 R:3 O:1", "E:1", "O:9"]],
  ["another name", [conversation("R:2", { name: "new" })], ["R:pinned R:1 R:2 R:3 O:1", "E:1", "O:9"]],
  [
    "one out, the next one in the same push",
    [conversation("R:1", { status: 1 }), conversation("R:2")],
    ["R:pinned R:2 R:3 O:1", "E:1", "O:9"],
  ],
  [
    "into the folder of applications",
    [conversation("O:1", { isHiddenApp: true })],
    ["R:pinned R:1 R:2 R:3", "E:1", "O:1 O:9"],
  ],
  ["out of it", [conversation("O:9")], ["R:pinned O:9 R:1 R:2 R:3 O:1", "E:1", ""]],
  ["people of another company join", [conversation("R:1", FOLDER)], ["R:pinned R:2 R:3 O:1", "R:1 E:1", "O:9"]],
  ["they leave again", [conversation("E:1")], ["R:pinned E:1 R:1 R:2 R:3 O:1", "", "O:9"]],
  [
    "dead ones stay, but do not appear",
    [conversation("R:1", { status: 3 }), conversation("R:4", { status: 3 })],
    ["R:pinned R:1 R:2 R:3 O:1", "E:1", "O:9"],
  ],
  [
    "a group that was left",
    [conversation("R:4", { status: 2, modifyTime: 5 })],
    ["R:pinned R:1 R:2 R:3 O:1 R:4", "E:1", "O:9"],
  ],
])("the lists of conversations after a push: %s", (_, pushed, expected) => {
  // The pinned conversation is given last and has the oldest time, so its first place can come
  // only from being pinned.
  const before = [
    ...["R:1", "R:2", "R:3", "O:1"].map((id) => conversation(id)),
    ...[conversation("R:pinned", { isStickied: true, modifyTime: 1 })],
  ];
  const { SET_CONVERSATIONS } = useMessage();
  SET_CONVERSATIONS({ conversationKey: "conversations", conversations: before });
  SET_CONVERSATIONS({ conversationKey: "outerconvs", conversations: [conversation("E:1", FOLDER)] });
  SET_CONVERSATIONS({ conversationKey: "hiddenAppConvs", conversations: [conversation("O:9", { isHiddenApp: true })] });
  push(...pushed);
  expect(shown()).toEqual(expected);
});

test("a thousand pushes for 5,000 conversations are all applied in order, with few redraws", async () => {
  // The ids are larger than numbers can represent exactly.
  const idOf = (at: number) => `R:${18446744073709550000n + BigInt(at)}`;
  // 7919 and 5000 have no common factor, so all times differ and the right order is unambiguous.
  // Every 500th record is pinned, ten in all.
  const records = Array.from({ length: 5000 }, (_, at) =>
    conversation(idOf(at), { modifyTime: (at * 7919) % 5000, isStickied: at % 500 === 0 }),
  );
  const store = useMessage();
  store.SET_CONVERSATIONS({ conversationKey: "conversations", conversations: records });
  const drawn: (typeof store.conversations)[] = [];
  // The effect runs once at the start and again whenever it is told of a new list, so the length
  // of drawn counts the redraws.
  effect(() => drawn.push(store.conversations));

  for (let count = 1; count <= 1000; count++) {
    // 31 shares no factor with 5000 either, so the thousand pushes reach a thousand different
    // records, among them pinned ones. Push 100, for example, changes record 3100.
    const at = (count * 31) % 5000;
    const old = count % 100 === 0 ? new Set(store.conversations) : undefined;
    records[at] = conversation(idOf(at), { ...records[at], modifyTime: 5000 + count, unreadCount: count });
    push(records[at]);
    // Only the changed conversation gets a new entry object. The other 4,999 keep theirs, so rows
    // that compare entries by identity need no update.
    if (old) expect(store.conversations.filter((entry) => !old.has(entry))).toHaveLength(1);
  }

  // Redraws lag behind the pushes, so the test waits until the effect has seen the final list
  // before it counts them.
  await vi.waitFor(() => expect(drawn.at(-1)).toBe(store.conversations));
  expect(drawn.length).toBeLessThan(10);
  // Sorts the plain records afresh, independently of the store, which places one push at a time.
  const expected = records.toSorted(
    (a, b) => Number(b.isStickied) - Number(a.isStickied) || b.modifyTime - a.modifyTime,
  );
  const keysOf = (list: readonly Pick<ConversationRecord, "conversationId" | "unreadCount">[]) =>
    list.map(({ conversationId, unreadCount }) => `${conversationId} ${unreadCount}`);
  expect(keysOf(store.conversations)).toEqual(keysOf(expected));
  // The cache promises no order, so both sides are sorted as text before they are compared.
  expect(keysOf(conversation_cache.getAllConversations()).sort()).toEqual(keysOf(expected).sort());
});

test("a window that gets a state continues with it", () => {
  push(conversation("R:1"), conversation("R:2"));
  const pinia = createPinia();
  // The trip through JSON leaves plain data without shared objects, as when the state comes from
  // another window.
  pinia.state.value = JSON.parse(JSON.stringify({ Message: useMessage().$state }));
  setActivePinia(pinia);
  // The entries must not become deeply reactive when the state is taken over.
  expect(isReactive(useMessage().conversations)).toBe(false);
  // R:2 is not in this push, so its presence below shows that the received list is carried on and
  // not begun anew.
  push(conversation("R:1", { modifyTime: 30 }));
  expect(shown()).toEqual(["R:1 R:2", "", ""]);
});

test("pushes during the loading of lists replace the older answer", async () => {
  push(conversation("R:gone"), conversation("R:old"));
  const answer = answerLater("conversation/getConversations");
  const read = useMessage().getConversations();
  // These arrive after the request but before its answer, which still has R:1 under its old name
  // and still lists R:gone. The pushed state wins for both. R:old is in neither the answer nor a
  // later push, so it disappears.
  push(conversation("R:1", { name: "new", modifyTime: 30 }), conversation("R:gone", { status: 1 }));
  answer(listOf(conversation("R:1"), conversation("R:2"), conversation("R:gone")));
  await read;
  expect(shown()).toEqual(["R:1 R:2", "", ""]);
  expect(useMessage().getConversationById("R:1" as ConversationId)?.name).toBe("new");
});

// The last two columns are the ordinary list expected and the number of lines written to the log.
// A late answer after signing out is dropped silently, as it is not an error.
test.each([
  ["fails: the list stays, and the log says it", { code: 4 }, false, "R:1", 1],
  ["comes after the sign-out: it is somebody else's", listOf(conversation("R:2")), true, "", 0],
])("loading the lists of conversations %s", async (_, answered, signsOut, expected, lines) => {
  vi.spyOn(console, "error").mockReturnValue();
  push(conversation("R:1"));
  const answer = answerLater("conversation/getConversations");
  const read = useMessage().getConversations();
  if (signsOut) useMessage().LOGOUT();
  answer(answered);
  await read;
  expect(shown()).toEqual([expected, "", ""]);
  expect(vi.mocked(request).mock.calls.filter(([command]) => command === "debug/writeLog")).toHaveLength(lines);
});

test("folders are loaded if they exist, the external one only with the cloud service", async () => {
  const folders = ["HIDDEN_APP_CONVERGE", "Y:11002"].map((id) => conversation(id));
  const inside: Record<string, ConversationRecord[]> = {
    hiddenApp: [conversation("O:1", { isHiddenApp: true })],
    outerActive: [conversation("E:1", FOLDER)],
  };
  // A request with a filterType that inside does not know gets the two folder rows; the other two
  // get the contents of a folder.
  answers["conversation/getConversations"] = ({ filterType }) => listOf(...(inside[filterType] ?? folders));
  await useMessage().getConversations();
  // The question about the cloud service has no answer yet and so fails, which leaves the external
  // list empty although its folder is there.
  await vi.waitFor(() => expect(shown()).toEqual(["HIDDEN_APP_CONVERGE Y:11002", "", "O:1"]));

  answers["profile/isSaasServiceLogin"] = { data: { isLogin: true } };
  await useMessage().getConversations();
  await vi.waitFor(() => expect(shown()[1]).toBe("E:1"));
});

test("the conversation chosen last is open, however late the answers come", async () => {
  const store = useMessage();
  const [slow, known, lost] = ids("R:slow", "R:known", "R:lost");
  push(conversation("R:known"));
  const answer = answerLater("conversation/getConversations");
  // R:slow is in no list, so opening it has to ask the engine first. R:known needs no request and
  // is chosen meanwhile, and the late answer must not take its place.
  const opening = store.setCurrConversation(slow!);
  await store.setCurrConversation(known!);
  answer(listOf(conversation("R:slow")));
  await opening;
  expect(store.currentConversation?.name).toBe("R:known");

  answers["conversation/getConversations"] = listOf();
  vi.spyOn(console, "error").mockReturnValue();
  // The engine does not know this conversation either, so the choice fails and the one open before
  // stays open.
  await store.setCurrConversation(lost!);
  expect(store.currentConversationId).toBe(known);
});

test("closing the workbench's chat does not close one that was opened in the messages meanwhile", async () => {
  const store = useMessage();
  const [open, app, found] = ids("R:open", "O:1", "R:found");
  push(conversation("R:open"), conversation("O:1"), conversation("R:found"));
  await store.setCurrConversation(open!);
  store.rememberOpenConversation();
  await store.setCurrentWorkbenchConversationId(app!);
  // The workbench's chat is open now, and remembering it must not overwrite R:open, so the second
  // call leaves preConversationId alone.
  store.rememberOpenConversation();
  expect([store.currentConversationId, store.preConversationId]).toEqual([app, open]);
  store.CLEAR_WORKBENCHINFO();
  expect(store.currentConversationId).toBe("");

  await store.setCurrentWorkbenchConversationId(app!);
  await store.setCurrConversation(found!);
  // The open conversation no longer belongs to the workbench, so clearing the workbench leaves it
  // open.
  store.CLEAR_WORKBENCHINFO();
  expect(store.currentConversationId).toBe(found);
});

// The columns are the conversation removed and the one that is open afterwards, where R:1 was open
// before.
test.each([
  ["the open one closes it", "R:1", ""],
  ["another leaves it open", "R:2", "R:1"],
  ["one that no list holds does so too", "R:3", "R:1"],
])("removing a conversation from the lists: %s", (_, removed, open) => {
  const store = useMessage();
  push(conversation("R:1"), conversation("R:2"));
  store.SELECT_CONVERSATION("R:1" as ConversationId);
  store.REMOVE_CONVERSATION(removed as ConversationId);
  expect(store.currentConversationId).toBe(open);
  expect(store.getConversationById(removed as ConversationId)).toBeUndefined();
});

test("the open conversation can still be read when it is removed from the list in another client", () => {
  const store = useMessage();
  push(conversation("R:1"));
  store.SELECT_CONVERSATION("R:1" as ConversationId);
  // Unlike REMOVE_CONVERSATION above, a push with status 1 takes the row away without closing the
  // conversation, whose record stays readable.
  push(conversation("R:1", { status: 1 }));
  expect(shown()).toEqual(["", "", ""]);
  expect(store.currentConversation?.name).toBe("R:1");
});

test("a row shows the last message and never returns to an older one or an earlier state", async () => {
  const store = useMessage();
  // These ids are beyond what a number holds exactly: as numbers, the ones ending in 1 and 2 would
  // be equal. Finding the newer message therefore needs an exact comparison.
  push(conversation("R:1", { lastMessageId: "10000000000000000001" as MessageId }));
  // Sends one message through the store and returns the text and status its row then shows. The id
  // doubles as the name, so the text tells which message it is.
  const say = async (event: "receiveEnd" | "sending" | "sendEnd", id: string, sendStatus: string) => {
    const message = { messageId: id, serverId: "0", conversationId: "R:1", contentType: 3, name: id, sendStatus };
    const messages = [{ ...message, sendTime: 5 }] as unknown as MessageRecord[];
    await store.updateLastMsgWhenPush({ eventType: event, messages });
    const { lastMessageText, lastMessageStatus } = store.getConversationById("R:1" as ConversationId)!;
    return [lastMessageText?.text, lastMessageStatus];
  };
  const before = store.conversations[0]?.chanaged;
  expect(await say("sendEnd", "10000000000000000002", "sendOk")).toEqual(["[10000000000000000002]", "sendOk"]);
  // The changed mark lets a row notice a new last message even though the conversation itself was
  // not pushed.
  expect(store.conversations[0]?.chanaged).not.toBe(before);
  // The same message is reported as being sent after its sending has ended. Such a late report
  // must not turn "sendOk" back into "sending".
  expect(await say("sending", "10000000000000000002", "sending")).toEqual(["[10000000000000000002]", "sendOk"]);

  // The conversation already names the message ending in 4 as its last, so the one ending in 3
  // comes too late and the row keeps its text.
  push(conversation("R:1", { lastMessageId: "10000000000000000004" as MessageId }));
  expect(await say("receiveEnd", "10000000000000000003", "")).toEqual(["[10000000000000000002]", "sendOk"]);
});

test("a row shows that its last voice message was heard", async () => {
  const store = useMessage();
  push(conversation("R:voice"));
  const voice = messageRecord({
    messageId: "5",
    serverId: "5",
    conversationId: "R:voice",
    contentType: ContentType.VOICE,
    sender: "8",
    sendTime: 5,
  });
  const messages: MessageRecord[] = [{ ...voice, hasRead: 0 }];
  await store.updateLastMsgWhenPush({ eventType: "receiveEnd", messages });
  const isUnheard = () => store.getConversationById("R:voice" as ConversationId)?.lastMessageText?.isUnheard;
  expect(isUnheard()).toBe(true);
  // The push below carries only ids, so the store has to read the message again and finds hasRead
  // 1 there. The mark is then gone altogether, not false.
  answers["message/getMessages"] = { data: { messages: [{ ...voice, hasRead: 1 }] } };
  const heard = { conversationId: "R:voice" as ConversationId, messageIdList: ["5" as MessageId], msgtype: 0 as const };
  store.handlePush({ eventName: "message/changeMessageState", eventData: heard });
  await vi.waitFor(() => expect(isUnheard()).toBeUndefined());
});

test("a folder that appears again contains all its conversations", async () => {
  const inside = ["O:8", "O:9"].map((id) => conversation(id, { isHiddenApp: true }));
  answers["conversation/getConversations"] = ({ filterType }) =>
    filterType === "hiddenApp" ? listOf(...inside) : listOf();
  await useMessage().getConversations();
  // With no folder row the folder's contents were not loaded, so this push alone makes O:8 known.
  // When the folder appears, its whole list has to be fetched, or O:9 would be missing.
  push(inside[0]!);
  push(conversation("HIDDEN_APP_CONVERGE"));
  await vi.waitFor(() => expect(shown()).toEqual(["HIDDEN_APP_CONVERGE", "", "O:8 O:9"]));
});

test("the engine can order all lists to be loaded again", async () => {
  push(conversation("R:1"));
  // R:1 is missing from the new answer, so a reload replaces the list and does not add to it.
  answers["conversation/getConversations"] = listOf(conversation("R:2"));
  useMessage().handlePush({ eventName: "conversation/reload", eventData: {} });
  await vi.waitFor(() => expect(shown()).toEqual(["R:2", "", ""]));
});

/**
 * The unsent message has no server id and a higher message id than the sent one below, which the
 * conversation names as its last.
 */
const failed = messageRecord({
  messageId: "6",
  serverId: "0",
  conversationId: "R:1",
  contentType: ContentType.FILE,
  sendStatus: "sendFail",
});
const earlier: MessageRecord = { ...failed, messageId: "5" as MessageId, serverId: "5", sendStatus: "sendOk", flag: 0 };
const lastMessageOf = (record: ConversationRecord) =>
  lastMessageCache.getLastMessageFromCache({ conversation: record }, currentViewer());

test.each([
  { eventName: "message/didDelete", eventData: { messageIds: ["6"] } },
  { eventName: "conversation/batchMessagesDidDelete", eventData: { conversationId: "R:1" } },
] as AnyPush[])("an unsent message disappears from its row with $eventName", async (deletion) => {
  const record = conversation("R:1", { lastMessageId: "5" as MessageId });
  push(record);
  await useMessage().updateLastMsgWhenPush({ eventType: "sendFailed", messages: [failed] });
  // The conversation names message 5, yet the unsent 6 is newer and comes first. The engine has no
  // answer for messages at this point, so 6 comes from the cache.
  expect(await lastMessageOf(record)).toMatchObject({ messageId: "6" });
  useMessage().handlePush(deletion);
  // Once 6 is gone the row falls back to lastMessageId, and message 5 has to be fetched with this
  // answer.
  answers["message/getMessages"] = { data: { messages: [earlier] } };
  expect(await lastMessageOf(record)).toMatchObject({ messageId: "5" });
});

test("a message that is recalled while its row loads it is not shown", async () => {
  const record = conversation("R:1", { lastMessageId: "5" as MessageId });
  push(record);
  const answer = answerLater("message/getMessages");
  // The read is left pending on purpose, so that the recall arrives before the engine's answer.
  const read = lastMessageOf(record);
  const messages = [{ ...earlier, flag: 32 }];
  await useMessage().updateLastMsgWhenPush({ eventType: "didRevoked", messages });
  // The answer still has the message with flag 0, as it was before the recall. The pushed version
  // with flag 32 must win, or the recalled text would come back.
  answer({ data: { messages: [earlier] } });
  expect(await read).toMatchObject({ flag: 32 });
});
