/*
 * Checks which lists of remote pointer, wheel and key operations are accepted for a picture of a
 * given size. One good list passes; each refused case breaks a single rule, mostly by changing one
 * field of a valid operation.
 */
import { expect, test } from "vitest";
import { areOperations } from "./remoteOperations.ts";

const picture = { width: 800, height: 600 };
/**
 * The last pixel of the picture: places count from 0, so 799 is accepted at a width of 800 and 800
 * is refused.
 */
const click = { opType: 0, mouseOp: 2, xPos: 799, yPos: 599 };
const turn = { opType: 0, mouseOp: 1, xPos: 0, yPos: 0, wheelData: -0.5 };
const key = { opType: 1, keyOp: 0, keyCode: 65 };

test("pointer, wheel and key operations of pages are accepted", () => {
  expect(areOperations([click, turn, key], picture)).toBe(true);
});

// The third entry replaces the size of the picture. Cases without it use `picture`, so that their
// operations alone are the reason for the refusal.
test.each<[string, unknown, unknown?]>([
  ["a list without end", Array(100_000).fill(key)],
  ["no list", { length: 1, 0: key }],
  ["nothing in it", [null]],
  ["one bad among good ones", [click, { ...key, keyCode: "65" }]],
  ["a key that no keyboard has", [{ ...key, keyCode: 256 }]],
  ["a key neither down nor up", [{ ...key, keyOp: 2 }]],
  ["an unknown button", [{ ...click, mouseOp: 8 }]],
  ["a place beside the picture", [{ ...click, xPos: 800 }]],
  ["half a pixel", [{ ...click, yPos: 0.5 }]],
  ["a wheel that was not turned", [{ ...turn, wheelData: undefined }]],
  ["a wheel without end", [{ ...turn, wheelData: 1e9 }]],
  ["neither pointer nor key", [{ opType: 2 }]],
  ["no picture", [key], "none"],
  ["a picture of no size", [key], { width: 0, height: 0 }],
])("refused operations: %s", (_, operations, size = picture) => {
  expect(areOperations(operations, size)).toBe(false);
});
