/*
 * Checks the cache of last messages through its two entrances: messages pushed with an event, and
 * reads that may ask the engine. Bridge requests are mocked, while the message cache and the
 * conversation cache are real and shared, so both are reset before each test. The cases cover
 * pushes in the wrong order, folders that mirror their conversations, requests that are saved, and
 * answers that arrive after a push or a reset.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { MessageRecord } from "../../../bridge/message.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { type EngineAnswer, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { conversation_cache } from "../conversationCache.ts";
import { lastMessageCache as cache, type LastMessageEvent } from "./lastMessages.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const viewer = { user: { userId: "7" as UserId }, isEnglishNameFirst: false };
/**
 * The lastMessageId "0" means that the row has no message, so a read answers nothing.
 */
const conversation = (conversationId: string, lastMessageId = "0", externalType = "none") =>
  ({ conversationId, lastMessageId, externalType }) as ConversationRecord;
/**
 * The sendTime is the same for all messages, which leaves the order to the ids.
 */
const message = (messageId: string, fields: object = {}) => {
  const common = { conversationId: "S:7_8", sendTime: 100, serverId: messageId, sendStatus: "sendOk", contentType: 0 };
  return { messageId, ...common, richMessage: [{ text: messageId }], ...fields } as PageMessage;
};
/**
 * All messages of one call are handed over as a single batch.
 */
const push = (event: LastMessageEvent, ...messages: PageMessage[]) =>
  cache.updateLastMessageSendStatusFromCache(messages, viewer, event);
const shownIn = (id: string) => cache.get(conversation(id).conversationId);

const answer = (...messages: PageMessage[]) =>
  engineAnswers({ "message/getMessages": { data: { messages: messages as MessageRecord[] } } });

beforeEach(() => {
  vi.mocked(request).mockReset();
  cache.reset();
  conversation_cache.reset();
  // A push is dropped if its conversation is not in this cache, so the usual one has to be there
  // before each test.
  conversation_cache.setConv(conversation("S:7_8"));
});

/**
 * As numbers both ids would round to 9223372036854775808 and be equal. They can only be told apart
 * as big integers.
 */
const BIG = "9223372036854775806";
const BIGGER = "9223372036854775807";
const UNSENT = { serverId: "0", sendStatus: "sending" };

// Each case applies its pushes in order and looks at the entry that remains; undefined means that
// none may be made. "sending" alone makes no entry, since it is not an event that brings a message
// and the row's lastMessageId "0" is not "5". After "sendEnd" the same event is ignored, because a
// sent message does not go back to sending.
test.each<[what: string, pushes: [event: LastMessageEvent, message: PageMessage][], expected: object | undefined]>([
  ["received", [["receiveEnd", message("5")]], { messageId: "5", lastMessageText: { text: "5" } }],
  ["sending what is the first message", [["sending", message("5", UNSENT)]], undefined],
  ["revoking what nobody has seen", [["didRevoked", message("5")]], undefined],
  [
    "sending after it was sent",
    [
      ["sendEnd", message("5")],
      ["sending", message("5", UNSENT)],
    ],
    { sendStatus: "sendOk" },
  ],
  [
    "failing after sending",
    [
      ["receiveEnd", message("4")],
      ["sending", message("5", UNSENT)],
      ["sendFailed", message("5", { sendStatus: "sendFail" })],
    ],
    { messageId: "5", sendStatus: "sendFail" },
  ],
  [
    "older than the one shown",
    [
      ["receiveEnd", message(BIGGER)],
      ["receiveEnd", message(BIG)],
    ],
    { messageId: BIGGER },
  ],
  [
    "revoked",
    [
      ["receiveEnd", message("5")],
      ["didRevoked", message("5", { flag: 32 })],
    ],
    { flag: 32 },
  ],
  [
    "revoked before it was received",
    [
      ["receiveEnd", message("5", { flag: 32 })],
      ["receiveEnd", message("5")],
    ],
    { flag: 32 },
  ],
  ["an event", [["sendEnd", message("5", { contentType: 1001 })]], { sendStatus: "" }],
])("the last message after pushes: %s", async (_, pushes, expected) => {
  // Awaited one by one, because the order of the pushes is what is being tested.
  for (const [event, pushed] of pushes) await push(event, pushed);
  if (expected) expect(shownIn("S:7_8")).toMatchObject(expected);
  else expect(shownIn("S:7_8")).toBeUndefined();
});

