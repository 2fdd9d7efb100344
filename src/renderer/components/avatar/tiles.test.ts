/*
 * Checks which pictures make up the avatar of a conversation and how they are laid out in rows.
 * The helper shown turns the tiles into one string, so that a case in the table compares people,
 * icons and pictures alike.
 */
import { expect, test } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { avatarTiles, tileRows } from "./tiles.ts";

const me = "1" as UserId;
const person = (userId: string, more: object = {}) => ({ userId, userType: 0, isUserDeleted: false, ...more });
/**
 * Twelve people are more than the nine tiles that an avatar holds.
 */
const crowd = Array.from({ length: 12 }, (_, at) => person(String(at + 1)));

function shown(conversationId: string, memberList: object[], more: object = {}): string {
  // An icon hides the picture behind it in this string, so an expected picture also shows that the
  // tile has no icon.
  const tiles = avatarTiles({ conversationId, memberList, ...more } as ConversationRecord, me, "icon of the workbench");
  return tiles.map((tile) => ("userId" in tile ? tile.userId : (tile.iconUrl ?? tile.picture))).join(" ");
}

// The calls of shown run while the table is built, before the tests themselves. Cases of an empty
// R:1 and O:1 differ only in the id, which therefore decides the kind.
test.each([
  ["the other person", shown("S:1_2", [person("1"), person("2")]), "2"],
  ["somebody who has left", shown("S:1_2", [person("1"), person("2", { isUserDeleted: true })]), "2"],
  ["oneself, alone", shown("S:1_1", [person("1")]), "1"],
  [
    "not oneself for a robot",
    shown("S:1_2", [person("1"), person("2", { userType: 7 })]),
    "static/image/contact/icon_default.png",
  ],
  ["the first nine of a group, oneself too", shown("R:1", crowd), "1 2 3 4 5 6 7 8 9"],
  [
    "no robots and nobody who has left",
    shown("R:1", [person("1"), person("2", { userType: 7 }), person("3", { isUserDeleted: true })]),
    "1",
  ],
  ["whoever was there, once one is alone in a group", shown("R:1", [person("1")], { titleIdList: ["1", "2"] }), "1 2"],
  ["a group without anybody", shown("R:1", []), "static/image/contact/icon_avatar_group_normal.svg"],
  ["an application by its own icon", shown("O:1", [], { iconUrl: "own" }), "own"],
  ["or by that of the workbench", shown("O:1", []), "icon of the workbench"],
])("the pictures in the avatar of a conversation: %s", (_, tiles, expected) => {
  expect(tiles).toBe(expected);
});

test("of several pictures in an avatar, an incomplete row comes first", () => {
  const sizes = Array.from({ length: 9 }, (_, at) =>
    tileRows(crowd.slice(0, at + 1))
      .map((row) => row.length)
      .join(""),
  );
  // Each digit is the length of a row. Seven tiles are more than four, so rows hold three: 7 % 3
  // leaves 1 for the first row, which gives 133. Three tiles go in rows of two, which gives 12.
  expect(sizes).toEqual(["1", "2", "12", "22", "23", "33", "133", "233", "333"]);
});
