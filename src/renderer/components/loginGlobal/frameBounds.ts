import type { Bounds } from "../../../bridge/geometry.ts";
import { ipcInvokeMainWindow, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { SIGN_IN_SIZE } from "../../../common/layout.ts";

/**
 * Notes where the next frame opens, and around what other windows stand. The sign-in's size is nobody's choice, and
 * the window still has it for a moment after the frame has come.
 */
export async function noteFrameBounds(): Promise<Bounds | undefined> {
  const { x, y, width, height } = (await ipcInvokeMainWindow("getBounds")) as Bounds;
  if (width <= SIGN_IN_SIZE.width) return undefined;
  const bounds = { x, y, width, height };
  await ipcSetGlobalAttr("homeWinBounds", bounds);
  return bounds;
}
