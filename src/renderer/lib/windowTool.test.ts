import { beforeEach, expect, test, vi } from "vitest";
import type { Bounds } from "../../bridge/geometry.ts";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../bridge/pageHelpers.ts";
import * as windowTool from "./windowTool.ts";

let stored: Record<string, unknown>;

vi.mock("./userSetting.ts", () => ({
  getWith: async (key: string) => stored[key],
  setWith: async (key: string, value: unknown) => void Object.assign(stored, { [key]: value }),
  getItem: async (key: string) => stored[`own ${key}`],
  setItem: async (key: string, value: unknown) => void Object.assign(stored, { [`own ${key}`]: value }),
}));

beforeEach(() => {
  stored = {};
});

test("a pane has its default size until one is stored, which then stays until the page is closed", async () => {
  expect(await windowTool.getValue("homeChat")).toBe(250);
  stored.homeChat = 300;
  expect(windowTool.getValueFromCache("homeChat")).toBe(250);
  expect(await windowTool.getValue("homeChat")).toBe(300);
  stored.homeChat = 400;
  expect(await windowTool.getValue("homeChat")).toBe(300);
  await windowTool.saveLayoutSize("homeChat", 350);
  expect([stored.homeChat, windowTool.getValueFromCache("homeChat")]).toEqual([350, 350]);
});

test("a size saved while the old one is being read is kept", async () => {
  stored.homeEditor = 200;
  const reading = windowTool.getValue("homeEditor");
  windowTool.saveLayoutSize(windowTool.resizeViewType.workbenchEditor, 320);
  expect(await reading).toBe(320);
  expect(await windowTool.getValue("homeEditor")).toBe(320);
});

test("bounds are stored in the form that all windows read, and never those of a closed window", async () => {
  const bounds = { x: 1, y: 2, width: 3, height: 4 };
  expect(await windowTool.getWinBounds("browserWinSize")).toEqual({});
  for (const given of [bounds, undefined]) {
    await windowTool.saveWinBounds("mainWinSize", given);
    await windowTool.setWinBounds("browserWinSize", given);
  }
  expect(stored.mainWinSize).toEqual({ winX: 1, winY: 2, width: 3, height: 4, isMaximized: false });
  expect(await windowTool.getWinBounds("browserWinSize")).toEqual(bounds);
});

test.each<[string, Bounds | undefined, Bounds | undefined]>([
  ["in a larger window", { x: 100, y: 50, width: 800, height: 601 }, { x: 300, y: 200, width: 400, height: 300 }],
  ["in a smaller one", { x: 100, y: 50, width: 300, height: 200 }, { x: 100, y: 50, width: 400, height: 300 }],
  ["beyond the left edge", { x: -500, y: 0, width: 800, height: 600 }, { x: 0, y: 150, width: 400, height: 300 }],
  ["in one that has gone", undefined, undefined],
])("a dialog centred %s", async (_, base, expected) => {
  installPageHelpers(openMemoryChannel({ request: () => base }));
  expect(await windowTool.buildBoundsOnBase(7, 400, 300)).toEqual(expected);
});
