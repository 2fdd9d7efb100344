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
])("%s writes %j as %s", (platform, combination, shown) => {
  vi.stubGlobal("navigator", { platform });
  expect(getHotKeysDisplay(combination)).toBe(shown);
});

test.each([
  [{ key: "s", altKey: true, shiftKey: true }, "Shift+Alt+S"],
  [{ key: "ArrowUp", ctrlKey: true }, "Control+Up"],
  [{ key: "Process", ctrlKey: true }, "Control+Space"],
  [{ key: "Shift", shiftKey: true }, undefined],
  [{ key: "a" }, undefined],
])("%o is %s", (event, combination) => {
  expect(pressedHotKey(event as KeyboardEvent)).toBe(combination);
});

test("keys for the clipboard and for sending are taken, however they are written", () => {
  expect(["Ctrl+c", "cmd+Enter", "Shift+Control+Z"].every(isReservedHotKey)).toBe(true);
  expect(isReservedHotKey("Shift+Alt+C")).toBe(false);
  expect(formatHotKey("Alt+Meta+Control+Shift+x")).toBe("Meta+Control+Shift+Alt+X");
});
