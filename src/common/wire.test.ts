/*
 * Sends values through `toText` and `fromText` and expects them back equal, bytes included.
 */
import { expect, test } from "vitest";
import { fromText, toText } from "./wire.ts";

const value = { frames: [Uint8Array.from([0, 127, 255]), new Uint8Array(0)], text: "汉\u2028😀", none: null };

test("binary data is sent together with other values", () => {
  expect(fromText(toText(value))).toEqual(value);
});

test("a record that only looks like encoded binary data arrives unchanged", () => {
  const message = { sent: { $bytes: "汉" } };
  // "汉" is not valid base64, so the record is kept instead of being turned into bytes.
  expect(fromText(toText(message))).toEqual(message);
});
