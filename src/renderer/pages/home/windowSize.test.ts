import { expect, test, vi } from "vitest";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";
import { isWin32 } from "../../lib/platform.ts";
import { initWindowSize } from "./windowSize.ts";

vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../../lib/platform.ts");

const workArea = { x: 0, y: 0, width: 1600, height: 900 };

/** What becomes of a window that was left like this. */
async function restored(saved: object | undefined, isWindows: boolean): Promise<object> {
  const window = {};
  vi.stubGlobal("screen", { availWidth: workArea.width, availHeight: workArea.height });
  vi.mocked(isWin32).mockReturnValue(isWindows);
  vi.mocked(ipcGetGlobalAttr).mockResolvedValue(saved as never);
  vi.mocked(ipcInvoke).mockImplementation((async (name: string, bounds: object) =>
    name === "get_screens" ? [{ workArea }] : Object.assign(window, bounds)) as never);
  vi.mocked(ipcInvokeMainWindow).mockImplementation(async (call) => {
    const name = typeof call === "string" ? call : Object.keys(call)[0];
    if (name === "center" || name === "maximize") Object.assign(window, { [name]: true });
    const [width, height] = (call as { setSize?: number[] }).setSize ?? [];
    if (width) Object.assign(window, { width, height });
  });
  await initWindowSize();
  return window;
}

const at = { x: 9, y: 9 };

test.each([
  ["the first time", undefined, false, { width: 1000, height: 710, center: true }],
  ["too narrow", { ...at, width: 950, height: 700 }, false, { ...at, width: 1000, height: 700 }],
  ["as small as may be", { ...at, width: 960, height: 680 }, false, { ...at, width: 960, height: 680 }],
  ["from a larger display", { ...at, width: 3000, height: 2000 }, false, { ...workArea, ...at }],
  ["filling a Windows desktop", { ...workArea, ...at }, true, { ...workArea, ...at, maximize: true }],
  ["moved aside there", { ...workArea, x: 10 }, true, { ...workArea, x: 10 }],
])("the window opens as it was left: %s", async (_, saved, isWindows, expected) => {
  expect(await restored(saved, isWindows)).toEqual(expected);
});
