/*
 * Checks that removing characters leaves the right text and the caret behind the same letter, both
 * written in one string.
 */
import { expect, test } from "vitest";
import { ipReg, portReg } from "../../lib/verifyHelper.ts";
import { removeMatches } from "./typedText.ts";

/** The caret is written as "|". */
test.each([
  ["letters in a port", "80a|80", portReg, "80|80"],
  ["an address pasted with its blanks", " 10.0.0.1 |", ipReg, "10.0.0.1|"],
  ["wide digits and letters", "８０a|８０", portReg, "80|80"],
  ["nothing to remove", "80|80", portReg, "80|80"],
])("characters removed from a field: %s", (_, typed, pattern, left) => {
  // Has just what removeMatches touches, so no DOM is needed.
  const field = {
    value: typed.replace("|", ""),
    selectionStart: typed.indexOf("|"),
    // The end is ignored, because removeMatches sets start and end alike.
    setSelectionRange(start: number) {
      this.selectionStart = start;
    },
  };
  removeMatches(field, pattern);
  expect(`${field.value.slice(0, field.selectionStart)}|${field.value.slice(field.selectionStart)}`).toBe(left);
});
