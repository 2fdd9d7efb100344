import type { Bounds } from "../../../bridge/geometry.ts";
import { ipcInvokeMainWindow, ipcInvokeSync, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { inTime } from "../../../common/inTime.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { setDownloadState } from "../../lib/updateHelper.ts";
import { tellSessionOver } from "../../store/handOver.ts";
import { useCabora } from "../../store/modules/Cabora.ts";
import { useMessage } from "../../store/modules/Message.ts";

/** Removes whatever the person who leaves has left in this client. */
export async function clearLoginData(): Promise<void> {
  ipcInvokeSync("logoutUser");
  const message = useMessage();
  await inTime(message.clearAccountInfo());
  ipcSend("configMenuWithLoginState", false);
  ipcSend("unread-message-update", "");
  await message.clearCurrUserAllStoreCache();
  useCabora().RESET_CABORA_STATE();
  $permission.resetData();
  tellSessionOver();
  setDownloadState(false);

  const { $dialog, dialog, dialogBox } = appHelper.getContext();
  $dialog.close();
  dialog.closeAll();
  dialogBox.hideAllWindow();
  await saveWindowBounds();
}

/** Where the next person's frame opens. */
async function saveWindowBounds(): Promise<void> {
  if (!(await appHelper.isEnteredHome())) return;
  const { x, y, width, height } = (await ipcInvokeMainWindow("getBounds")) as Bounds;
  await ipcSetGlobalAttr("homeWinBounds", { width, height, x, y });
}
