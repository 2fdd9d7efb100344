/*
 * Checks how wide the list may be dragged and how it shrinks with the window.
 */
import { expect, test } from "vitest";
import { listInNarrowerWindow, widestList } from "./sizes.ts";

// 340 + 0.2 * (1400 - 960) = 428, while 900 is below 960 and adds nothing.
test.each([
  [900, 340],
  [1400, 428],
])("on a page of %i the list can be dragged to %i", (page, widest) => {
  expect(widestList(page)).toBe(widest);
});

// 0.26 * 1100 = 286 narrows 300, but 0.26 * 1400 = 364 leaves it.
test.each([
  ["gives way", 300, 1100, 286],
  ["fits already", 300, 1400, 300],
  ["smallest window", 300, 960, 250],
  ["stored too narrow", 100, 1400, 250],
])("the list in a narrower window: %s", (_, list, window, width) => {
  expect(listInNarrowerWindow(list, window)).toBe(width);
});
