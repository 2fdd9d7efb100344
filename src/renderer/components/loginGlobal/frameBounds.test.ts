/*
 * Checks which bounds `noteFrameBounds` stores, with the shared attribute replaced by a variable
 * that its mocked getter and setter use. Each call of `note` sets the window's state and bounds
 * first.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Bounds } from "../../../bridge/geometry.ts";
import { ipcGetGlobalAttr, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { ownBounds } from "../panes/windowWidth.ts";
import { ownWindow } from "../topBar/ownWindow.ts";
import { noteFrameBounds } from "./frameBounds.ts";

vi.mock("../../../bridge/pageHelpers.ts");
vi.mock("../panes/windowWidth.ts", () => ({ ownBounds: vi.fn() }));

const chosen = { x: 280, y: 90, width: 1000, height: 710 };
const screen = { x: 0, y: 0, width: 1920, height: 1080 };
/**
 * Stands for the stored attribute; null means that nothing was stored yet.
 */
let known: unknown;

beforeEach(() => {
  known = null;
  vi.mocked(ipcGetGlobalAttr).mockImplementation(async () => known as never);
  vi.mocked(ipcSetGlobalAttr).mockImplementation(async (_, value) => {
    known = value;
  });
});

function note(bounds: Bounds, isLarge = false) {
  ownWindow.isLarge = isLarge;
  // Applies to one call only, so each note brings its own bounds.
  vi.mocked(ownBounds).mockResolvedValueOnce(bounds);
  return noteFrameBounds();
}

test("while the window still has the size of the sign-in, its bounds are not stored", async () => {
  expect(await note(chosen)).toEqual(chosen);
  expect(await note({ x: 490, y: 190, width: 300, height: 420 })).toBeUndefined();
  expect(known).toEqual(chosen);
});

test("a maximised window stores its former bounds", async () => {
  await note(chosen);
  // The second round finds the screen's bounds stored and must keep the `unmaximized` inside them,
  // not take 1920 by 1080 as the former size.
  for (let times = 0; times < 2; times++) {
    expect(await note(screen, true)).toEqual({ ...screen, unmaximized: chosen });
  }
  expect(await note(chosen)).toEqual(chosen);
});
