/*
 * Swaps one conversation record for another and checks by identity whether `useSurroundings` still
 * gives the earlier record or passes on the new one.
 */
import { expect, test } from "vitest";
import { shallowRef } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import { useSurroundings } from "./surroundings.ts";

const record = (fields = {}) =>
  ({ conversationId: "R:1", memberList: [{ userId: "1", nickName: "" }], ...fields }) as ConversationRecord;

test.each([
  ["a new message", { lastMessageId: "2", modifyTime: 2, unreadCount: 1 }, false],
  ["a nickname", { lastMessageId: "2", memberList: [{ userId: "1", nickName: "小林" }] }, true],
  ["something that pages have learnt", { convcorpname: "青禾" }, true],
  ["another conversation", { conversationId: "R:2" }, true],
])("%s: changing it to %j redraws the rows: %s", (_, change, isDrawnAgain) => {
  const conversation = shallowRef(record());
  const surroundings = useSurroundings(() => conversation.value);
  const before = surroundings.value;
  conversation.value = record(change);
  expect(surroundings.value).toBe(isDrawnAgain ? conversation.value : before);
});
