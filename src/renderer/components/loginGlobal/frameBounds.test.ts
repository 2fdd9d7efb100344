import { expect, test, vi } from "vitest";
import { ipcInvokeMainWindow, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { noteFrameBounds } from "./frameBounds.ts";

vi.mock("../../../bridge/pageHelpers.ts");

test("a frame that has not left the sign-in's size yet does not lose the place that it is going to", async () => {
  const chosen = { x: 280, y: 90, width: 1000, height: 710 };
  vi.mocked(ipcInvokeMainWindow).mockResolvedValueOnce(chosen);
  vi.mocked(ipcInvokeMainWindow).mockResolvedValueOnce({ x: 490, y: 190, width: 300, height: 420 });
  expect([await noteFrameBounds(), await noteFrameBounds()]).toEqual([chosen, undefined]);
  expect(vi.mocked(ipcSetGlobalAttr).mock.calls).toEqual([["homeWinBounds", chosen]]);
});
