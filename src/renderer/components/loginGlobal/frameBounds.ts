import { ipcGetGlobalAttr, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type { HomeBounds } from "../../../bridge/sharedData.ts";
import { defaultValue, SIGN_IN_SIZE } from "../../../common/layout.ts";
import { ownBounds } from "../panes/windowWidth.ts";
import { ownWindow } from "../topBar/ownWindow.ts";

/**
 * Stores the bounds of the main window for the next start and for placing other windows. Not for the size of the
 * sign-in page, which the window still has shortly after the frame is shown.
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
