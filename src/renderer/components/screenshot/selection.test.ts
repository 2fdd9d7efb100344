import { expect, test } from "vitest";
import { handleAt, moved, placeOptions, placeToolbar, resized } from "./selection.ts";

const screen = { width: 1920, height: 1080 };
const selection = { x: 600, y: 200, width: 300, height: 100 };

test.each([
  ["below it, level with its right edge", selection, { x: 462, y: 307 }],
  ["level with its left edge when that is close to the screen's", { ...selection, x: 100 }, { x: 100, y: 307 }],
  ["inside it when there is no room below", { ...selection, y: 950 }, { x: 462, y: 1008 }],
])("the toolbar of a selection is placed %s", (_, bounds, place) => {
  expect(placeToolbar(bounds, 1, screen)).toEqual(place);
});

test("a tool's options are shown above the toolbar when there is no room below", () => {
  expect(placeOptions({ x: 0, y: 1000 }, screen)).toEqual({ y: 1040, isBelow: true });
  expect(placeOptions({ x: 0, y: 1001 }, screen)).toEqual({ y: 953, isBelow: false });
});

test("a selection stays inside the screen, and is mirrored when dragged beyond its other side", () => {
  expect(moved(selection, { x: 2000, y: -400 }, screen)).toEqual({ ...selection, x: 1620, y: 0 });
  expect(resized(selection, { x: -1, y: 0 }, { x: 350, y: 9 }, screen)).toEqual({ ...selection, x: 900, width: 50 });
  expect(resized(selection, { x: 1, y: 1 }, { x: 5000, y: 10 }, screen)).toEqual({
    ...selection,
    width: 1320,
    height: 110,
  });
});

test("if handles overlap, the last one is used", () => {
  expect(handleAt({ x: 5, y: 5 }, { x: 0, y: 0, width: 10, height: 10 })).toEqual({ x: 1, y: 1 });
  expect(handleAt({ x: 607, y: 200 }, selection)).toBeUndefined();
});
