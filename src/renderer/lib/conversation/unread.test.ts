/*
 * Checks the total of unread messages and the marks for important contacts. The totals are worked
 * out from plain records, while the marks need people in the shared userPool, which the second
 * test fills first.
 */
import { expect, test } from "vitest";
import type { ConversationRecord, TemplateConversation } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { userPool } from "../userPool.ts";
import { calcUnreadCountFromConversations, processConvVipInfo } from "./unread.ts";

const conversation = (conversationId: string, unreadCount: number, fields = {}) =>
  ({ conversationId, unreadCount, externalType: "none", isBlocked: false, ...fields }) as TemplateConversation;
const outer = { externalType: "outerConv" };

// Each row adds its conversations to one with a single unread message. A muted one without
// mentions adds min(10, 0) = 0. The folder only permits external conversations to count: its own
// 10 is left out, so the sum is 10 + 1 = 11 and not 21.
test.each([
  ["muted", [conversation("R:2", 10, { isBlocked: true })], true, 1],
  ["meetings", [conversation("Y:10085", 10)], true, 11],
  ["outside, with their folder", [conversation("E:1", 10, outer), conversation("Y:11002", 10, outer)], true, 11],
  ["outside, without the folder", [conversation("E:1", 10, outer)], true, 1],
  ["outside, not authorised", [conversation("E:1", 10, outer), conversation("Y:11002", 10, outer)], false, 1],
])("unread counts beside one message: %s", (_, others, hasExternalService, expected) => {
  expect(calcUnreadCountFromConversations([conversation("R:1", 1), ...others], hasExternalService)).toBe(expected);
});

test("important contacts with new messages are named in their order", async () => {
  userPool.set({ userId: "7" as UserId, name: "Ann" } as UserRecord);
  userPool.set({ userId: "8" as UserId, name: "Bob", remarkName: "Bobby" } as UserRecord);
  // The ids are in the opposite order to the pool's filling, so the result must follow this list.
  const record = { conversationId: "R:1", importantUsers: ["8", "7"] } as ConversationRecord;
  await processConvVipInfo(record, { isEnglishNameFirst: false });
  expect(record.vipInfos).toEqual(["[Bobby的消息]", "[Ann的消息]"]);
  // The same record is used again, to show that old marks are replaced by null.
  await processConvVipInfo(Object.assign(record, { importantUsers: [] }), { isEnglishNameFirst: false });
  expect(record.vipInfos).toBeNull();
});
