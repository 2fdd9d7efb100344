import { ipcInvokeCurrentWindow, ipcInvokeSync, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import { inTime } from "../../../common/inTime.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { setDownloadState } from "../../lib/updateHelper.ts";
import { tellSessionOver } from "../../store/handOver.ts";
import { forgetStateAtReload } from "../../store/index.ts";
import { useMessage } from "../../store/modules/Message.ts";

/**
 * Removes what the host, the engine and other windows know of the person who signs out. This page itself is loaded anew
 * afterwards.
 */
export async function clearLoginData(): Promise<void> {
  ipcInvokeSync("logoutUser");
  ipcSend("configMenuWithLoginState", false);
  ipcSend("clearTrayTooltipName");
  ipcSend("unread-message-update", "");
  ipcSetGlobalAttr("permission.authing", 0);
  ipcSetGlobalAttr("copied", null); // the next person would paste the whole message
  setDownloadState(false);
  await inTime(useMessage().clearAccountInfo());

  // They would be seen until the next page is drawn.
  const { $dialog, dialog, dialogBox } = appHelper.getContext();
  $dialog.close();
  dialog.closeAll();
  dialogBox.hideAllWindow();
}

const LAST_END = "sessionEnd";

export type SessionEnd = Pushes["profile/logoutOkEnd"];

/** Has the next page say why the session has ended. */
export function explainAfterReload(end: SessionEnd): void {
  sessionStorage.setItem(LAST_END, JSON.stringify(end));
}

export function endBeforeReload(): SessionEnd | undefined {
  const kept = sessionStorage.getItem(LAST_END);
  sessionStorage.removeItem(LAST_END);
  return kept ? JSON.parse(kept) : undefined;
}

/**
 * Loads the page again with the sign-in, as at a start. So nothing that any part of it remembers, shows or waits for
 * outlasts the session. Never resolves, because the page ends.
 */
export function beginAnew(): Promise<never> {
  forgetStateAtReload();
  tellSessionOver();
  history.replaceState(null, "", "#/login?action=logout");
  ipcInvokeCurrentWindow("reload");
  return new Promise(() => {});
}
