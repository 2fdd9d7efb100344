/*
 * Checks that the first and last character of a text are measured in UTF-16 units, however many
 * code points are joined in them.
 */
import { expect, test } from "vitest";
import { firstCharacterLength, lastCharacterLength } from "./characters.ts";

// The family counts 11: four emoji of two units each and three joiners between them.
test.each([
  ["a letter", "ab", 1, 1],
  ["emoji of two units", "🤔中🤔", 2, 2],
  ["a family, joined of four", "👨‍👩‍👧‍👦a👨‍👩‍👧‍👦", 11, 11],
  ["a coloured hand and a flag", "👍🏽🇨🇳", 4, 4],
  ["an accent of its own", "e\u0301xe\u0301", 2, 2],
  ["nothing", "", 0, 0],
])("%s is deleted as one character", (_, text, first, last) => {
  expect([firstCharacterLength(text), lastCharacterLength(text)]).toEqual([first, last]);
});
