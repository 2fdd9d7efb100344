/*
 * Checks the second line of a row as previewOf composes it: marks, text and sending status. The
 * first table compares marks and text for many row states, and the second checks whose failed or
 * unfinished message gets a status. Both start from a calm row with one message from somebody else
 * and change what the case is about.
 */
import { expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import type { LastMessage } from "../../../lib/conversation/lastMessages.ts";
import { previewOf, type RowState } from "./preview.ts";

// Vitest hoists this above the imports, so the real bridge is not loaded along with preview.ts.
vi.mock("../../../../bridge/ipcBridge.ts");

const me = "1" as UserId;
/**
 * The colon belongs to the text and the name is put before it: "安" and "：好" become "安：好".
 */
const said = { sender: "2", sendStatus: "sendOk", lastMessageText: { userid: "2", text: "：好" } } as LastMessage;
const speakers = { nameOf: () => "安", sentenceOf: () => "安邀请你加入了群聊" };

/**
 * Called while the table is built, so a row already holds the finished pair and the test just
 * compares it.
 */
function lineOf(
  conversation: Partial<ConversationRecord>,
  state: Partial<Omit<RowState, "conversation">> = {},
): [marks: string, text: string] {
  const record = { conversationId: "R:1", unreadCount: 0, inviteMsgCount: 0, ...conversation } as ConversationRecord;
  const calm = { lastMessage: said, draft: "", importantMarks: [], isOpen: false, isRead: false, isLocked: false };
  const { marks, text } = previewOf({ ...calm, ...state, conversation: record }, me, speakers);
  // Joined into one string, which also pins the order of the marks.
  return [marks.join(""), text];
}

/**
 * The flag hasAtMe is not enough by itself: it takes unread messages or mentionIds as well. With 2
 * unread the mark appears, and the row that sets unreadCount to 0 loses it.
 */
const mentioned = { unreadCount: 2, hasAtMe: true };
/**
 * The mark is expected without the count of 2, unlike the 3 that a group's row shows.
 */
const folder = { conversationId: "Y:11002" as ConversationRecord["conversationId"], inviteMsgCount: 2 };
const request = { ...said, contentType: ContentType.kDocPermissionApplyCard };
/**
 * The mark for a request needs this conversation, a last message of the card's type and something
 * unread, all three together.
 */
const documents = "Y:10082" as ConversationRecord["conversationId"];

test.each([
  ["who said what", lineOf({}), "", "安：好"],
  ["a draft in the place of what was said", lineOf({}, { draft: "还没" }), "[草稿]", "还没"],
  ["what has not been sent, before a draft", lineOf({}, { draft: "还没", unsent: "没到" }), "[未发送]", "没到"],
  ["its mark alone where somebody is wanted", lineOf(mentioned, { draft: "还没" }), "[有人@我][草稿]", "安：好"],
  ["neither for whoever is reading it", lineOf(mentioned, { draft: "还没", isOpen: true, isRead: true }), "", "安：好"],
  ["a mention in the open chat while nobody looks", lineOf(mentioned, { isOpen: true }), "[有人@我]", "安：好"],
  ["no mention once it was read", lineOf({ ...mentioned, unreadCount: 0 }), "", "安：好"],
  [
    "marks in their order",
    lineOf(
      { ...mentioned, hasAtAll: true, hasRecieptMessage: true, inviteMsgCount: 3 },
      { importantMarks: ["[安的消息]"] },
    ),
    "[安的消息][3条进群申请][回执消息][有人@我][@所有人]",
    "安：好",
  ],
  ["no invitations in the open chat", lineOf({ inviteMsgCount: 3 }, { isOpen: true }), "", "安：好"],
  ["a folder's invitations, uncounted, and no draft", lineOf(folder, { draft: "还没" }), "[进群申请]", "安：好"],
  ["what a locked folder needs", lineOf(folder, { isLocked: true }), "", "授权以使用外部聊天"],
  [
    "somebody who asks for a document",
    lineOf({ conversationId: documents, unreadCount: 1 }, { lastMessage: request }),
    "[权限申请]",
    "安：好",
  ],
  ["nothing", lineOf({}, { lastMessage: undefined }), "", ""],
])("a row shows %s", (_, shown, marks, text) => {
  expect(shown).toEqual([marks, text]);
});

// A failure shows on one's own message alone: sender "1" equals me and keeps "sendFail", while
// sender "2" gets an empty status. The status "sending" passes through without a look at the
// sender.
test.each([
  ["1", "sendFail", "sendFail"],
  ["2", "sendFail", ""],
  ["1", "sending", "sending"],
  ["1", "sendOk", ""],
] as const)("a message of %s that is %s has the mark %j", (sender, sendStatus, sign) => {
  const conversation = { conversationId: "R:1", unreadCount: 0, inviteMsgCount: 0 } as ConversationRecord;
  const lastMessage = { ...said, sender: sender as UserId, sendStatus };
  const state = { conversation, lastMessage, draft: "", importantMarks: [], isOpen: false, isRead: false };
  expect(previewOf({ ...state, isLocked: false }, me, speakers).status).toBe(sign);
});
