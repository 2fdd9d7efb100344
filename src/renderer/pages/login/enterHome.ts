import { loadRouteLocation, type Router } from "vue-router";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeCurrentWindow } from "../../../bridge/pageHelpers.ts";
import { UserQuerySource } from "../../../common/codes/user.ts";
import { inTime } from "../../../common/inTime.ts";
import { toFrameSize } from "../../lib/frameSize.ts";
import * as kvtool from "../../lib/kvtool.ts";
import { getLastUserId, setLastUser } from "../../lib/userSettingService.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";
import { useWakeupManeger } from "../../store/modules/wakeupManeger.ts";

const FRAME = "/home/message";

export const loadFrame = (router: Router) => loadRouteLocation(router.resolve(FRAME));

/**
 * Opens the main frame after a sign-in, which may have been confirmed on a phone. False when the person's record cannot
 * be read or the session has ended.
 */
export async function enterHome(router: Router, userId: UserId, isByPhone: boolean): Promise<boolean> {
  const frame = loadFrame(router);
  const store = useUser();
  const source = UserQuerySource.kLOGIN;
  const user = await inTime(
    store.getUser({ userId, isForceIpcGet: true, isQueryUserInfo: true, needDeparts: true, source }),
  );
  if (!user) return false;

  const lastUserId = await getLastUserId();
  if (lastUserId && lastUserId !== user.userId) await forgetLastUser();
  await setLastUser(user);
  if (await ipcInvoke("starts_again_for_person")) return true;

  await frame; // the sign-in stays in sight while the code is still being loaded
  // From here on nothing leads back to the sign-in, where the next person would find what is stored now.
  if (await hasSessionEnded()) return false;
  store.setCurrUserInfo(user);
  // They are kept beyond this page: the next person would have to wait for the rest of these countdowns.
  for (const isPhone of [true, false]) store.destroyedVerifyPausedPayload(isPhone);
  readAgencyName();
  useMessage().fetchAllNewApps();
  reportPresence();
  performance.mark("FP-start");
  // The window stays where it is. If it were hidden, what somebody writes ahead would go to the program behind it, and a
  // window that is shown takes the keys from another program. Only whoever comes back from a phone gets it in front.
  if (isByPhone && (await ipcGetGlobalAttr("isMainFocused")) === false) await ipcInvokeCurrentWindow("hide");
  const { style } = document.getElementById("app")!;
  style.visibility = "hidden"; // or the sign-in would be seen in the new size
  try {
    await toFrameSize(); // the frame, which shows the window, is drawn at its own size only
    await router.push(FRAME);
  } finally {
    style.visibility = "";
  }
  return true;
}

/** The end of a session clears everything else. */
async function forgetLastUser(): Promise<void> {
  useUser().RESET_USER_STATE(); // the form has offered their account and number
  // Their session may have been ended while this client was not running. Then their web pages are still signed in.
  await ipcInvoke("invoke_session_manager", "clearDefaultStorageData");
}

/** Checked here, because the end of a session is not handled while the sign-in page is shown. */
async function hasSessionEnded(): Promise<boolean> {
  const answer = await inTime(request("profile/IsCurrentUserLogin"));
  return answer?.code === 0 && !answer.data.result;
}

async function readAgencyName(): Promise<void> {
  const store = useUser();
  const config = await store.invokeLoginConfig(true);
  if (config?.agencyName) store.SET_AGENCY_NAME(config.agencyName);
}

async function reportPresence(): Promise<void> {
  await useWakeupManeger().statisticReport("LocalWakeup");
  await kvtool.set("statistic_report_time", Date.now());
  await kvtool.set("statistic_can_report", true);
}
