/*
 * Tests how the message store sends what was written, against an engine that runs inside the test.
 * The page's requests pass through `page.meddle`, where a test can delay, replace or merely watch
 * them, before they reach Lin's client. What was written ends in one of three places, and most
 * checks compare them: the engine (`textsIn`), the list of unsent messages (`unsent`) and the
 * draft (`draftOf`). The client and both chats are shared by the tests, so they are emptied before
 * each one. `page.kept` outlives `startPage`, so calling that again within a test acts as a
 * restart of the program.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, MessageId, UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { RoomFlag } from "../../../../common/codes/conversation.ts";
import { ContentType, MessageFlag } from "../../../../common/codes/message.ts";
import { UNREACHABLE } from "../../../../common/codes/serverError.ts";
import { type Client, createOrganisation } from "../../../../engine/testing/client.ts";
import { type AppContext, appHelper } from "../../../lib/appHelper.ts";
import { displayText, type Piece } from "../../../lib/content/content.ts";
import { filePiece, forwardPiece } from "../../../lib/content/embeds.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";

const MB = 1024 * 1024;

/**
 * Has to be hoisted: Vitest moves the `vi.mock` calls above the imports, and their factories refer
 * to this object.
 */
const page = vi.hoisted(() => ({
  client: undefined as Client | undefined,
  /** Lets a test delay or replace a command. */
  meddle: (_command: string, ask: () => Promise<unknown>): Promise<unknown> => ask(),
  kept: new Map<string, string | undefined>(),
  /** Resolves when the changes are stored safely. */
  written: Promise.resolve(),
}));

vi.mock("../../../../bridge/ipcBridge.ts");
// `meddle` and `client` are looked up at each request, so a test can exchange `meddle` while
// messages are still under way.
vi.mocked(request).mockImplementation(
  (command, args) => page.meddle(command, () => page.client!.ask(command, args)) as never,
);

// Files whose size is given by their name.
vi.mock("../../../../bridge/pageHelpers.ts", async (original) => ({
  ...(await original<object>()),
  ipcGetMainWinId: async () => undefined,
  // The first number in the path is the size in MB: "/2049" gives 2049 MB, one more than 2 GB.
  // "/0夹" gives an empty folder. "/无" has no digit, so the list is empty and the file counts as
  // missing.
  ipcInvoke: async (_: string, [path]: [string]) =>
    /\d/.test(path) ? [{ path, size: Number(/\d+/.exec(path)) * MB, isFolder: path.endsWith("夹") }] : [],
}));

vi.mock("../../../lib/keptTexts.ts", () => ({
  keptTexts: {
    get: (key: string) => page.kept.get(key),
    set: (key: string, text?: string) => void page.kept.set(key, text),
    // Reads the promise at the time of the call, so that a test can put in one that is still
    // pending.
    writeAtOnce: () => page.written,
    restore: async () => [],
  },
}));

const { useMessage } = await import("../Message.ts");
const { useUser } = await import("../User.ts");
const organisation = createOrganisation();
const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as [UserId, UserId, UserId];
const $toast = vi.fn();
let lin: Client;
let chat: ConversationId;
let group: ConversationId;

beforeAll(async () => {
  appHelper.init({ $toast } as unknown as AppContext);
  lin = await organisation.signedIn("linxiaoyu");
  page.client = lin;
  // Asks the client directly and not through the page, so creating the conversations does not
  // depend on `meddle`.
  const create = async (userIds: UserId[]) =>
    (await lin.ask("conversation/createConversation", { userIds, conversationName: "" })).data.conversationId;
  [chat, group] = [await create([CHEN, LIN]), await create([CHEN, ZHOU, LIN])];
}, 60_000);

afterAll(() => organisation.close());

const answering: typeof page.meddle = (_, ask) => ask();

/**
 * A new Pinia builds the store anew, and with it the sending states. Entries left in `page.kept`
 * then have no state, which is how recovery recognises messages that this window has not sent.
 * `meddle` is reset as well, so a simulated outage ends with the restart.
 */
