/*
 * Checks window sizes for pictures of different shapes on one display.
 */
import { expect, test } from "vitest";
import { getImgWindowSize } from "./pictureWindow.ts";

const display = { width: 1920, height: 1080 };

// The large picture is scaled to the 784 pixels of free height, so its width is 1045; the bars add
// 96, which makes 880.
test.each([
  ["small", [100, 100], [300, 496]],
  ["in its own size", [800, 600], [800, 696]],
  ["large", [4000, 3000], [1045, 880]],
  ["wide", [4000, 100], [1800, 496]],
  ["high", [100, 3000], [300, 880]],
])("the size of the window for a picture: %s", (_, [width = 0, height = 0], [shownWidth, shownHeight]) => {
  expect(getImgWindowSize({ width, height }, display)).toEqual({ width: shownWidth, height: shownHeight });
});
