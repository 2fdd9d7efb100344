import type { Bounds } from "../../../bridge/geometry.ts";
import { ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { SIGN_IN_SIZE } from "../../../common/layout.ts";
import { ownBounds } from "../panes/windowRoom.ts";

/**
 * Notes where the next frame opens, and around what other windows stand. The sign-in's size is nobody's choice, and
 * the window still has it for a moment after the frame has come.
 */
export async function noteFrameBounds(): Promise<Bounds | undefined> {
  const bounds = await ownBounds();
  if (bounds.width <= SIGN_IN_SIZE.width) return undefined;
  await ipcSetGlobalAttr("homeWinBounds", bounds);
  return bounds;
}