async function startPage() {
  page.meddle = answering;
  setActivePinia(createPinia());
  useMessage().LOGOUT();
  useUser().setCurrUserInfo({ userId: LIN } as UserRecord);
  await useMessage().getConversations();
}

beforeEach(async () => {
  // Must come before `startPage`, or the new page would begin with drafts and unsent messages of
  // the previous test.
  page.kept.clear();
  $toast.mockClear();
  for (const conversationId of [chat, group]) await lin.ask("message/deleteConversationMessages", { conversationId });
  await startPage();
});

const say = (text: string): Piece => ({ insert: `${text}\n` });
const file = (name: string) => filePiece({ name, path: `/${name}` });
const write = (id: ConversationId, ops: Piece[], needConfirmMsg = false) =>
  useMessage().deliver(id, { content: { ops }, needConfirmMsg });
const draftOf = (id: ConversationId) => displayText(useMessage().readDraft(id).content);

/**
 * Oldest first, so `at(-1)` is the newest message. It goes past `meddle` and therefore also works
 * while a test lets the engine appear unreachable. The inner `page` hides the shared one.
 */
async function stored(conversationId: ConversationId) {
  const page = { conversationId, firstMessageId: "0", isNew: false } as const;
  return (await lin.ask("message/getConversationMessages", page)).data.messages.reverse();
}

/**
 * Lines without `richMessage`, such as the control lines that give a reason, are left out.
 */
const textsIn = async (id: ConversationId) =>
  (await stored(id)).flatMap((message) => ("richMessage" in message ? Object.values(message.richMessage[0]!) : []));

/** The lines that the page shows and those that the engine has stored. */
async function linesIn(id: ConversationId) {
  // Both places are needed: depending on the objection, a reason is either sent as a control
  // message or only shown in the page. A listed id may have no message in the cache, hence the
  // check for `message`.
  const listed = useMessage().currMessages.map(({ uniqid }) => message_cache.getMessage(uniqid));
  return [...listed, ...(await stored(id))].flatMap((message) =>
    message && "controlContent" in message ? message.controlContent : [],
  );
}

async function open(id: ConversationId, kvs: Partial<ConversationRecord> = {}) {
  useMessage().SELECT_CONVERSATION(id);
  await useMessage().selectConversation(580);
  // Changed only after the selection has finished, so that nothing loaded by it can overwrite
  // these fields.
  conversation_cache.updateConvKvs(id, kvs);
}

const outside = { externalType: "outerConv" } as const;
/**
 * One MB above the limit named in the expected line. The film lies within a forwarded record, so
 * the check has to look inside it.
 */
const film = { type: ContentType.VIDEO, size: 21 * MB };
const record = forwardPiece({ forwardMessage: { title: "片", count: 1, isShareHistory: false, messages: [film] } }, "");

const notaro = { documentType: 0, mainid: "", mainidDesc: "" };
const documents = { title: "稿", count: 1, isShareHistory: false, messages: [{ type: ContentType.LINK, notaro }] };
const shared = forwardPiece({ forwardMessage: documents as never }, "");

