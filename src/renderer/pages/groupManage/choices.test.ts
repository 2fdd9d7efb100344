/*
 * Runs `choicesFor` on one fixed group for each role and compares the result as a short text. Each
 * letter is a person offered, in order, and parentheses mark those who cannot be changed.
 */
import { expect, test } from "vitest";
import type { ConversationMember } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { UserType } from "../../../common/codes/user.ts";
import { choicesFor, PickedFor } from "./choices.ts";

/**
 * Each letter is both id and name, so the expected texts also show the sorting by name.
 */
const [OWNER, ADMIN, MUTED, SPEAKER, PLAIN, GUEST, GONE, ROBOT] = "oamspgxr".split("") as UserId[];
const members = [
  { userId: OWNER },
  { userId: ADMIN, isAdmin: true },
  { userId: MUTED, gagType: 1 },
  { userId: SPEAKER, gagType: 2 },
  { userId: PLAIN },
  { userId: GUEST },
  { userId: GONE, isUserDeleted: true },
  { userId: ROBOT },
].map((member) => ({ isAdmin: false, gagType: 0, isUserDeleted: false, ...member })) as ConversationMember[];
/** One of them is not a member. */
const users = [...members.map(({ userId }) => userId), "stranger"].map((userId) => ({
  userId,
  name: userId,
  ...(userId === GUEST && { corpany: {} }),
  ...(userId === ROBOT && { userType: UserType.kRobot }),
})) as UserRecord[];

// The owner, the deleted member, the robot and the stranger never appear. The guest has a
// `corpany`, even if an empty one, and is offered only for muting. With everybody muted, the
// disabled one is "s" with gagType 2 instead of "m" with 1.
test.each([
  ["administrators: colleagues", PickedFor.administrators, false, "(a)mps"],
  ["a new owner: the same, whatever they are", PickedFor.owner, false, "amps"],
  ["muting: whoever does not manage the group", PickedFor.muting, false, "g(m)ps"],
  ["speaking while all are muted", PickedFor.muting, true, "gmp(s)"],
])("the people offered for %s", (_, part, isAllMuted, expected) => {
  const group = { memberList: members, creatorId: OWNER! };
  const choices = choicesFor(part, users, group, { order: { isEnglishNameFirst: false }, isAllMuted });
  expect(choices.map(({ userId, disabled }) => (disabled ? `(${userId})` : userId)).join("")).toBe(expected);
});
