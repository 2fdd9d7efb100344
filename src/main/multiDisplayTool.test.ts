import { expect, test } from "vitest";
import { fakeDisplay, fakeShell, fakeWindow } from "./fakeShell.ts";
import { createMultiDisplayTool, toDisplayCoordinates } from "./multiDisplayTool.ts";

const first = fakeDisplay();
const second = { ...fakeDisplay({ x: 1920, width: 1280, height: 1024 }), id: 2 };

test.each([
  ["to the right", { x: 1920, y: 0 }, { x: 2020, y: 100 }, { x: 2120, y: 200 }],
  ["to the left", { x: -1920, y: 0 }, { x: -100, y: 100 }, { x: -200, y: 200 }],
  ["above", { x: 0, y: -1080 }, { x: 100, y: -50 }, { x: 200, y: -100 }],
  ["below", { x: 0, y: 1080 }, { x: 100, y: 1130 }, { x: 200, y: 1180 }],
  ["apart", { x: 3000, y: 0 }, { x: 3100, y: 100 }, { x: 3100, y: 100 }],
])("a point on a display with twice the scale, %s", (_, at, point, reached) => {
  expect(toDisplayCoordinates(point, first, fakeDisplay(at, 2))).toEqual(reached);
});

test.each([
  ["as they were", { x: 100, y: 100 }, { x: 100, y: 100 }],
  ["with ten pixels to take hold of", { x: 1910, y: 100 }, { x: 1910, y: 100 }],
  ["with nine", { x: 1911, y: 100 }, { x: 960, y: 100 }],
  ["on a display that is gone", { x: 2500, y: 200 }, { x: 960, y: 200 }],
  ["far above", { x: 100, y: -700 }, { x: 100, y: 0 }],
  ["without a place", {}, {}],
])("restoring stored bounds, %s", (_, saved, shown) => {
  const size = { width: 960, height: 680 };
  const { getVisibleBounds } = createMultiDisplayTool(fakeShell([], [first]));
  expect(getVisibleBounds({ ...size, ...saved })).toEqual({ ...size, ...shown });
});

test("a window that must be fully visible moves to the display that shows most of it", () => {
  const window = fakeWindow(1);
  const { setBoundsOnMultDisplays, setPositionOnMultDisplays } = createMultiDisplayTool(fakeShell([], [first, second]));
  setBoundsOnMultDisplays(window, { x: 2900.4, y: 900, width: 600, height: 400 }, { insideScreen: true });
  expect(window.getBounds()).toEqual({ x: 2600, y: 624, width: 600, height: 400 });
  setPositionOnMultDisplays(window, 1800, -20, { insideScreen: true });
  expect(window.getBounds()).toEqual({ x: 1920, y: 0, width: 600, height: 400 });
});

test.each([
  ["a main window on a small display", { width: 1000, height: 580 }, [960, 590]],
  ["one at sign-in", { width: 300, height: 420 }, undefined],
])("the smallest size after a display has changed: %s", (_, size, smallest) => {
  const shell = fakeShell([], [fakeDisplay({ width: 1024, height: 600 })]);
  let change = () => {};
  shell.onDisplaysChange = (listener) => {
    change = listener;
  };
  const window = fakeWindow(1);
  window.setBounds(size);
  let set: number[] | undefined;
  window.setMinimumSize = (...given) => {
    set = given;
  };
  createMultiDisplayTool(shell).onScaleFactor(window);
  change();
  expect(set).toEqual(smallest);
});
