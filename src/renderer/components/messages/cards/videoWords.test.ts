/*
 * Checks the text for a video's length and the size of its preview.
 */
import { expect, test } from "vitest";
import { durationOf, videoSize } from "./videoWords.ts";

// 3725 seconds are 1 hour, 2 minutes and 5 seconds. The hours appear only when they are not 0.
test.each([
  [undefined, "00:00"],
  [5, "00:05"],
  [59, "00:59"],
  [60, "01:00"],
  [75, "01:15"],
  [3600, "1:00:00"],
  [3725, "1:02:05"],
])("%s seconds are shown as %s", (seconds, text) => {
  expect(durationOf(seconds)).toBe(text);
});

// Without `videoWidth` and `videoHeight` the item's 300 x 300 is ignored. Histories take 0.9 of
// the size: 150 x 86 becomes 135 x 77.4.
test("a video has the size that its sender has given, or the default one", () => {
  const told = { videoWidth: 640, videoHeight: 360, msgItemWidth: 300, msgItemHeight: 168 };
  expect(videoSize(told)).toEqual({ width: 300, height: 168 });
  expect(videoSize({ msgItemWidth: 300, msgItemHeight: 300 })).toEqual({ width: 150, height: 86 });
  expect(videoSize({}, true)).toEqual({ width: 135, height: 77.4 });
});
