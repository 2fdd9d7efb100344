/*
 * Runs the main window's part in a session, from set-up until it is unmounted. The window stays
 * hidden until the caller reports the first page through the returned noteDrawn, or until the time
 * limit passes. Watchers keep the saved state and the tray text up to date, and unmounting tells
 * the main process to stop.
 */
import { onMounted, onUnmounted, watch } from "vue";
import { useRouter } from "vue-router";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { inTime } from "../../../common/inTime.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { corpConfig } from "../../lib/corpConfig.ts";
import { painted } from "../../lib/drawing.ts";
import { eventReport } from "../../lib/eventReport.ts";
import { shareGeneralSetting } from "../../lib/generalSetting.ts";
import { userPool } from "../../lib/userPool.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { showMainWindow } from "../../lib/windowTool.ts";
import { saveStateAhead } from "../../store/handOver.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";

/** A window that stays away is worse than one that is still empty. */
const SHOWN_WITHIN_MS = 3000;

/** Tasks of the main window for the whole client while somebody is signed in. */
export function useFrame() {
  const user = useUser();
  const message = useMessage();
  const router = useRouter();
  // Read once at set-up, so the mounted hook and readCompany work with the same person throughout.
  const { userId } = user.currUserInfo;
  // A promise keeps the signal if noteDrawn is called before the mounted hook waits for it; later
  // calls change nothing.
  const firstPage = Promise.withResolvers<void>();

  performance.mark("FMP-start");
  corpConfig.register();
  userPool.register();
  windowManager.toSetHomeTopBar();

  onMounted(async () => {
    // The page was reloaded without its state.
    if (!userId) return router.replace("/login");
    appHelper.enterHome(true);
    ipcSend("configMenuWithLoginState", true);
    ipcSend("sideNavListenerReady");
    ipcSend("monitorStart");
    // Neither this nor the two calls below are awaited, so slow answers do not delay showing the
    // window.
    user.getUser({ userId, isForceIpcGet: true, needAvatar: true, needDeparts: true });
    readCompany();
    shareGeneralSetting();
    await inTime(firstPage.promise, SHOWN_WITHIN_MS);
    await painted();
    await showMainWindow(); // hidden since the sign-in
    eventReport({ reportName: "FP", markName: "FP-start" });
    ipcSend("notifyCaboraHideWindow");
  });
  watch(
    () => message.listReading,
    (reading) => reading === "done" && saveStateAhead(),
    { immediate: true },
  );
  onUnmounted(() => {
    ipcSend("sideNavListenerGone");
    ipcSend("monitorStop");
    ipcSend("clearTrayMessage"); // removes this person's notices
  });
  watch(
    () => user.currUserInfo.name,
    (name = "") => ipcSend("setTrayTooltip", name),
    { immediate: true },
  );

  async function readCompany(): Promise<void> {
    // The id is present here: the mounted hook leaves for the login page before this call if there
    // is none.
    const { code, data } = await request("profile/getCorpInfoByUserId", { userId: userId! });
    if (code === 0) user.setCurrUserCorpany(data);
  }

  return { noteDrawn: firstPage.resolve };
}