// Each row holds the case, the piece, the changed fields of the conversation, the expected reason
// and the expected draft. The content is split into three messages, of which only the middle one
// is refused.
test.each([
  ["over the limit", file("2049"), {}, "最大可发送文件大小2G", "[2049]"],
  ["empty", file("0"), {}, "0是一个空文件，不能发送", "[0]"],
  ["an empty folder", file("0夹"), {}, "0夹是一个空文件夹，不能发送", "[0夹]"],
  ["gone", file("无"), {}, "文件不存在，请重新选择", "[无]"],
  ["too large for another company", file("101"), outside, "外部沟通时，最大支持100M的文件", "[101]"],
  ["a record with a document for it", shared, outside, "Cabora消息暂不支持发送到外部聊天", "[稿]"],
  ["a record with too long a film for it", record, outside, "外部沟通时，最大支持20M的视频", "[片]"],
])(
  "a message that is %s returns to the text box with the reason, and the text around it is sent",
  async (_, piece, kvs, line, draft) => {
    await open(group, kvs);
    await write(group, [say("前"), piece, say("后")], true);
    // Sending the reason is not awaited by `deliver`, so the line may appear after `write` has
    // ended.
    await vi.waitFor(async () => expect(await linesIn(group)).toContain(line));
    expect(await textsIn(group)).toEqual(["前", "后"]);
    // The wish for a confirmation belongs to each of the split messages: the sent text carries it
    // as a flag, and the returned piece brings it back into the draft.
    expect((await stored(group)).at(-1)!.flag & MessageFlag.kEnterNeedReadMode).not.toBe(0);
    expect([draftOf(group), useMessage().readDraft(group).needConfirmMsg]).toEqual([draft, true]);
  },
);

const closed = { flag: RoomFlag.fMaskIsDepartment | RoomFlag.fMaskIsPartyRoomClose };
const left = { memberList: [{ userId: LIN }, { userId: CHEN, isUserDeleted: true }] } as ConversationRecord;

// The conversations are given as functions because this table is evaluated before `beforeAll` has
// assigned `chat` and `group`.
test.each([
  [() => group, closed, "部门群已关闭"],
  [() => chat, left, "对方已离职，无法发送消息"],
  [() => chat, { ...left, ...outside }, "无外部联系人权限，无法发送消息，如需权限请联系管理员"],
])("where nobody may write, everything returns to the text box (%#)", async (id, kvs, line) => {
  await open(id(), kvs);
  page.meddle = async (command, ask) => (command === "profile/canChartWithOutContract" ? { code: 1 } : ask());
  await write(id(), [say("在吗")]);
  await vi.waitFor(async () => expect(await linesIn(id())).toContain(line));
  expect([await textsIn(id()), draftOf(id())]).toEqual([[], "在吗"]);
});

test("refused messages return in their order before what was written since", async () => {
  page.meddle = async (command, ask) => (command === "message/sendMessage" ? { code: 1, message: "不行" } : ask());
  // Both are under way before either is answered. If 一 is refused while 二 is still open, it is
  // held back; when 二 has ended too, both go before 三.
  const writing = [write(chat, [say("一")]), write(chat, [say("二")])];
  useMessage().updateConversationDraft(chat, { content: { ops: [say("三")] }, needConfirmMsg: false });
  await Promise.all(writing);
  expect(draftOf(chat)).toBe("一二三");
  expect($toast).toHaveBeenCalledWith({ tips: "不行" });
});

test("an error in the page affects neither that message nor the next", async () => {
  // The record's JSON breaks off after "{". The error is caught while this message is prepared, so
  // it counts as refused and the queue goes on.
  const broken = { insert: { forward: { data: { title: "坏", message: "{" } } } };
  await write(chat, [broken]);
  await write(chat, [say("好")]);
  expect([await textsIn(chat), draftOf(chat)]).toEqual([["好"], "[坏]"]);
});

/**
 * Answers in place of the engine, which therefore never gets the message.
 */
const sendingAnswers =
  (code: number): typeof page.meddle =>
  async (command, ask) =>
    command === "message/sendMessage" ? { code } : ask();
/**
 * Pairs of text and failure: `["一", false]` is shown as still being sent, `["一", true]` as failed.
 */
const unsent = () =>
  useMessage().unsentMessages.map(({ pieces, hasFailed }) => [displayText({ ops: pieces }), hasFailed]);
const sendAllAgain = () => useMessage().sendAgain([...useMessage().unsentMessages]);
const editAllAgain = () => useMessage().editAgain([...useMessage().unsentMessages]);

