import { ipcGetGlobalAttr, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type { HomeBounds } from "../../../bridge/sharedData.ts";
import { defaultValue, SIGN_IN_SIZE } from "../../../common/layout.ts";
import { ownBounds } from "../panes/windowRoom.ts";
import { ownWindow } from "../topBar/ownWindow.ts";

/**
 * Notes where the next frame opens, and around what other windows stand. The sign-in's size is nobody's choice, and
 * the window still has it for a moment after the frame has come.
 */
export async function noteFrameBounds(): Promise<HomeBounds | undefined> {
  const { isLarge } = ownWindow;
  const bounds: HomeBounds = await ownBounds();
  if (bounds.width <= SIGN_IN_SIZE.width) return undefined;
  if (isLarge) {
    const { unmaximized, ...last } = (await ipcGetGlobalAttr("homeWinBounds")) ?? {
      ...bounds,
      ...defaultValue.mainWinSize,
    };
    bounds.unmaximized = unmaximized ?? last;
  }
  await ipcSetGlobalAttr("homeWinBounds", bounds);
  return bounds;
}
