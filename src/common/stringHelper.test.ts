/*
 * Runs the text helpers over tables of inputs and expected results. The cases fix the edges: what
 * counts as empty, how wide a letter is, and where a text may be cut. They share no state, so
 * their order does not matter.
 */
import { expect, test } from "vitest";
import {
  autoCorp,
  charLength,
  cutTo,
  hasChinese,
  isChar,
  isChinese,
  isNaN as isEmpty,
  isPhoneNum,
  toCodePhone,
} from "./stringHelper.ts";

test.each([
  [undefined, true],
  [null, true],
  ["", true],
  [0, true],
  [false, true],
  [[], true],
  ["0", false],
  [" ", false],
  [[0], false],
  [{}, false],
])("%j is empty: %s", (value, expected) => {
  // Only the length of a list matters, not its entries, so [0] is not empty although 0 is.
  expect(isEmpty(value)).toBe(expected);
});

test.each([
  ["", { letter: false, onlyChinese: true, someChinese: false }],
  ["群聊", { letter: false, onlyChinese: true, someChinese: true }],
  ["群聊A", { letter: true, onlyChinese: false, someChinese: true }],
  ["12", { letter: false, onlyChinese: false, someChinese: false }],
])("the kinds of letters in %j", (text, expected) => {
  // The empty text passes as only Chinese because that pattern accepts zero letters, while the
  // other two need at least one.
  expect({ letter: isChar(text), onlyChinese: isChinese(text), someChinese: hasChinese(text) }).toEqual(expected);
});

test("a Chinese letter and ^ have the width of two letters", () => {
  // a and b count 1 each; ^, 中 and é count 2 each, since any code above 127 is wide: 2 + 6 = 8.
  expect(charLength("ab^中é")).toBe(8);
});

test.each([
  ["fits", "abcdefghi", 10, "abcdefghi"],
  ["loses its middle", "abcdefghijkl", 10, "abcd...jkl"],
  ["has an odd length", "abcdefghijk", 10, "abcd...hijk"],
  ["repeats itself", "哈哈哈哈哈哈哈哈", 12, "哈哈...哈"],
  ["would be cut inside an emoji", "ab😀😀😀😀cd", 14, "ab😀...cd"],
  ["has room for the dots alone", "abcdef", 1, "..."],
  ["gets no width", "abcdef", 0, "abcdef"],
])("shortening a title that %s", (_, text, width, expected) => {
  // Twelve letters at width 10 are 2 too many. The gap grows from the middle until it covers that,
  // then once more on both sides, which makes room for the dots: letters 4 to 8 go. A cut that
  // would fall inside an emoji moves outwards.
  expect(autoCorp(text, width)).toBe(expected);
});

test.each([
  ["abc", 3, "abc"],
  ["abcd", 3, "abc"],
  ["ab😀c", 3, "ab"],
  ["a👨‍👩‍👧c", 8, "a"],
])("%s cut to %i places is %s", (text, length, expected) => {
  // The family is one character of 8 code units starting at place 1. It would end at 9, beyond 8,
  // so it is dropped whole.
  expect(cutTo(text, length)).toBe(expected);
});

test.each([
  ["13812345678", "138****5678"],
  ["12345678", "123****8"],
  ["1234567", "1234567"],
  ["+8613812345678", "+8613812345678"],
])("the phone number %s is shown as %s", (phone, expected) => {
  // An eighth digit must follow the hidden four, and the digits must begin the text; otherwise the
  // number is returned unchanged.
  expect(toCodePhone(phone)).toBe(expected);
});

test.each([
  ["13812345678", true],
  ["019812345678", true],
  ["12812345678", false],
  ["1381234567", false],
  ["138123456789", false],
])("%s is a mobile number: %s", (phone, expected) => {
  expect(isPhoneNum(phone)).toBe(expected);
});
