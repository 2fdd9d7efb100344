import { ipcCloseCurrentWindow, ipcGetCurrentWinId, ipcSend } from "../../../bridge/pageHelpers.ts";

/**
 * Closes a window that has rung, unless the next call is shown in it by then. It gives up its place first: later calls
 * get another window, and one that was sent to this window arrives before the host's answer.
 */
export async function closeRinging(isStillShown: () => boolean): Promise<void> {
  ipcSend("retireWindow");
  await ipcGetCurrentWinId();
  if (isStillShown()) ipcCloseCurrentWindow();
}
