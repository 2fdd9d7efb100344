import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Shell } from "../shell/types.ts";
import { type FakeWindow, fakeShell } from "./fakeShell.ts";
import { createMainWindow } from "./mainWindow.ts";
import { createMultiDisplayTool } from "./multiDisplayTool.ts";
import { createRequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

let window: FakeWindow;
let focus: (hasFocus: boolean) => void;

beforeEach(async () => {
  vi.useFakeTimers();
  const windows: FakeWindow[] = [];
  const shell: Shell = {
    ...fakeShell(windows),
    onFocusChange: (listener) => {
      focus = listener;
    },
  };
  const { createWindowWithBounds } = createMainWindow({
    shell,
    settings: { load: async () => ({}), setItem: async () => {} },
    table: createRequestTable(),
    bridge: { addonInvoke: vi.fn(), writeMainLog: () => {} },
    windows: { displays: createMultiDisplayTool(shell), closeProfileCard: () => {} },
    quitApp: () => {},
  });
  await createWindowWithBounds();
  window = windows[0]!;
});

afterEach(() => {
  sharedObject.mainWindow = undefined;
  vi.useRealTimers();
});

const times = (name: string, ...args: unknown[]) =>
  window.sent.filter((message) => JSON.stringify(message) === JSON.stringify([name, ...args])).length;

test("the page keeps the window's place once, when it has come to rest", () => {
  window.happen("resize");
  vi.advanceTimersByTime(900);
  window.happen("move");
  vi.advanceTimersByTime(1499);
  expect(times("saveMainBounds")).toBe(0);
  vi.advanceTimersByTime(10_000);
  expect(times("saveMainBounds")).toBe(1);
});

test.each([
  ["nobody uses it", () => {}, 1],
  ["a window gets the focus", () => focus(true), 0],
  ["it is shown", () => window.happen("show"), 0],
])("ten minutes without focus, and %s", (_, happens, inactive) => {
  focus(false);
  vi.advanceTimersByTime(599_999);
  expect(times("setAppStatus", false)).toBe(0);
  happens();
  vi.advanceTimersByTime(3_600_000);
  expect(times("setAppStatus", false)).toBe(inactive);
});
