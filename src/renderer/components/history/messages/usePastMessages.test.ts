/*
 * Tests the list of past messages against a simulated organisation with two clients. The page's
 * requests go to its own client, while a colleague's client creates the groups and sends or
 * recalls messages. `begin` opens a list and returns `hear`, through which a test delivers pushes
 * by hand at the moment it chooses. The organisation and its groups are shared by the whole run
 * and grow as tests send messages, so expectations are mostly taken from `whole`, not from fixed
 * ids.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { effectScope, nextTick, reactive } from "vue";
import type { ConversationId, MessageId, UserId } from "../../../../bridge/ids.ts";
import { onPush, request } from "../../../../bridge/ipcBridge.ts";
import type { MessageRecord } from "../../../../bridge/message.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { MessageFlag, MessageSource } from "../../../../common/codes/message.ts";
import { type Client, createOrganisation } from "../../../../engine/testing/client.ts";
import type { Searched } from "./usePastMessages.ts";

/** The client whose page this is. A colleague's client acts from outside. */
const page = vi.hoisted(() => ({ client: undefined as Client | undefined, refuses: false, asked: [] as string[] }));

vi.mock("../../../../bridge/ipcBridge.ts");
vi.mocked(request).mockImplementation(async (command, args) => {
  // With `refuses` set, the engine is not asked at all and the page gets a failure code.
  if (page.refuses) return { code: 1, data: {} };
  page.asked.push(command);
  return page.client!.ask(command, args);
});
vi.mock("../../../../bridge/pageHelpers.ts", async (original) => ({
  ...(await original<object>()),
  ipcGetMainWinId: async () => undefined,
}));

/**
 * Loaded here because static imports would run before `request` has been given its implementation
 * above.
 */
const { useMessage } = await import("../../../store/modules/Message.ts");
const { useUser } = await import("../../../store/modules/User.ts");
const { usePastMessages } = await import("./usePastMessages.ts");

const [LIN, ZHOU] = ["20000001", "20000003"] as [UserId, UserId];
/**
 * The page length that the expectations below count on.
 */
const PAGE = 10;
const organisation = createOrganisation();
let lin: Client;
let chen: Client;
let group: ConversationId;
let other: ConversationId;
let said: MessageId[];
let scope = effectScope();

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
/**
 * Repeats the attempt until it no longer throws, for at most ten seconds, because changes reach
 * the list asynchronously.
 */
const eventually = <Result>(attempt: () => Result | Promise<Result>) => vi.waitFor(attempt, 10_000);

const say = async (conversationId: ConversationId, text: string) =>
  (await chen.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: text }] })).data.messageId;

async function createGroup(conversationName: string, count: number) {
  const { data } = await chen.ask("conversation/createConversation", { userIds: [LIN, ZHOU], conversationName });
  const ids: MessageId[] = [];
  // Sent one after another, so that the ids are in the order of the texts: `said[20]` is the
  // message "20".
  for (let at = 0; at < count; at++) ids.push(await say(data.conversationId, String(at)));
  return [data.conversationId, ids] as const;
}

beforeAll(async () => {
  vi.stubGlobal("innerHeight", 660);
  [lin, chen] = await Promise.all([organisation.client("lin"), organisation.client("chen")]);
  page.client = lin;
  await lin.signIn("linxiaoyu");
  await chen.signIn("chenzhiyuan");
  [group, said] = await createGroup("割接", 45);
  [other] = await createGroup("值班", 3);
});

afterAll(() => organisation.close());

beforeEach(async () => {
  // A new store for each test keeps messages of an earlier list out of the next one.
  setActivePinia(createPinia());
  useUser().setCurrUserInfo({ userId: LIN } as UserRecord);
  page.asked = [];
});

afterEach(() => {
  scope.stop();
  page.refuses = false;
});

interface Wanted {
  conversationId: ConversationId;
  source: MessageSource;
  hit?: MessageId;
  searched?: Searched;
}

