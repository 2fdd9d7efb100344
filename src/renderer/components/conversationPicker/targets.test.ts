/*
 * Checks which conversations are offered, which can be forwarded to and which count as picked. The
 * tested functions take little more than an id and look up the rest in the conversation cache, so
 * the tests first put records there. The cache is emptied before each test, so that no record of
 * one test answers for another.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationMember, ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { ChatTarget } from "../../../bridge/relayedMessages.ts";
import { ConversationStatusEnum } from "../../../common/codes/conversation.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { isOffered, isPicked, takesForward } from "./targets.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const ids = (text: string) => text.split(" ") as ConversationId[];

const member = (userId: string) => ({ userId }) as ConversationMember;

function keep(conversationId: string, creatorId: string, ...members: string[]) {
  const memberList = members.map(member);
  conversation_cache.setConv({ conversationId, creatorId, memberList } as ConversationRecord);
}

beforeEach(() => conversation_cache.reset());

test("only conversations that can be written to are offered, and a missing record hides no others", () => {
  keep("R:1", "1620000000000021");
  // R:1 drops out because of its creator, since R:2 without a record stays. Y:11002 is the only Y
  // id that remains: isOffered accepts the folder before it looks at the prefix.
  const all = ids("S:1_2 unknown R:1 R:2 Y:11002 Y:10050 S:1_1620000000000021 SERVICE_NOTIFICATION Y:1 FILEASSIST");
  const offered = all.filter((conversationId) => isOffered({ conversationId }));
  expect(offered).toEqual(ids("S:1_2 unknown R:2 Y:11002 SERVICE_NOTIFICATION FILEASSIST"));
});

test.each<[string, Partial<ConversationRecord>, boolean]>([
  ["a group", {}, true],
  ["a group of its owner alone", { memberList: [member("1")] }, false],
  ["a group that was left", { status: ConversationStatusEnum.kConversationExitStatus }, false],
  ["the folder of applications", { conversationId: "HIDDEN_APP_CONVERGE" as ConversationId }, false],
  ["an application", { conversationId: "O:12" as ConversationId }, false],
  ["the meetings", { conversationId: "Y:10085" as ConversationId }, false],
  ["the folder of other companies", { conversationId: "Y:11002" as ConversationId }, true],
  ["the file assistant", { conversationId: "FILEASSIST" as ConversationId }, true],
])("%s can be forwarded to: %o", (_, fields, isTaken) => {
  // A group with its owner and a second member passes every check, so each row changes only the
  // field that decides its case.
  const usual = { conversationId: "R:1", creatorId: "1", memberList: [member("1"), member("2")] };
  const conversation = { ...usual, ...fields } as ConversationRecord;
  // takesForward reads the record from the cache by its id and answers false without one, so every
  // case needs this step.
  conversation_cache.setConv(conversation);
  expect(takesForward(conversation, false)).toBe(isTaken);
});

test.each<[string, ChatTarget, string]>([
  ["a person: the chat with them", { userId: "2" as UserId }, "S:1_2"],
  ["a group: itself, and none whose id contains it", { conversationId: "R:2" as ConversationId }, "R:2"],
])("selecting a chat selects %s", (_, target, expected) => {
  // Each id is the beginning of another one, S:1_2 of S:1_22 and R:2 of R:22, so a comparison by
  // prefix would pick too much.
  keep("S:1_2", "2", "1", "2");
  keep("S:1_22", "22", "1", "22");
  keep("R:2", "2", "1", "2", "3");
  keep("R:22", "2", "1", "2");
  // The person asking is "1", which makes "2" the other member of S:1_2. The last id has no record
  // and must simply not match.
  const picked = ids("S:1_2 S:1_22 R:2 R:22 S:2_unknown").filter((id) => isPicked(id, [target], "1" as UserId));
  expect(picked).toEqual(ids(expected));
});
