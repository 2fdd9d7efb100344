/*
 * Runs the notification store with the bridge and the sound replaced by mocks, and judges it by
 * what it sends through ipcSend. Each test starts with a fresh store, a signed-in person, cached
 * conversations and a main window that is not in use. It changes settings or window state first,
 * then hands messages to arrive, and compares what was sent once the telling has had time to
 * finish.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeMainWindow, ipcSend } from "../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { ContentType, MessageFlag } from "../../../common/codes/message.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { userPool } from "../../lib/userPool.ts";
import { useNotification } from "./Notification.ts";
import { useUser } from "./User.ts";

vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../../bridge/ipcBridge.ts");

/**
 * LIN is signed in, CHEN sends unless a test says otherwise, and ZHOU is the important contact.
 */
const [LIN, CHEN, ZHOU] = ["1", "2", "3"] as [UserId, UserId, UserId];
const [CHAT, GROUP, QUIET] = ["S:1_2", "R:1", "R:2"] as [ConversationId, ConversationId, ConversationId];
const play = vi.fn(async () => {});
vi.stubGlobal(
  "Audio",
  class {
    currentTime = 0;
    play = play;
  },
);

// The store catches a failed telling and hands it to this global, so printing it shows why a
// notification is missing.
vi.stubGlobal("reportError", (error: unknown) => console.error(error));

let lastId = 0;
const message = (conversationId: ConversationId, text: string, fields: Partial<PageMessage> = {}) =>
  ({
    conversationId,
    messageId: String(++lastId),
    sender: CHEN,
    contentType: ContentType.TEXT,
    richMessage: [{ text }],
    ...fields,
  }) as PageMessage;
const mention = (atUserId: string) => ({ richMessage: [{ atUserId, atUserName: "林" }] }) as Partial<PageMessage>;

/** The notifications that the desktop is asked to show, by conversation. */
const shown = () =>
  vi.mocked(ipcSend).mock.calls.flatMap(([name, notice, id]) => {
    const { title, body } = notice as unknown as { title: string; body: string };
    return name === "pushNotification" ? [[id, title, body]] : [];
  });

/**
 * The mocks read these when they are called, so a test can change them before each arrival.
 */
let settings: object;
let isFocused: boolean;
let isMinimized: boolean;

beforeEach(() => {
  vi.clearAllMocks();
  // A new store also forgets the pause of 1000 ms after a notice, which would hold back the next
  // test's messages.
  setActivePinia(createPinia());
  settings = { isShowMsgSummary: true, isShowTips: true };
  [isFocused, isMinimized] = [false, false];
  engineAnswers({ "conversation/getConversationUnreadCount": { data: { unreadCount: 1 } } });
  // The same object answers get_cur_window. It is no number, so no small window counts as in use,
  // and tell does not wait for the message to be read.
  vi.mocked(ipcInvoke).mockImplementation(async () => ({ lastLoginUserId: LIN, [LIN]: settings }) as never);
  vi.mocked(ipcInvokeMainWindow).mockImplementation(async (asked) => (asked === "isFocused" ? isFocused : isMinimized));
  vi.mocked(ipcGetGlobalAttr).mockResolvedValue([ZHOU] as never);
  useUser().SET_CURRUSER({ userId: LIN, name: "林" });
  userPool.set({ userId: CHEN, name: "陈" } as never);
  userPool.set({ userId: ZHOU, name: "周" } as never);
  // In the groups CHEN goes by this nickname, while the single chat shows the name from the user
  // pool.
  const groups = { name: "项目", memberList: [{ userId: CHEN, nickName: "老陈" }], titleIdList: [] };
  for (const [conversationId, fields] of [
    [CHAT, { name: "" }],
    [GROUP, groups],
    [QUIET, { ...groups, name: "闲聊", isBlocked: true }],
  ] as const) {
    conversation_cache.setConv({ conversationId, ...fields } as unknown as ConversationRecord);
  }
});

const arrive = async (...messages: PageMessage[]) => {
  // The promise is not awaited, because it ends only a second after a notice was sent.
  useNotification().showMsgNotification({ messages });
  await vi.waitFor(() => expect(ipcInvokeMainWindow).toHaveBeenCalled());
  await new Promise((resolve) => setTimeout(resolve, 20));
};

// If the accepted call were let through, it would replace "hello" as the latest of its chat. The
// group's second text replaces the first in the same way.
test("own messages, events, accepted calls and muted chats show no notifications, others do", async () => {
  await arrive(
    message(CHAT, "own", { sender: LIN }),
    message(GROUP, "", { contentType: ContentType.kAddRoomMember }),
    message(QUIET, "muted"),
    message(GROUP, "earlier"),
    message(GROUP, "<b>late</b> & more"),
    message(CHAT, "hello"),
    message(CHAT, "", { contentType: ContentType.kPVMergeSingleMsg, word: "通话时长 00:03", hasRead: 1 }),
  );
  expect(shown()).toEqual([
    [GROUP, "项目", "老陈：<b>late</b> & more"],
    [CHAT, "陈", "hello"],
  ]);
  // One sound for the whole batch, though two notices were shown.
  expect(play).toHaveBeenCalledOnce();
});

// The last value is the expected text; undefined means that nothing may be shown.
test.each<[string, Partial<PageMessage>, ConversationId, string | undefined]>([
  ["a mention in a muted chat", mention(LIN), QUIET, "老陈@ 了我"],
  ["a mention of all in a muted chat", mention("0"), QUIET, "老陈@ 了所有人"],
  ["a mention of somebody else in a muted chat", mention(ZHOU), QUIET, undefined],
  ["a red packet", { contentType: ContentType.kRedPacket }, CHAT, "[红包]"],
  ["a message that wants a receipt", { flag: MessageFlag.kEnterNeedReadMode }, CHAT, "[回执消息]陈发来一条回执消息"],
])("the notification for %s", async (_, fields, id, body) => {
  await arrive(message(id, "text", fields));
  expect(shown().map(([, , body]) => body)).toEqual(body ? [body] : []);
});

test("a notification hides the text and makes no sound if the person has chosen that", async () => {
  // Settings that are missing count as switched off.
  settings = {};
  await arrive(message(CHAT, "secret"));
  expect(shown()).toEqual([[CHAT, "陈", "你收到了一条消息"]]);
  expect(play).not.toHaveBeenCalled();
});

test("during a break only important contacts show notifications", async () => {
  useUser().setResting(true);
  await arrive(message(GROUP, "important", { sender: ZHOU }), message(CHAT, "hello"));
  expect(shown()).toEqual([[GROUP, "项目", "周：important"]]);
});

test("no notification is shown while the window is in use, unless it is minimised", async () => {
  isFocused = true;
  await arrive(message(CHAT, "seen"));
  expect(shown()).toEqual([]);
  // The first arrival ended without a notice and so without the pause, which lets the next one be
  // handled at once.
  isMinimized = true;
  await arrive(message(CHAT, "unseen"));
  expect(shown()).toHaveLength(1);
});

test("reading a chat in another client removes its notification", async () => {
  await arrive(message(CHAT, "hello"));
  const entries = () => vi.mocked(ipcSend).mock.calls.filter(([name]) => name === "addTrayMessage");
  expect(entries()).toHaveLength(1);
  // Only CHAT was told of. GROUP has no notice to take back, so its count of 0 sends nothing.
  useNotification().conversationsChanged([
    { conversationId: CHAT, unreadCount: 0 },
    { conversationId: GROUP, unreadCount: 0 },
  ]);
  expect(entries().slice(1)).toEqual([["addTrayMessage", { conversationId: CHAT, unreadCount: 0 }]]);
});
