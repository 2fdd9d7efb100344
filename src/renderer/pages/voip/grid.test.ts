/*
 * Checks gridFor with areas where width or height sets the limit.
 */
import { expect, test } from "vitest";
import { gridFor } from "./grid.ts";

const wide = { width: 1200, height: 500 };
const window = { width: 540, height: 540 };

// Five people in the wide area get 3 columns and 2 rows, and the side is the smaller of 1200 / 3
// and 500 / 2, so 250.
test.each([
  [1, window, [1, 1, 270]],
  [2, window, [1, 2, 270]],
  [4, window, [2, 2, 270]],
  [5, window, [2, 3, 180]],
  [5, wide, [2, 3, 250]],
  [7, window, [3, 3, 180]],
  [9, window, [3, 3, 180]],
  [10, window, [3, 4, 135]],
  [13, window, [4, 4, 135]],
  [16, window, [4, 4, 135]],
  [17, window, [4, 5, 108]],
])("the tiles of %i people in %o", (count, area, expected) => {
  const { rows, columns, side } = gridFor(count, area);
  expect([rows, columns, side]).toEqual(expected);
});
