import { expect, test } from "vitest";
import { cellAfter } from "./gridKeys.ts";

/** Pictures of two days: two in the first row, three and one in the rows below. */
const cells = [
  [0, 40],
  [128, 40],
  [0, 208],
  [128, 208],
  [256, 208],
  [0, 336],
].map(([left = 0, top = 0]) => ({ left, top }));

test.each([
  ["ArrowRight", 1, 2],
  ["ArrowRight", 5, 5],
  ["ArrowLeft", 0, 0],
  ["ArrowDown", 1, 3],
  ["ArrowDown", 4, 5],
  ["ArrowDown", 5, 5],
  ["ArrowUp", 4, 1],
  ["ArrowUp", 5, 2],
  ["ArrowUp", 1, 1],
  ["ArrowDown", -1, 0],
  ["End", 0, 5],
  ["Home", 4, 0],
  ["a", 0, undefined],
])("in a grid, the key %s leads from cell %i to %s", (key, at, wanted) => {
  expect(cellAfter(key, at, cells)).toBe(wanted);
});
