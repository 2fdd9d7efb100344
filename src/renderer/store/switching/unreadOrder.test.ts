/*
 * Checks which unread conversation is met first going round the list from the open one. Each
 * sign's index is its `place`, which the last column expects.
 */
import { expect, test } from "vitest";
import { firstUnread, roundFrom } from "./unreadOrder.ts";

/** ".": read, "u": unread, "m": unread and muted. */
const listOf = (signs: string) =>
  [...signs].map((sign, place) => ({ place, unreadCount: sign === "." ? 0 : 1, isBlocked: sign === "m" }));

// In "m.mm" from 1, the round is 2, 3, 0: all muted, so 0.
test.each([
  ["the next", ".u.u.u", 2, 1, 3],
  ["the one before", "uu.u.u", 2, -1, 1],
  ["over the end", ".u..", 2, 1, 1],
  ["over the beginning", "..uu", 1, -1, 3],
  ["past muted ones", ".mmu", 0, 1, 3],
  ["only muted ones: the last that is met", "m.mm", 1, 1, 0],
  ["never the open one", ".u.", 1, 1, undefined],
  ["none is open", ".uu", -1, 1, 1],
] as const)("unread conversations: %s", (_, signs, open, direction, found) => {
  expect(firstUnread(roundFrom(listOf(signs), open, direction))?.place).toBe(found);
});
