/*
 * Tests the menu logic without drawing anything: keys and pointer moves go straight into useMenu,
 * and the fake clock decides when a hover takes effect. Results are read from the chosen and left
 * mocks and from the chain of open menus, innermost first.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MenuEntry } from "../../../bridge/menu.ts";
import { useMenu } from "./useMenu.ts";

const item = (id: number, label: string, more: { enabled?: boolean; submenu?: MenuEntry[] } = {}): MenuEntry => ({
  kind: "item",
  id,
  label,
  enabled: true,
  ...more,
});
/**
 * Menu 0 is this list; the submenus of "More" and "Send" become menus 1 and 2. Hover and choose
 * use positions, not ids, so "Find" is entry 4.
 */
const entries: MenuEntry[] = [
  item(1, "Copy", { enabled: false }),
  item(2, "Forward"),
  { kind: "separator" },
  item(3, "More", { submenu: [item(4, "Quote"), item(5, "Star")] }),
  item(6, "Find"),
  item(7, "Send", { enabled: false, submenu: [item(8, "Now")] }),
];

const chosen = vi.fn();
const left = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
});
afterEach(() => vi.useRealTimers());

function openMenu() {
  const menu = useMenu({ chosen, left });
  menu.start(entries);
  return menu;
}

// The added Enter makes the highlighted item visible as a chosen id.
test.each([
  ["the first that can be chosen", ["ArrowDown"], 2],
  ["past a line, into the submenu", ["ArrowDown", "ArrowDown", "ArrowRight", "ArrowDown"], 5],
  ["from the end, past what is disabled", ["ArrowUp"], 6],
  ["around the end", ["End", "ArrowDown"], 2],
  ["the next with this letter", ["f", "F"], 6],
  ["out of the submenu again", ["m", "Enter", "Escape", "ArrowDown"], 6],
])("arrow keys highlight %s", (_, keys, id) => {
  const { press } = openMenu();
  for (const key of [...keys, "Enter"]) press(key);
  expect(chosen.mock.calls).toEqual([[id]]);
  expect(left).not.toHaveBeenCalled();
});

test("a submenu stays open while the pointer crosses other items or leaves the menu", () => {
  const { open, hover, rest } = openMenu();
  hover(0, 3);
  vi.advanceTimersByTime(200);
  expect(open.value).toEqual([1, 0]);
  hover(0, 4);
  // Shorter than the hover delay of 120 ms, so entering the submenu cancels the pending close.
  vi.advanceTimersByTime(50);
  hover(1, 0);
  vi.advanceTimersByTime(200);
  rest();
  vi.advanceTimersByTime(200);
  expect(open.value).toEqual([1, 0]);
  hover(0, 4);
  vi.advanceTimersByTime(200);
  expect(open.value).toEqual([0]);
});

test("a disabled item does nothing", () => {
  const { open, hover, choose } = openMenu();
  // "Copy" and "Send"; the latter must not open its submenu either.
  for (const entry of [0, 5]) {
    hover(0, entry);
    choose({ menu: 0, entry });
    vi.advanceTimersByTime(200);
  }
  expect(open.value).toEqual([0]);
  expect(chosen).not.toHaveBeenCalled();
});