/** From now on the page receives the engine's pushes. */
async function begin(given: Partial<Wanted> = {}) {
  // Reactive, so that a test can switch the conversation or the hit of an open list by assignment.
  const wanted: Wanted = reactive({ conversationId: group, source: MessageSource.historyMsg, ...given });
  const opened = vi.fn();
  scope = effectScope();
  // Forgets earlier registrations, so that the calls read below belong to this list alone.
  vi.mocked(onPush).mockClear();
  // The spread reads each property of `wanted`, so a change to any of them, or a new one, runs the
  // getter again.
  const past = scope.run(() => usePastMessages(() => ({ hit: undefined, searched: undefined, ...wanted }), opened))!;
  const listeners = vi.mocked(onPush).mock.calls.map(([listener]) => listener);
  const hear = (push: AnyPush) => {
    // The store hears a push before the list's own listeners do.
    useMessage().handlePush(push);
    for (const listener of listeners) listener(push);
  };
  // Waits for either outcome, because opening may also fail.
  await eventually(() => expect(past.opening.value).not.toBe("running"));
  return { past, wanted, opened, hear, listed: () => past.messages.value.map(({ messageId }) => messageId) };
}

const received = (messages: PageMessage[]) => ({ eventName: "message/receiveEnd", eventData: { messages } }) as AnyPush;
const recordOf = async (id: MessageId) =>
  (await lin.ask("message/getMessages", { messageIds: [id] })).data.messages[0] as PageMessage;
/**
 * The ids of a conversation from the oldest to the newest. The engine's answer is reversed for
 * this, and the count of 500 is well above what the tests send.
 */
const whole = async (id = group) =>
  (
    await lin.ask("message/getConversationMessages", {
      conversationId: id,
      count: 500,
      firstMessageId: "0",
      isNew: false,
    })
  ).data.messages
    .map(({ messageId }) => messageId)
    .reverse();

test("the list starts with the newest page and loads each older one once", async () => {
  const { past, listed, opened } = await begin();
  const all = await whole();
  expect(listed()).toEqual(all.slice(-PAGE));
  expect(opened.mock.calls).toEqual([[undefined]]);
  expect(past.hasNewer.value).toBe(false);
  // Two calls at the same moment must bring two different pages: 10 listed messages become 30, not
  // 20 and not 30 with duplicates.
  await Promise.all([past.load("older"), past.load("older")]);
  expect(listed()).toEqual(all.slice(-3 * PAGE));
  while (past.hasOlder.value) await past.load("older");
  expect(listed()).toEqual(all);
});

test("a search hit is listed with the messages around it, and both directions can be loaded", async () => {
  const { past, listed, opened } = await begin({ hit: said[20]! });
  const all = await whole();
  const at = all.indexOf(said[20]!);
  expect(opened).toHaveBeenCalledWith(said[20]);
  // Ten messages before the hit, the hit itself and ten after it.
  expect(listed()).toEqual(all.slice(at - PAGE, at + PAGE + 1));
  await Promise.all([past.load("newer"), past.load("older")]);
  // The lower bound is held at 0, because `slice` would count a negative start from the end.
  expect(listed()).toEqual(all.slice(Math.max(0, at - 2 * PAGE), at + 2 * PAGE + 1));
  while (past.hasNewer.value) await past.load("newer");
  expect(listed().at(-1)).toBe(all.at(-1));
});

test("after quick changes only messages of the last conversation are listed", async () => {
  const { past, wanted, listed } = await begin();
  while (past.hasOlder.value) await past.load("older");
  // Not awaited on purpose: the conversation changes right after this call.
  past.load("older");
  for (let time = 0; time < 5; time++) {
    for (const id of [other, group]) {
      wanted.conversationId = id;
      await nextTick();
      // Holds for an empty list too. What matters is that no message of the conversation just left
      // remains.
      expect(past.messages.value.every(({ conversationId }) => conversationId === id)).toBe(true);
    }
  }
  await eventually(() => expect(past.opening.value).toBe("done"));
  // Coming back starts again with the newest page, although all pages had been loaded before.
  expect(listed()).toEqual((await whole()).slice(-PAGE));
  await past.load("older");
  expect(listed()).toHaveLength(2 * PAGE);
});

