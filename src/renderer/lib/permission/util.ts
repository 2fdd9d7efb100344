import type { DialogOptions, DialogResult } from "../../../bridge/dialog.ts";
import type { Size } from "../../../bridge/geometry.ts";
import type { WindowId } from "../../../bridge/ids.ts";
import { ipcInvokeCurrentWindow, ipcInvokeWindow } from "../../../bridge/pageHelpers.ts";
import { appHelper, toast } from "../appHelper.ts";
import { t } from "../translator.ts";

/** The first version of the server with the cloud service. */
const CLOUD_SERVER = "2.5.20000";
const SMALLEST_FOR_DIALOG: Size = { width: 500, height: 300 };

/**
 * Shows a dialog in the given window, or in this one when that is closed. If the window is too small, the dialog window
 * is used.
 */
export async function showPermissionDialog(
  options: DialogOptions,
  callback?: (result: DialogResult) => void,
  windowId?: WindowId,
): Promise<void> {
  const { dialog, dialogBox } = appHelper.getContext();
  const shown: DialogOptions = { type: "info", ...options, title: options.title || t("提示"), partMount: true };
  const there = windowId && (await ipcInvokeWindow(windowId, "getBounds"));
  const { width, height } = there || (await ipcInvokeCurrentWindow("getBounds"));
  if (width < SMALLEST_FOR_DIALOG.width || height < SMALLEST_FOR_DIALOG.height) dialogBox.show(shown, callback);
  else dialog.show(shown, callback, there && windowId);
}

export function showPermissionToast(tips: string): void {
  if (tips) toast(tips);
}

/** Whether a version, written in numbers and dots, is at least the other one. */
export function compareVersion(version: string, least = CLOUD_SERVER): boolean {
  if (!version || !least) return false;
  const [have, need] = [version, least].map((text) => text.split(".").map((part) => Number.parseInt(part, 10)));
  for (const [place, wanted] of need!.entries()) {
    const part = have![place];
    if (part === undefined) return false;
    if (part !== wanted) return part > wanted;
  }
  return true;
}
