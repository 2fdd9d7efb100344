/*
 * Checks how pictures are shrunk to the height limit and to the share of the column.
 */
import { expect, test } from "vitest";
import { pictureSize } from "./pictureSize.ts";

// A column of 800 leaves 0.7 * (800 - 40) = 532 for the width. 3000 x 500 would still be 1800 wide
// at a height of 300, so the width decides: 532 x 88.67.
test.each([
  ["small enough", [120, 90], 800, [120, 90]],
  ["too high", [4000, 3000], 800, [400, 300]],
  ["too wide", [1000, 250], 800, [532, 133]],
  ["too high, and then still too wide", [3000, 500], 800, [532, 88.67]],
  ["column not measured yet", [1000, 250], 0, [1000, 250]],
  ["unknown", [0, 0], 800, [300, 300]],
])("the size of a picture that is %s", (_, [width, height], columnWidth, [shownWidth, shownHeight]) => {
  const shown = pictureSize({ width, height }, columnWidth);
  expect(shown.width).toBeCloseTo(shownWidth!, 2);
  expect(shown.height).toBeCloseTo(shownHeight!, 2);
});
