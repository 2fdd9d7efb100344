import { loadRouteLocation, type Router } from "vue-router";
import type { UserId } from "../../../bridge/ids.ts";
import { ipcInvoke, ipcInvokeCurrentWindow } from "../../../bridge/pageHelpers.ts";
import { UserQuerySource } from "../../../common/codes/user.ts";
import * as kvtool from "../../lib/kvtool.ts";
import { getLastUserId, setLastUser } from "../../lib/userSettingService.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";
import { useWorkbench } from "../../store/modules/Workbench.ts";
import { useWakeupManeger } from "../../store/modules/wakeupManeger.ts";

const FRAME = "/home/message";

/** Leads a person who has signed in to the home frame. False when the engine has no record of them. */
export async function enterHome(router: Router, userId: UserId): Promise<boolean> {
  const frame = loadRouteLocation(router.resolve(FRAME));
  const store = useUser();
  const user = await store.getUser({
    userId,
    isForceIpcGet: true,
    isQueryUserInfo: true,
    needDeparts: true,
    source: UserQuerySource.kLOGIN,
  });
  if (!user) return false;

  const lastUserId = await getLastUserId();
  if (lastUserId && lastUserId !== user.userId) await forgetLastUser();
  useMessage().RESET_CONVERSATION_HISTORY_STATE();
  await setLastUser(user);
  store.setCurrUserInfo(user);
  useMessage().fetchAllNewApps();
  reportPresence();

  await frame; // no longer without a window than it takes to draw
  document.getElementById("app")?.classList.add("disable-border");
  await ipcInvokeCurrentWindow("hide"); // the frame gives it its size and shows it again
  performance.mark("FP-start");
  await router.push(FRAME);
  return true;
}

/** Nothing of one person is left for the next on the same machine. */
async function forgetLastUser(): Promise<void> {
  await useMessage().clearCurrUserAllStoreCache();
  useWorkbench().CLEAR_ALLAPPS();
  await ipcInvoke("invoke_session_manager", "clearDefaultStorageData");
}

async function reportPresence(): Promise<void> {
  await useWakeupManeger().statisticReport("LocalWakeup");
  await kvtool.set("statistic_report_time", Date.now());
  await kvtool.set("statistic_can_report", true);
}