test("a colleague's new, recalled and uploaded messages are listed at their place", async () => {
  // One list reaches the newest message, the other stands around an old hit.
  const [atEnd, atHit] = [await begin(), await begin({ hit: said[20]! })];
  const id = await say(group, "新的");
  const record = await recordOf(id);
  // The copy under the other conversation's id comes along to show that a push may mix
  // conversations.
  for (const { hear } of [atEnd, atHit]) hear(received([record, { ...record, conversationId: other }]));
  await eventually(() => expect(atEnd.listed().at(-1)).toBe(id));
  // Messages between the hit's page and the end are not loaded yet, so appending the new one would
  // leave a gap.
  expect(atHit.listed()).not.toContain(id);

  await chen.ask("message/revokeMessage", { messageId: id });
  // The recall has to reach the page's own client before its record can be used for the push.
  const revoked = await eventually(async () => {
    const now = await recordOf(id);
    expect(now.flag & MessageFlag.kIsRevoke).toBeTruthy();
    return now;
  });
  atEnd.hear({ eventName: "message/didRevoked", eventData: { messages: [revoked as MessageRecord] } });
  atEnd.hear(received([record])); // this push comes late
  // The late push still holds the record from before the recall, and it must not bring the old
  // text back.
  await eventually(() => expect(atEnd.past.messages.value.at(-1)!.msgStr).toContain("撤回"));

  const [first] = atEnd.past.messages.value;
  // A listed message that arrives again with a higher sequence moves to the end instead of being
  // listed twice.
  atEnd.hear(received([{ ...first!, sequence: revoked.sequence + 1 }]));
  await eventually(() => expect(atEnd.listed().at(-1)).toBe(first!.messageId));
  atEnd.hear({ eventName: "message/didDelete", eventData: { messageIds: [first!.messageId] } });
  // With the moved message deleted, the recalled one is last again.
  await eventually(() => expect(atEnd.listed().at(-1)).toBe(id));
});

test("a later change of a message is shown in the list", async () => {
  const { past } = await begin();
  const { uniqid } = past.messages.value[3]!;
  const kvs = { fileLocalPath: "/a.txt" };
  useMessage().beforeUpdateMsgKvs({ uniqid, source: MessageSource.historyMsg, kvs });
  expect(past.messages.value[3]).toMatchObject(kvs);
  // The same message under another source belongs to another list, so the path set before must
  // stay.
  useMessage().beforeUpdateMsgKvs({ uniqid, source: MessageSource.sideHistoryMsg, kvs: { fileLocalPath: "/b.txt" } });
  expect(past.messages.value[3]).toMatchObject(kvs);
});

test("if a page cannot be loaded, the listed messages stay and loading can be repeated", async () => {
  const { past, wanted, listed } = await begin();
  page.refuses = true;
  await past.load("older");
  // `hasOlder` stays true after the failure, which is what allows the second attempt.
  expect([past.failedEnd.value, past.hasOlder.value, listed().length]).toEqual(["older", true, PAGE]);
  page.refuses = false;
  await past.load("older");
  expect([past.failedEnd.value, listed().length]).toEqual([undefined, 2 * PAGE]);
  page.refuses = true;
  wanted.hit = said[5]!;
  await eventually(() => expect(past.opening.value).toBe("failed"));
  // The new hit could not be opened, so the two pages listed before are still there.
  expect(listed()).toHaveLength(2 * PAGE);
  page.refuses = false;
  await past.open();
  expect([past.opening.value, listed().includes(said[5]!)]).toEqual(["done", true]);
});

test("a new record of the same conversation does not reset the list", async () => {
  const { past, wanted, opened, listed } = await begin();
  await past.load("older");
  // Adding a property makes the getter return a new object, while conversation, hit and search
  // stay the same.
  Object.assign(wanted, { record: {} });
  await nextTick();
  expect(past.opening.value).toBe("done");
  expect(opened).toHaveBeenCalledOnce();
  expect(listed()).toHaveLength(2 * PAGE);
});

test("search hits are loaded page by page, and new messages are not added to them", async () => {
  const all = await whole();
  // Gives the two hits before the stated message, or the newest two at the start, in ascending
  // order.
  const searched: Searched = async (before) => {
    const until = before ? all.indexOf(before) : all.length;
    return Promise.all(all.slice(Math.max(0, until - 2), until).map(recordOf));
  };
  const { past, listed, hear } = await begin({ searched });
  await past.load("older");
  expect(listed()).toEqual(all.slice(-4));
  // `all` was read before this message was sent. If the push added it, the comparison below would
  // fail.
  hear(received([await recordOf(await say(group, "又一句"))]));
  await past.load("older");
  expect(listed()).toEqual(all.slice(-6));

  const recalled = await recordOf(all.at(-5)!);
  // The flag is set only in the pushed record; the engine's own message is not recalled.
  const flag = recalled.flag | MessageFlag.kIsRevoke;
  hear({ eventName: "message/didRevoked", eventData: { messages: [{ ...recalled, flag } as MessageRecord] } });
  // Among search hits a recalled message disappears. The fifth from the end is at index 1 of the
  // six listed.
  await eventually(() => expect(listed()).toEqual(all.slice(-6).toSpliced(1, 1)));
});
