import { ipcInvokeSync, ipcSend } from "../../../bridge/pageHelpers.ts";
import { inTime } from "../../../common/inTime.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { setDownloadState } from "../../lib/updateHelper.ts";
import { tellSessionOver } from "../../store/handOver.ts";
import { useCabora } from "../../store/modules/Cabora.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { forgetWidening } from "../panes/windowWidth.ts";
import { noteFrameBounds } from "./frameBounds.ts";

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

  const { $dialog, dialog, dialogBox } = appHelper.getContext();
  $dialog.close();
  dialog.closeAll();
  dialogBox.hideAllWindow();
  if (await appHelper.isEnteredHome()) await noteFrameBounds();
  forgetWidening();
}
