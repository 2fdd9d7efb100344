/*
 * Checks from a table of cases which typed letters find a name: starts of syllables and initials
 * do, the middle of a syllable does not.
 */
import { expect, test } from "vitest";
import { soundsLike } from "./spelling.ts";

// "shanju" counts because 单 has a second reading, "shan".
test.each([
  ["单据核对", "danju", true],
  ["单据核对", "shanju", true],
  ["单据核对", "djh", true],
  ["单据核对", "hedui", true],
  ["单据核对", "anju", false],
  ["年度调查", "diaoch", true],
  ["旅游 Harbour Plan", "lvyouhar", true],
  ["旅游 Harbour Plan", "plan", true],
  ["旅游 Harbour Plan", "our", false],
])("%s is found by %s: %s", async (name, letters, isFound) => {
  expect(await soundsLike(name, letters)).toBe(isFound);
});