test("messages that do not reach the engine are listed in order until they are sent again", async () => {
  page.meddle = sendingAnswers(UNREACHABLE);
  await Promise.all([write(chat, [say("一")]), write(chat, [say("二")])]);
  // A refusal at the second attempt leaves the messages in the list. Only a refusal at the first
  // attempt puts them into the draft.
  page.meddle = sendingAnswers(1);
  await sendAllAgain();
  expect([unsent(), draftOf(chat)]).toEqual([
    [
      ["一", true],
      ["二", true],
    ],
    "",
  ]);

  page.meddle = answering;
  // The first call marks the messages as being sent before it waits for anything. The second then
  // finds no failed ones and does nothing, so each text arrives once.
  await Promise.all([sendAllAgain(), sendAllAgain()]);
  expect([unsent(), await textsIn(chat)]).toEqual([[], ["一", "二"]]);
});

test.each([
  ["sent", sendAllAgain],
  ["edited", editAllAgain],
])("a message whose answer was lost is not %s again, also while the engine cannot be asked", async (_, act) => {
  // The engine takes the message, but the page learns nothing of it. `message/findSent` is
  // unanswered too, so the first `act` cannot find out and must leave the message as failed.
  page.meddle = async (command, ask) => {
    if (command === "message/sendMessage") await ask();
    return { code: UNREACHABLE };
  };
  await write(chat, [say("一")]);
  await act();
  expect([unsent(), draftOf(chat)]).toEqual([[["一", true]], ""]);
  page.meddle = answering;
  // Now the engine reports that it has the message, which is then removed from the list without
  // being sent or put into the draft.
  await act();
  expect([unsent(), draftOf(chat), await textsIn(chat)]).toEqual([[], "", ["一"]]);
});

test.each([
  ["message/sendMessage", () => chat],
  ["message/canSendSessionMessage", () => group],
])("while %s has no answer, the message is shown as being sent, then as failed", async (silent, id) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  page.meddle = (command, ask) => (command === silent ? new Promise(() => {}) : ask());
  // Not awaited, since it would end only when the faked time has passed the limit for an answer.
  write(id(), [say("一")]);
  // Still below the 300 ms after which a message is shown as being sent. The next step reaches
  // 1000 ms, and the last one 21 seconds, when waiting has been given up.
  await vi.advanceTimersByTimeAsync(100);
  expect(unsent()).toEqual([]);
  await vi.advanceTimersByTimeAsync(900);
  expect(unsent()).toEqual([["一", false]]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(unsent()).toEqual([["一", true]]);
  await editAllAgain();
  expect([unsent(), draftOf(id())]).toEqual([[], "一"]);
});

test("a refused message returns without waiting for an earlier one that has no answer", async () => {
  // The first message takes the promise that never resolves, the second the refusal. Only a later
  // open message holds a refused one back, so 二 returns although 一 is still open.
  const answers = [new Promise(() => {}), Promise.resolve({ code: 1 })];
  page.meddle = (command, ask) => (command === "message/sendMessage" ? answers.shift()! : ask());
  write(chat, [say("一")]);
  await write(chat, [say("二")]);
  expect(draftOf(chat)).toBe("二");
});

test.each([
  ["before", [], ["一", "二"]],
  ["after", ["一"], ["二"]],
])(
  "if the engine ends %s it has taken a message, each exists once after the next start",
  async (when, sent, failed) => {
    // The first `message/sendMessage` is the last command the engine sees. In the "after" case it
    // is still carried out, so 一 is stored and only 二 fails; in the "before" case both fail.
    let isGone = false;
    page.meddle = async (command, ask) => {
      const isLast = !isGone && command === "message/sendMessage";
      if (isLast && when === "after") await ask();
      isGone ||= isLast;
      return isGone ? { code: UNREACHABLE } : ask();
    };
    await write(chat, [say("一")]);
    await write(chat, [say("二")]);

    await startPage();
    // Recovering twice at once must not list or send a message twice.
    await Promise.all([useMessage().recoverWriting(), useMessage().recoverWriting()]);
    expect([await textsIn(chat), unsent(), draftOf(chat)]).toEqual([sent, failed.map((text) => [text, true]), ""]);
  },
);

