import { expect, test, vi } from "vitest";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeMainWindow } from "../../bridge/pageHelpers.ts";
import { toFrameSize } from "./frameSize.ts";

vi.mock("../../bridge/pageHelpers.ts");
vi.mock("./drawing.ts");

const workArea = { x: 0, y: 0, width: 1600, height: 900 };

/** The place and size of a window that was closed with these values. */
async function restored(saved: object | null): Promise<object> {
  const window = {};
  vi.stubGlobal("screen", { availWidth: workArea.width, availHeight: workArea.height });
  vi.mocked(ipcGetGlobalAttr).mockResolvedValue(saved as never);
  vi.mocked(ipcInvoke).mockImplementation((async (name: string, bounds: object) =>
    name === "get_screens" ? [{ workArea }] : Object.assign(window, bounds)) as never);
  vi.mocked(ipcInvokeMainWindow).mockImplementation(async (call) => {
    const name = typeof call === "string" ? call : Object.keys(call)[0];
    if (name === "center" || name === "maximize") Object.assign(window, { [name]: true });
    const [width, height] = (call as { setSize?: number[] }).setSize ?? [];
    if (width) Object.assign(window, { width, height });
  });
  await toFrameSize();
  return window;
}

const at = { x: 9, y: 9 };

test.each([
  ["the first time", null, { width: 1000, height: 710, center: true }],
  ["too narrow", { ...at, width: 950, height: 700 }, { ...at, width: 1000, height: 700 }],
  ["as small as may be", { ...at, width: 960, height: 680 }, { ...at, width: 960, height: 680 }],
  ["from a larger display", { ...at, width: 3000, height: 2000 }, { ...workArea, ...at }],
  ["maximised", { ...workArea, unmaximized: { ...workArea, ...at } }, { ...workArea, ...at, maximize: true }],
  ["maximised, by an older client", { ...workArea, ...at }, { width: 1000, height: 710, center: true, maximize: true }],
  ["as large as the screen, but moved aside", { ...workArea, x: 10 }, { ...workArea, x: 10 }],
])("the window opens with its last size: %s", async (_, saved, expected) => {
  expect(await restored(saved)).toEqual(expected);
});
