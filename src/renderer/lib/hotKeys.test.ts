import { afterEach, expect, test, vi } from "vitest";
import { getHotKeysDisplay } from "./hotKeys.ts";

vi.mock("../../bridge/ipcBridge.ts");
afterEach(() => vi.unstubAllGlobals());

test.each([
  ["Linux", "control+option+A", "Ctrl+Alt+A"],
  ["Linux", "", "无"],
  ["MacIntel", "Ctrl+Shift+A", "(⌃⇧A)"],
  ["MacIntel", "", "(无)"],
])("%s writes %j as %s", (platform, combination, shown) => {
  vi.stubGlobal("navigator", { platform });
  expect(getHotKeysDisplay(combination)).toBe(shown);
});
