/*
 * Checks the rules that read a conversation's kind, state and rights from its id, type, flags and
 * members. The records come from a builder whose defaults describe an internal conversation of two
 * people made by `ANN`, and the cases override just the fields they are about.
 */
import { expect, test } from "vitest";
import type { ConversationMember, ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { RoomFlag } from "../../../common/codes/conversation.ts";
import * as rules from "./rules.ts";

const ANN = "7" as UserId;
const members = (...ids: string[]) => ids.map((userId) => ({ userId }) as ConversationMember);
const conversation = (conversationId: string, fields: Partial<ConversationRecord> = {}) =>
  ({
    conversationId,
    externalType: "none",
    memberList: members("7", "8"),
    creatorId: ANN,
    ...fields,
  }) as ConversationRecord;

// The type "S" outweighs the prefix `R:` when asking for single or group. Whether a group has
// ended follows the id instead, so this record without members still counts as ended.
test("the kind in the record is used, except where the id alone decides", () => {
  const record = conversation("R:1", { conversationType: "S", memberList: [] });
  expect(rules.isSingleConversation(record)).toBe(true);
  expect(rules.isGroupConversation(record)).toBe(false);
  expect(rules.isDismissGroupConversation(record)).toBe(true);
});

// A doubled entry for the same person still counts as being alone, so the length of the list
// cannot decide.
test.each([
  ["alone", conversation("S:7_7", { memberList: members("7") }), true],
  ["twice in the list", conversation("S:7_7", { memberList: members("7", "7") }), true],
  ["with somebody", conversation("S:7_8"), false],
  ["made by somebody else", conversation("S:7_7", { memberList: members("7"), creatorId: "8" as UserId }), false],
  ["in a group", conversation("R:1", { memberList: members("7") }), false],
  ["without members", conversation("S:7_7", { memberList: [] }), false],
])("a person's own chat: %s", (_, record, expected) => {
  expect(rules.isSelfConversation(record, ANN)).toBe(expected);
});

// `Y:` and `O:` ids are not external even with the type `outerConv`.
test.each([
  ["R:1", "none", false],
  ["E:1", "outerConv", true],
  ["S:7_8", "mvConv", true],
  ["Y:10085", "outerConv", false],
  ["O:5", "outerConv", false],
] as const)("%s of type %s is external: %s", (id, externalType, expected) => {
  expect(rules.isExternalConv(conversation(id, { externalType }))).toBe(expected);
});

// An explicit `undefined` replaces the builder's default member list, because the fields are
// spread last.
test.each([
  ["two members", conversation("R:1"), false],
  ["one member", conversation("R:1", { memberList: members("7") }), true],
  ["the mark", conversation("R:1", { flag: RoomFlag.fMaskDismiss }), true],
  ["no list of members", conversation("E:1", { memberList: undefined }), true],
  ["a single chat", conversation("S:7_7", { memberList: members("7") }), false],
])("a group counts as ended: %s", (_, record, expected) => {
  expect(rules.isDismissGroupConversation(record)).toBe(expected);
});

// Bitwise operators in JavaScript work on signed 32-bit numbers, so masking the top bit gives a
// negative result that a check for `> 0` would miss.
test("the highest bit of the flags is read correctly", () => {
  const flag = RoomFlag.fMaskRobiddenQuitRoom;
  expect(rules.isForbiddenQuit({ flag })).toBe(true);
  expect(rules.isGroupModifyNicknameEnabled({ flag })).toBe(false);
});

// The number is read only from application ids: `O:12` gives 12, but `R:12` gives 0.
test.each([
  ["Y:10081", 10081, false],
  ["ANNOUNCE", 0, false],
  ["FILEASSIST", 0, true],
  ["O:12", 12, true],
  ["R:12", 0, true],
])("%s: application %i, can be written to: %s", (id, appId, canWrite) => {
  expect(rules.getAppIdFromAppConv(conversation(id))).toBe(appId);
  expect(rules.isCanSendMsgConversation(conversation(id))).toBe(canWrite);
});

// "constructor" would find an inherited property if the ids were looked up in a plain object; it
// has to get the `O:` prefix like "12".
test.each([
  ["ADMIN", "ADMIN"],
  ["10081", "Y:10081"],
  [10081, "Y:10081"],
  ["12", "O:12"],
  ["constructor", "O:constructor"],
  ["", undefined],
])("application %s has conversation %s", (appId, expected) => {
  expect(rules.getAppConvIdByAppId(appId)).toBe(expected);
});
