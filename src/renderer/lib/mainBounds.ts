import type { Bounds } from "../../bridge/geometry.ts";
import { ipcInvokeMainWindow, ipcOn, ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import * as userSetting from "./userSetting.ts";

/** The host says when the main window has come to rest; its page remembers where. */
export function saveMainBoundsWhenAsked(): void {
  ipcOn("saveMainBounds", async () => {
    const { x, y, width, height } = (await ipcInvokeMainWindow("getBounds")) as Bounds;
    ipcSetGlobalAttr("homeWinBounds", { width, height, x, y });
    await userSetting.setWith("mainWinSize", { width, height, winX: x, winY: y }, true);
  });
}
