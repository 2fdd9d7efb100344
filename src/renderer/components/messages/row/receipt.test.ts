/*
 * Checks who is said to have read a message, and where the list of readers opens. The receipt
 * cases start from one message that has every condition for a receipt, and each row changes only
 * what it is about. The cases for the place are plain arithmetic with a window 700 high.
 */
import { expect, test } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { popupPlace, receiptOf } from "./receipt.ts";

const group = { conversationId: "R:1", externalType: "none" } as ConversationRecord;
/**
 * Only the id differs from the group, so it alone makes this a chat of two people.
 */
const chat = { ...group, conversationId: "S:1_2" } as ConversationRecord;
const outside = { ...group, externalType: "outerConv" } as ConversationRecord;
const asked = { isSelf: true, isReadMode: true, sendStatus: "sendOk" } as PageMessage;

test.each([
  ["some of a group", { readCount: 12, unreadCount: 8 }, group, 12],
  ["nobody yet", { readCount: 0, unreadCount: 20 }, group, "nobody"],
  ["all", { readCount: 20, unreadCount: 0 }, group, "everybody"],
  ["the other person", { readCount: 1, unreadCount: 0 }, chat, "everybody"],
  ["counts not known", {}, group, undefined],
  ["somebody else's message", { isSelf: false, readCount: 1, unreadCount: 1 }, group, undefined],
  ["nobody was asked", { isReadMode: false, readCount: 1, unreadCount: 1 }, group, undefined],
  ["on its way", { sendStatus: "sending", readCount: 0, unreadCount: 1 }, group, undefined],
  ["never arrived", { sendStatus: "sendFail", readCount: 0, unreadCount: 1 }, group, undefined],
  ["with other companies", { readCount: 1, unreadCount: 1 }, outside, undefined],
] as const)("the read receipt of a message: %s", (_, fields, conversation, expected) => {
  expect(receiptOf({ ...asked, ...fields } as PageMessage, conversation, false)).toBe(expected);
});

test("a message of somebody else says that reading is reported, unless that applies to all messages", () => {
  // The counts have to be present even for a reader: with either one undefined there is no
  // receipt.
  const message = { isEnterNeedReadMode: true, readCount: 0, unreadCount: 0 } as PageMessage;
  expect(receiptOf(message, chat, false)).toBe("reader");
  expect(receiptOf(message, chat, true)).toBeUndefined();
});

// The middle of the first mark is 342 + 8 = 350, and half the list's height of 440 above it is
// 130. The second would start at 100 - 220 = -120 and is held at 10; the third at 380 and is held
// at 700 - 440 - 10 = 250. The arrow takes up the difference, so 600 - 250 = 350.
test.each([
  ["in the middle", 342, 130, 220],
  ["near the top", 92, 10, 90],
  ["near the bottom", 592, 250, 350],
])("the list of readers stays inside the window and points at a mark %s", (_, markTop, top, arrow) => {
  expect(popupPlace({ left: 800, top: markTop, height: 16 }, 700)).toEqual({ left: 465, top, arrow });
});
