import { ipcInvokeCurrentWindow, ipcInvokeSync, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import { inTime } from "../../../common/inTime.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { setDownloadState } from "../../lib/updateHelper.ts";
import { tellSessionOver } from "../../store/handOver.ts";
import { forgetStateAtReload } from "../../store/index.ts";
import { useCabora } from "../../store/modules/Cabora.ts";
import { useMessage } from "../../store/modules/Message.ts";

/** Removes all data of the person who signs out from this client. */
export async function clearLoginData(): Promise<void> {
  ipcInvokeSync("logoutUser");
  const message = useMessage();
  await inTime(message.clearAccountInfo());
  ipcSend("configMenuWithLoginState", false);
  ipcSend("clearTrayTooltipName");
  ipcSend("unread-message-update", "");
  await message.clearCurrUserAllStoreCache();
  useCabora().RESET_CABORA_STATE();
  $permission.resetData();
  tellSessionOver();
  setDownloadState(false);
  ipcSetGlobalAttr("copied", null); // the next person would paste the whole message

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
  history.replaceState(null, "", "#/login?action=logout");
  ipcInvokeCurrentWindow("reload");
  return new Promise(() => {});
}