test("a folder shows the newest message of its conversations", async () => {
  // "Y:11002" is the folder. It must be in the conversation cache as well, or the messages would
  // be applied to E:1 and E:2 alone.
  for (const id of ["Y:11002", "E:1", "E:2"]) conversation_cache.setConv(conversation(id, "0", "outerConv"));
  const changed = await push(
    "receiveEnd",
    message("5", { conversationId: "E:1" }),
    message("6", { conversationId: "E:2" }),
  );
  // E:1 is applied first and brings the folder with it. Message 6 then replaces the folder's
  // entry, but a map keeps a key at its first position, so the folder stays before E:2.
  expect([...changed.keys()]).toEqual(["E:1", "Y:11002", "E:2"]);
  await push("didRevoked", message("5", { conversationId: "E:1", flag: 32 }));
  // The recall of message 5 changes the row of E:1 only, as the folder already shows the newer
  // message 6.
  expect(shownIn("Y:11002")).toMatchObject({ messageId: "6", conversationId: "E:2" });
});

test("the last message is requested once, and not at all if there is none", async () => {
  answer(message("5"));
  // Answered from the id "0" without a request, which the count at the end confirms.
  expect(await cache.getLastMessageFromCache({ conversation: conversation("S:7_8") }, viewer)).toBeUndefined();
  const row = { conversation: conversation("S:7_8", "5") };
  expect(await cache.getLastMessageFromCache(row, viewer)).toMatchObject({ messageId: "5" });
  // The entry's messageId now equals the row's lastMessageId, so the engine is not asked again.
  expect(await cache.getLastMessageFromCache(row, viewer)).toMatchObject({ messageId: "5" });
  expect(request).toHaveBeenCalledTimes(1);
});

test("an unsent message is shown in the row until a newer one comes", async () => {
  answer(message("7"));
  await push("sendFailed", message("6", { sendStatus: "sendFail" }));
  const read = (id: string) => cache.getLastMessageFromCache({ conversation: conversation("S:7_8", id) }, viewer);
  // The failed message 6 is not older than the row's message 5, so it stays. For the row's message
  // 7 it is older, and the engine's answer takes its place.
  expect(await read("5")).toMatchObject({ messageId: "6" });
  expect(await read("7")).toMatchObject({ messageId: "7" });
});

test("a late answer replaces neither a newer push nor the state after signing out", async () => {
  // A promise that the test resolves itself, so that a push can be placed between the question and
  // its answer.
  const late = Promise.withResolvers<EngineAnswer<"message/getMessages">>();
  engineAnswers({ "message/getMessages": late.promise });
  const row = { conversation: conversation("S:7_8", "5") };
  // Not awaited yet, since the answer is still held back.
  const read = cache.getLastMessageFromCache(row, viewer);
  await push("receiveEnd", message("6"));
  late.resolve({ data: { messages: [message("5") as MessageRecord] } });
  // Message 5 was asked for, but the push left the newer message 6 in the cache, and the read
  // answers that one.
  expect(await read).toMatchObject({ messageId: "6" });

  cache.reset();
  // The push takes hold of the current map before it first waits. The reset puts a new map in
  // place, so the late entry lands in the old one and the row stays empty.
  const pushed = push("receiveEnd", message("6"));
  cache.reset();
  await pushed;
  expect(shownIn("S:7_8")).toBeUndefined();
});
