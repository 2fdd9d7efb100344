/*
 * Builds the frame's "more" menu and keeps track of whether it is open and whether its button
 * carries a red dot. Opening it clears the dot, asks the engine again whether the person is an
 * administrator and builds the items once that is answered or the waiting time is over. The
 * choices lead to windows, the help, the administration page or a change of the rest state.
 */
import { computed, ref } from "vue";
import type { Point } from "../../../bridge/geometry.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { toast } from "../../lib/appHelper.ts";
import { type Item, showMenu } from "../../lib/contextMenu.ts";
import { openHelp } from "../../lib/help.ts";
import { openUrl } from "../../lib/links/clicks.ts";
import { explainRefusal, reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { useSetting } from "../../store/modules/Setting.ts";
import { useUser } from "../../store/modules/User.ts";
import { RedPoint, useRedPoints } from "./redPoints.ts";

/** If the engine answers later than this, the menu shows the last known state. */
const ANSWERED_WITHIN_MS = 100;

export function useMoreMenu() {
  const redPoints = useRedPoints();
  const isOpen = ref(false);
  // Not reactive, because it is read only at the moment the items are built.
  let isAdministrator = false;

  async function managerJudge(): Promise<void> {
    // A failed request counts as not being an administrator, so the entry is hidden then.
    const { code, data } = await request("profile/CanLoginAdminBackground");
    isAdministrator = code === 0 && data.result === 1;
  }
  // Asked once in advance, so that a slow answer at the first opening can fall back on a known
  // state.
  managerJudge();

  async function open(at: Point): Promise<void> {
    redPoints.clear(RedPoint.more);
    const closeCallback = () => {
      isOpen.value = false;
    };
    // Whichever comes first lets the menu appear. An answer after 100 ms does not change the menu
    // already built, but it is stored and used at the next opening.
    const answered = Promise.race([managerJudge(), new Promise((late) => setTimeout(late, ANSWERED_WITHIN_MS))]);
    // The items are handed over as a promise, so they are built only after the race and see the
    // fresh state.
    isOpen.value = await showMenu(answered.then(items), { ...at, isInsideWindow: true, closeCallback });
  }

  function items(): Item[] {
    // The note about a new version is tied to the dot of this entry, so both vanish once it has
    // been clicked.
    const about = {
      label: t("关于"),
      news: redPoints.shown[RedPoint.aboutEntry] ? t("有新版本") : undefined,
      click() {
        redPoints.clear(RedPoint.aboutEntry);
        windowManager.showAboutWin();
      },
    };
    const forAdministrators: Item[] = [{ label: t("登录管理后台"), click: openManagerWithWeb }, { type: "separator" }];
    const forDebugging: Item[] = [
      { label: "debug", click: windowManager.showDebugWin },
      { label: "docker", click: windowManager.showDockerWin },
    ];
    return [
      ...(isAdministrator ? forAdministrators : []),
      breakItem(),
      { label: t("设置"), click: () => windowManager.showSettingWin() },
      { label: t("网络设置"), click: () => windowManager.showNetworkSettingWin() },
      { label: t("帮助与反馈"), click: openHelp },
      about,
      ...(useSetting().debugMode ? forDebugging : []),
    ];
  }

  // The comparison turns a state that has not been read yet into false, so no dot appears before
  // the engine has answered.
  return { open, isOpen, hasNews: computed(() => redPoints.shown[RedPoint.more] === true) };
}

/**
 * While the person rests, the only offer is to end it. Otherwise a submenu offers the two kinds of
 * rest.
 */
function breakItem(): Item[][number] {
  if (useUser().isResting) return { label: t("结束休息"), click: () => rest("restNone") };
  return {
    label: t("休息一下"),
    submenu: [
      { label: t("小休"), click: () => rest("restShort") },
      { label: t("下班了"), click: () => rest("restOffDuty") },
    ],
  };
}

/** The engine tells all windows by a push. */
const rest = (state: "restNone" | "restShort" | "restOffDuty") =>
  explainRefusal(requestInTime("profile/rest", { state }));

async function openManagerWithWeb(): Promise<void> {
  const answer = await requestInTime("message/getAdminUrl", { messageType: 1011, url: "", loginType: "" });
  // A successful answer without an address is treated like a refusal and explained in a toast.
  if (answer.code === 0 && answer.data.url) openUrl(answer.data.url);
  else toast(reasonOf(answer));
}
