import type { WindowId } from "../bridge/ids.ts";
import { request } from "../bridge/ipcBridge.ts";
import { ipcOn, ipcSendMsgByWinId } from "../bridge/pageHelpers.ts";
import { showForOthers } from "./components/dialog/dialog.ts";
import { openUrl } from "./lib/links/clicks.ts";
import { windowManager } from "./lib/windowManager.ts";
import { saveState } from "./store/index.ts";

const menuItems: Record<string, () => void> = {
  about: windowManager.showAboutWin,
  netSetting: windowManager.showNetworkSettingWin,
  setting: windowManager.showSettingWin,
  editProfile: windowManager.showNoticeWin,
  helpAndResponse: openHelp,
};

/** What the host and other windows may ask of any page. */
export function hearAppMessages(): void {
  ipcOn("openMenuItemWin", (name: string) => menuItems[name]?.());
  ipcOn("saveStore", saveState);
  ipcOn("changeOnlineStatus", (status: number) => request("profile/changeOlineStatus", { status }));
  ipcOn("forceClose", (id?: WindowId) => {
    if (id) ipcSendMsgByWinId(id, "forceClose");
  });
  showForOthers();
}

async function openHelp(): Promise<void> {
  const { url } = await request("profile/HelpfeedbackUrl");
  if (url) openUrl(url);
}
