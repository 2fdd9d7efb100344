import { ipcInvoke, ipcInvokeSync } from "../../bridge/pageHelpers.ts";

/** Whether the desktop has a file chooser. Otherwise the page uses its own file field. */
export function isAvailable(): boolean {
  return ipcInvokeSync("can_choose_files");
}

/** Absolute paths of the chosen files, or of one folder. Rejects when the person cancels. */
export function selector(imagesOnly = false, directory = false): Promise<string[]> {
  return ipcInvoke("choose_files", imagesOnly, directory);
}
