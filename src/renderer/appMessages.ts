import type { WindowId } from "../bridge/ids.ts";
import { ipcOn, ipcSendMsgByWinId } from "../bridge/pageHelpers.ts";
import { $dialog } from "./components/dialog/dialog.ts";
import type { DialogOptions } from "./lib/appHelper.ts";
import { windowManager } from "./lib/windowManager.ts";
import { saveState } from "./store/index.ts";

const menuItems: Record<string, () => void> = {
  about: windowManager.showAboutWin,
  netSetting: windowManager.showNetworkSettingWin,
  setting: windowManager.showSettingWin,
  editProfile: windowManager.showNoticeWin,
};

/** What the host and other windows may ask of any page. */
export function hearAppMessages(): void {
  ipcOn("openMenuItemWin", (name: string) => menuItems[name]?.());
  ipcOn("saveStore", saveState);
  ipcOn("forceClose", (id?: WindowId) => {
    if (id) ipcSendMsgByWinId(id, "forceClose");
  });
  // A window too small for a dialog has it shown here.
  ipcOn("showDialog", (askerId: WindowId, options: DialogOptions) => {
    $dialog.show(options, (result) => ipcSendMsgByWinId(askerId, "onDialogResult", result));
  });
}
