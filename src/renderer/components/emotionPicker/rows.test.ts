/*
 * Checks the row rule at a single scroll offset.
 */
import { expect, test } from "vitest";
import { isRowInView } from "./rows.ts";

test("only stickers whose row begins in the visible part are loaded", () => {
  const seen = Array.from({ length: 36 }, (_, index) => index).filter((index) => isRowInView(index, 100));
  // Row tops 156, 234 and 312 lie between 100 and 324, which gives indexes 12 to 29.
  expect([seen.length, seen[0], seen.at(-1)]).toEqual([18, 12, 29]);
});
