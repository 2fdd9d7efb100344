/*
 * Checks which reading figure receiptOf gives for a message: a number, "nobody", "everybody" or
 * nothing. The rows lay their fields over a message of one's own that was sent and asks for a
 * receipt, so a row names just what differs from that.
 */
import { expect, test } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { receiptOf } from "./receipt.ts";

const group = { conversationId: "R:1", externalType: "none" } as ConversationRecord;
const chat = { ...group, conversationId: "S:1_2" } as ConversationRecord;
/**
 * Differs from the group in externalType alone: counts of 1 and 1, which would give 1 in the
 * group, must give undefined here.
 */
const outside = { ...group, externalType: "outerConv" } as ConversationRecord;
/**
 * Has no counts of its own, so the row with empty fields stands for counts that are not known.
 */
const asked = { isSelf: true, isReadMode: true, sendStatus: "sendOk" } as PageMessage;

test.each([
  ["some of a group", { readCount: 12, unreadCount: 8 }, group, 12],
  ["nobody yet", { readCount: 0, unreadCount: 20 }, group, "nobody"],
  ["all", { readCount: 20, unreadCount: 0 }, group, "everybody"],
  ["the other person", { readCount: 1, unreadCount: 0 }, chat, "everybody"],
  ["counts not known", {}, group, undefined],
  ["somebody else's message", { isSelf: false, readCount: 1, unreadCount: 1 }, group, undefined],
  ["nobody was asked", { isReadMode: false, readCount: 1, unreadCount: 1 }, group, undefined],
  ["on its way", { sendStatus: "sending", unreadCount: 1 }, group, undefined],
  ["never arrived", { sendStatus: "sendFail", unreadCount: 1 }, group, undefined],
  ["with other companies", { readCount: 1, unreadCount: 1 }, outside, undefined],
] as const)("%s", (_, fields, conversation, expected) => {
  // The row's fields are spread last and so win over those of asked.
  expect(receiptOf({ ...asked, ...fields } as PageMessage, conversation)).toBe(expected);
});