test("messages that a closed window was still sending are taken over by the remaining one", async () => {
  page.meddle = async (command, ask) => (command === "message/sendMessage" ? { code: UNREACHABLE } : ask());
  await write(chat, [say("一")]);
  await write(group, [say("二")]);
  // The fresh page plays the remaining window: it finds the entries of the other one without a
  // state of its own.
  await startPage();
  await useMessage().takeOverWriting(chat);
  // 二 belongs to `group` and is not taken over with `chat`.
  expect(unsent()).toEqual([["一", true]]);
});

test("a message that is refused while its writer signs out is restored for that person", async () => {
  page.meddle = async (command, ask) => {
    if (command !== "message/sendMessage") return ask();
    // The user changes before the refusal arrives. The text must not get into the draft of the
    // next person, so the entry stays stored under its writer.
    useUser().setCurrUserInfo({ userId: CHEN } as UserRecord);
    return { code: 1 };
  };
  await write(chat, [say("私事")]);
  expect([unsent(), draftOf(chat)]).toEqual([[], ""]);
  await startPage();
  await useMessage().recoverWriting();
  expect(unsent()).toEqual([["私事", true]]);
});

test("an unsent message of somebody who has signed out is not sent by the next person", async () => {
  page.meddle = (command, ask) => {
    // The change happens while permission is being asked, before the message is handed over. The
    // user is compared once more just before sending, and the message is held back.
    if (command === "message/canSendSessionMessage") useUser().setCurrUserInfo({ userId: CHEN } as UserRecord);
    return ask();
  };
  await write(group, [say("私事")]);
  await startPage();
  await useMessage().recoverWriting();
  expect([await textsIn(group), unsent()]).toEqual([[], [["私事", true]]]);
});

test("before the engine gets a message, its draft is removed, so that a kill cannot restore it", async () => {
  const written = Promise.withResolvers<void>();
  page.written = written.promise;
  // `startPage` does not reset this promise, so a pending one would hold up the following tests.
  onTestFinished(() => {
    page.written = Promise.resolve();
  });
  const writing = write(chat, [say("一")]);
  // Ten round trips give the message time to arrive if it did not wait for the storing.
  for (let turn = 0; turn < 10; turn++) expect(await textsIn(chat)).toEqual([]);
  written.resolve();
  await writing;
  expect(await textsIn(chat)).toEqual(["一"]);
});

test("a message that takes long to prepare is not overtaken by the next", async () => {
  const first = Promise.withResolvers<void>();
  let isFirst = true;
  page.meddle = async (command, ask) => {
    // Holds up only the first request. Messages are prepared in a queue that takes one delivery at
    // a time, so the second cannot start before `first` resolves.
    if (command === "message/canSendSessionMessage" && isFirst) {
      isFirst = false;
      await first.promise;
    }
    return ask();
  };
  const writing = [write(group, [say("一")]), write(group, [say("二")])];
  // Enough time for the second message to arrive if it did not wait.
  for (let turn = 0; turn < 10; turn++) await stored(group);
  first.resolve();
  await Promise.all(writing);
  expect(await textsIn(group)).toEqual(["一", "二"]);
});

test("a message can be forwarded to another chat, but not if it was deleted", async () => {
  await write(chat, [say("请转告")]);
  const forward = async (messageId: MessageId) =>
    (await useMessage().forwardMessage({ targetConversationId: group, messageId })).code;
  expect(await forward((await stored(chat)).at(-1)!.messageId)).toBe(0);
  // No message has this id. The check below also shows that the failed attempt left nothing in the
  // group.
  expect(await forward("1" as MessageId)).not.toBe(0);
  expect(await textsIn(group)).toEqual(["请转告"]);
});
