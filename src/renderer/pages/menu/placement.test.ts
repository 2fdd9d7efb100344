/*
 * Checks where placeMenus puts menus and submenus near the edges of a display that does not begin
 * at 0, 0.
 */
import { expect, test } from "vitest";
import { placeMenus } from "./placement.ts";

/**
 * Its right edge is at 1100 and its lower edge at 720.
 */
const area = { x: 100, y: 20, width: 1000, height: 700 };
const menu = { width: 150, height: 300 };

test.each([
  ["with room all around", { x: 500, y: 100 }, { x: 500, y: 100 }],
  ["near the right edge", { x: 1000, y: 100 }, { x: 850, y: 100 }],
  ["near the lower edge", { x: 500, y: 600 }, { x: 500, y: 300 }],
  ["on another display's panel", { x: 40, y: 0 }, { x: 100, y: 20 }],
])("the place of a menu %s", (_, at, corner) => {
  expect(placeMenus([menu], at, area)).toEqual([{ ...menu, ...corner }]);
});

test("a menu that is taller than the display begins at the top", () => {
  expect(placeMenus([{ width: 150, height: 900 }], { x: 500, y: 600 }, area)[0]).toMatchObject({ x: 500, y: 20 });
});

// The opener is at x 500, so its submenu starts at 500 + 150 - 2 = 648 and 100 + 100 - 4 = 196.
test.each([
  ["beside its item", { x: 500, y: 100 }, { x: 648, y: 196 }],
  ["on the left when the right is full", { x: 900, y: 100 }, { x: 752, y: 196 }],
  ["higher up when it would leave the display", { x: 500, y: 420 }, { x: 648, y: 420 }],
])("the place of a submenu %s", (_, at, corner) => {
  const [, submenu] = placeMenus([menu, { ...menu, opener: { menu: 0, top: 100 } }], at, area);
  expect(submenu).toEqual({ ...menu, ...corner });
});
