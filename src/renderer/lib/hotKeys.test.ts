import { afterEach, expect, test, vi } from "vitest";
import { formatHotKey, getHotKeysDisplay, isReservedHotKey, pressedHotKey } from "./hotKeys.ts";

vi.mock("../../bridge/ipcBridge.ts");
afterEach(() => vi.unstubAllGlobals());

test.each([
  ["Linux", "control+option+A", "Ctrl+Alt+A"],
  ["Linux", "Alt+Shift+a", "Shift+Alt+A"],
  ["Linux", "", "无"],
  ["MacIntel", "Shift+Alt+A", "⇧⌥A"],
  ["MacIntel", "", "无"],
])("on %s, %j is shown as %s", (platform, combination, shown) => {
  vi.stubGlobal("navigator", { platform });
  expect(getHotKeysDisplay(combination)).toBe(shown);
});

test.each([
  [{ key: "s", altKey: true, shiftKey: true }, "Shift+Alt+S"],
  [{ key: "ArrowUp", ctrlKey: true }, "Control+Up"],
  [{ key: "Process", ctrlKey: true }, "Control+Space"],
  [{ key: "Shift", shiftKey: true }, undefined],
  [{ key: "a" }, undefined],
  [{ key: "ф", keyCode: 65, altKey: true }, "Alt+A"],
  [{ key: "é", keyCode: 50, altKey: true }, "Alt+é"],
])("pressing %o means the shortcut %s", (event, combination) => {
  expect(pressedHotKey(event as KeyboardEvent)).toBe(combination);
});

test("common keys for writing and editing cannot become shortcuts, in whatever notation", () => {
  const taken = [
    "Ctrl+c",
    "cmd+Enter",
    "Shift+Control+Z",
    "ctrl+q",
    "Ctrl+,",
    "Alt+Home",
    "Shift+a",
    "Shift++",
    "Shift+ ",
  ];
  expect(taken.filter((keys) => !isReservedHotKey(keys))).toEqual([]);
  expect(["Shift+Alt+C", "Alt+Q", "Alt+S", "Shift+F9", "Shift+Home", ""].filter(isReservedHotKey)).toEqual([]);
  expect(formatHotKey("Alt+Meta+Control+Shift+x")).toBe("Meta+Control+Shift+Alt+X");
});
