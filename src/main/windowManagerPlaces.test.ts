import { expect, test } from "vitest";
import { profileShowMode } from "../common/windowConfig.ts";
import { cardPosition, centredBounds, trayListBounds } from "./windowManagerPlaces.ts";

const display = { x: 0, y: 0, width: 1920, height: 1080 };

test.each([
  ["on the display", null, { width: 500, height: 300 }, { x: 710, y: 390 }],
  ["on the main window", { x: 101, y: 100, width: 960, height: 680 }, { width: 500, height: 300 }, { x: 331, y: 290 }],
  ["below panels", { x: 100, y: 1, width: 960, height: 680 }, { width: 500, height: 700 }, { x: 330, y: 32 }],
  ["larger than the display", null, { width: 2000, height: 1080 }, { x: -40, y: 32, width: 1920, height: 1040 }],
])("the place of a centred window: %s", (_, saved, size, expected) => {
  expect(centredBounds(size, { bounds: display, workArea: { ...display, height: 1040 } }, saved)).toEqual({
    ...size,
    ...expected,
  });
});

test.each([
  ["top left", { x: 0, y: 0 }, 2, { x: 24, y: 24, height: 180 }],
  ["bottom left", { x: 0, y: 1056 }, 7, { x: 24, y: 714, height: 342 }],
  ["top right", { x: 1800, y: 0 }, 7, { x: 1580, y: 24, height: 342 }],
  ["bottom right", { x: 1800, y: 1056 }, 2, { x: 1690, y: 876, height: 180 }],
])("the list of unread chats beside a tray icon at the %s", (_, at, conversations, expected) => {
  const icon = { ...at, width: 24, height: 24 };
  expect(trayListBounds(icon, conversations, display)).toEqual({ width: 220, ...expected });
});

test.each([
  ["at the click", "personal", 100, 300, { x: 400, y: 300 }],
  ["beside what was found", "chatListSearch", 100, 500, { x: 435, y: 490 }],
  ["beside the main window", "memberList", 100, 300, { x: 1065, y: 285 }],
  ["over it, where there is no room", "memberList", 900, 900, { x: 1540, y: 610 }],
] as const)("the place of a person's card %s", (_, mode, mainX, clickY, expected) => {
  const main = { x: mainX, y: 100, width: 960, height: 680 };
  const card = { width: 320, height: 400 };
  expect(cardPosition(profileShowMode[mode], { x: 400, y: clickY }, card, main, display)).toEqual(expected);
});
