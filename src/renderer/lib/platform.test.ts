/*
 * Puts fakes in place of the browser's globals and of the synchronous call to the host, then
 * checks which platform is recognised, which picture density is chosen and what becomes of a
 * failing call.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ipcInvokeSync } from "../../bridge/pageHelpers.ts";
import { error } from "./log.ts";
import { getDPI, isGalaxyKylinOs, isMac, isUos, isWin32 } from "./platform.ts";

vi.mock("../../bridge/pageHelpers.ts", () => ({ ipcInvokeSync: vi.fn() }));
vi.mock("./log.ts", () => ({ error: vi.fn() }));

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["MacIntel", [isMac]],
  ["Win32", [isWin32]],
  ["Linux aarch64", []],
])("the platform of %s", (platform, expected) => {
  vi.stubGlobal("navigator", { platform });
  expect([isMac, isWin32].filter((isIt) => isIt())).toEqual(expected);
});

// Only the exact ratios 1.5 and 2 have pictures of their own; 1.25 and 3 both fall back to "1".
test.each([
  [1.25, "1"],
  [1.5, "1.5"],
  [2, "2"],
  [3, "1"],
])("the resolution of pictures for a display of ratio %s", (ratio, expected) => {
  vi.stubGlobal("devicePixelRatio", ratio);
  expect(getDPI()).toBe(expected);
});

test("a missing answer of the host is logged", () => {
  vi.mocked(ipcInvokeSync).mockReturnValueOnce("ukui");
  expect(isGalaxyKylinOs()).toBe(true);
  // The single answer above is used up, so this call throws.
  vi.mocked(ipcInvokeSync).mockImplementation(() => {
    throw new Error("gone");
  });
  expect(isUos()).toBe(false);
  expect(error).toHaveBeenCalledExactlyOnceWith("gone");
});
