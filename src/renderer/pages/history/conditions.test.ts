import { expect, test } from "vitest";
import { piecesOf, startOf, type TimeRange, textOf } from "./conditions.ts";

test.each([
  ["a,b c", ["a,b", "c"]],
  ["a，b；c", ["a，b", "c"]],
  ["a,,b", ["a", "b"]],
  ["a b a", ["a", "b"]],
  [" ; ", []],
])("%s is split into words, and these result in the same text again", (text, words) => {
  expect(piecesOf(text)).toEqual(words);
  expect(piecesOf(textOf(words))).toEqual(words);
});

test("a word that contains a space stays one word", () => {
  expect(piecesOf(textOf(["a b"]))).toEqual(["a b"]);
  expect(piecesOf(textOf(["a b", "c"]))).toEqual(["a b", "c"]);
});

test.each<[TimeRange, string, string]>([
  ["最近一周", "2026-01-03T10:20:30", "2025-12-27T10:20:30"],
  ["最近一个月", "2026-03-31T23:59:59", "2026-03-03T23:59:59"],
  ["最近三个月", "2026-02-01T00:10:00", "2025-11-01T00:10:00"],
])("%s is counted back from now", (range, now, start) => {
  expect(startOf(range, Date.parse(now))).toBe(Date.parse(start) / 1000);
});
