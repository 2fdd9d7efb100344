/*
 * Checks what people may do: speak in a group, rename it, and send content on to another
 * conversation. The first two rights are worked out from a record built by `group`, whereas
 * sending looks conversations up by id in the shared cache, which is refilled before each test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationMember, ConversationRecord } from "../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { RoomFlag } from "../../../common/codes/conversation.ts";
import { conversation_cache } from "../conversationCache.ts";
import { canSendMsgFromConvToConv, checkEditNameInConv, FAVOURITES, isCurrUserForbiddenTalk } from "./rights.ts";

const [OWNER, ADMIN, ANN] = ["1", "2", "7"] as UserId[] as [UserId, UserId, UserId];

/**
 * `gagType` goes to all three members, owner and administrator included, so the tests can show
 * that these two may speak regardless.
 */
const group = (fields: Partial<ConversationRecord>, gagType: ConversationMember["gagType"] = 0) =>
  ({
    conversationId: "E:1",
    externalType: "outerConv",
    creatorId: OWNER,
    memberList: [OWNER, ADMIN, ANN].map((userId) => ({ userId, gagType, isAdmin: userId === ADMIN })),
    ...fields,
  }) as ConversationRecord;

// `isBlacklist` only says that the mute for everybody is off, so it is true even when nobody is
// muted and has to be read together with `result`. In the last row a `gagType` of 2 exempts her.
test.each([
  ["nobody is muted", 0, 0, { result: false, isBlacklist: true }],
  ["she is muted", 0, 1, { result: true, isBlacklist: true }],
  ["everybody is muted", RoomFlag.fMaskAllBan, 0, { result: true, isBlacklist: false }],
  ["everybody but her is muted", RoomFlag.fMaskAllBan, 2, { result: false, isBlacklist: false }],
] as const)("rights in a group when %s", (_, flag, gagType, expected) => {
  const conversation = group({ flag }, gagType);
  expect(isCurrUserForbiddenTalk(ANN, conversation)).toEqual(expected);
  for (const id of [OWNER, ADMIN]) expect(isCurrUserForbiddenTalk(id, conversation)).toMatchObject({ result: false });
  // Somebody outside the member list has no standing and gets plain `false`, not an object.
  expect(isCurrUserForbiddenTalk("9" as UserId, conversation)).toBe(false);
});

test.each([
  ["100 members", { count: 100 }, ANN, true],
  ["101 members", { count: 101 }, ANN, false],
  ["101 members, for an administrator", { count: 101 }, ADMIN, true],
  ["101 colleagues", { count: 101, externalType: "none" }, ANN, true],
] as const)("the people who may name a group of %s", async (_, fields, userId, canEdit) => {
  const getUser = vi.fn();
  expect(await checkEditNameInConv(group(fields), userId, getUser)).toMatchObject({ canEdit });
  // The owner is looked up only after a refusal.
  expect(getUser.mock.calls).toEqual(canEdit ? [] : [[OWNER]]);
});

beforeEach(() => {
  conversation_cache.reset();
  conversation_cache.setConv(group({ conversationId: "E:1" as ConversationId }));
  conversation_cache.setConv(group({ conversationId: "E:2" as ConversationId }));
  conversation_cache.setConv(group({ conversationId: "R:1" as ConversationId, externalType: "none" }));
});

// Both sides must be external or both internal. Favourites count as internal, and an id that the
// cache does not know is refused.
test.each([
  ["E:1", "E:2", true],
  ["E:1", "R:1", false],
  ["R:1", "E:1", false],
  [FAVOURITES, "R:1", true],
  [FAVOURITES, "E:1", false],
  [FAVOURITES, "unknown", false],
  ["unknown", "R:1", false],
  ["", "E:1", true],
])("content can be sent from %s to %s: %s", (from, to, canSend) => {
  expect(canSendMsgFromConvToConv(from as ConversationId, to as ConversationId)).toEqual({ canSend });
});
