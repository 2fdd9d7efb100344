import { ipcInvoke, ipcInvokeSync } from "../../bridge/pageHelpers.ts";

/** Whether the desktop offers a file chooser of its own. Without one a page uses its file field. */
export function isAvailable(): boolean {
  return ipcInvokeSync("can_choose_files");
}

/** Absolute paths of the chosen files, or of one folder. Fails when the person changes their mind. */
export function selector(imagesOnly = false, directory = false): Promise<string[]> {
  return ipcInvoke("choose_files", imagesOnly, directory);
}
