/*
 * Checks that the area left around holes comes out as horizontal bands, from top to bottom and
 * from left to right within a band.
 */
import { expect, test } from "vitest";
import { type Rectangle, without } from "./corners.ts";

const size = { width: 10, height: 6 };

// The middle hole covers rows 2 to 4, so the bands begin at 0, 2 and 4.
test.for<[what: string, holes: Rectangle[], left: Rectangle[]]>([
  ["nothing", [], [[0, 0, 10, 6]]],
  [
    "a hole in the middle",
    [[3, 2, 4, 2]],
    [
      [0, 0, 10, 2],
      [0, 2, 3, 2],
      [7, 2, 3, 2],
      [0, 4, 10, 2],
    ],
  ],
  [
    "holes that reach over the edge",
    [
      [-5, -5, 7, 7],
      [8, 4, 9, 9],
    ],
    [
      [2, 0, 8, 2],
      [0, 2, 10, 2],
      [0, 4, 8, 2],
    ],
  ],
  [
    "holes that lie over each other",
    [
      [1, 0, 4, 6],
      [3, 0, 4, 6],
      [4, 0, 1, 6],
    ],
    [
      [0, 0, 1, 6],
      [7, 0, 3, 6],
    ],
  ],
  ["everything", [[-1, -1, 20, 20]], []],
])("the window shape without %s", ([, holes, left]) => {
  expect(without(size, holes)).toEqual(left);
});
