import { expect, test, vi } from "vitest";
import { fromText, toText } from "./wire.ts";

const value = { frames: [Uint8Array.from([0, 127, 255]), new Uint8Array(0)], text: "汉\u2028😀", none: null };

test("bytes cross in both directions", () => {
  expect(fromText(toText(value))).toEqual(value);
  vi.stubGlobal("Buffer", undefined); // as in a page
  const text = toText(value);
  vi.unstubAllGlobals();
  expect(fromText(text)).toEqual(value);
});

test("a record that only looks like bytes loses no message", () => {
  const message = { sent: { $bytes: "汉" } };
  expect(fromText(toText(message))).toEqual(message);
});
