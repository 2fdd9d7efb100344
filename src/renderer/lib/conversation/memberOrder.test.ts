/*
 * Checks the sort orders of people and conversations on small hand-made lists. Members go through
 * the function that builds the visible list and are then reduced to names, while the comparators
 * for mentions and conversations are called directly.
 */
import { expect, test } from "vitest";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { AZSortWithUser, createMemberListInfoForDisplay, type MemberDisplayRecord } from "./memberOrder.ts";
import { conversationSortFun } from "./order.ts";

/**
 * The name doubles as the user id, which is how the owner `zoe` is recognised.
 */
const member = (name: string, py: string, company = "", place = 0) => {
  const corpany = company ? { corpanyId: company, corpShortName: company } : undefined;
  return { userId: name, name, py, corpany, isExternal: company !== "", od: place, jt: -place } as MemberDisplayRecord;
};
const namesOf = (memberListInfo: MemberDisplayRecord[], hasManualDispOrder = false) =>
  createMemberListInfoForDisplay(
    { convid: "E:1" as ConversationId, creatorId: "zoe" as UserId, memberListInfo, hasManualDispOrder },
    { isEnglishNameFirst: false },
  ).mem.map(({ name }) => name);

test("the owner comes first, then colleagues by spelling, then other companies one after the other", () => {
  const members = [
    member("gus", "gus", "South"),
    member("eve", "eve", "North"),
    member("9", "9"),
    member("none", ""),
    member("bob", "bob"),
    member("cheng yi", "cheng yi"),
    member("chen zhi", "chen zhi"),
    member("zoe", "zoe"),
    member("ann", "ann"),
    member("fay", "fay", "North"),
  ];
  // The space in "chen zhi" sorts before the "g" of "cheng yi". "9" follows the names that start
  // with a letter, and a missing spelling goes last among colleagues.
  expect(namesOf(members)).toEqual(["zoe", "ann", "bob", "chen zhi", "cheng yi", "9", "none", "eve", "fay", "gus"]);
});

test("an order made by the owner comes before all other rules", () => {
  const members = [member("zoe", "zoe", "", 3), member("ann", "ann", "", 5), member("eve", "eve", "North", 9)];
  expect(namesOf(members, true)).toEqual(["eve", "ann", "zoe"]);
});

// "li" and "liu" tie because only positions present in both are compared. In the last row "g"
// meets a space, which ranks lowest, so "chen" comes first.
test.each([
  ["li", "liu", 0],
  ["ab", "a1", -1],
  ["a1", "a#", -1],
  ["b", "Ann", 1],
  ["\ufffd", "#", 1],
  ["a9", "a 1", 1],
  ["cheng yi fan", "chen zhi yuan", 1],
])("the order of %s and %s among people to mention", (a, b, expected) => {
  expect(Math.sign(AZSortWithUser({ py: a, name: "" }, { py: b, name: "" }))).toBe(expected);
});

// `a`, `b` and `e` tie at 5 and stay in that order because `toSorted` is stable; `d` leads despite
// its time of 1.
test("conversations are ordered by pinned, then newest, and equal ones keep their order", () => {
  const entry = (name: string, modifyTime: number, isStickied = false) => ({ name, modifyTime, isStickied });
  const list = [entry("a", 5), entry("b", 5), entry("c", 9), entry("d", 1, true), entry("e", 5)];
  const once = list.toSorted(conversationSortFun);
  expect(once.map(({ name }) => name).join("")).toBe("dcabe");
  expect(once.toSorted(conversationSortFun)).toEqual(once);
});
