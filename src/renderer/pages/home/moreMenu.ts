import type { Point } from "../../../bridge/geometry.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { showMenu } from "../../lib/contextMenu.ts";
import { openHelp } from "../../lib/help.ts";
import { t } from "../../lib/translator.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { useSetting } from "../../store/modules/Setting.ts";
import { useUser } from "../../store/modules/User.ts";

type Items = Parameters<typeof showMenu>[0];

export async function showMoreMenu(at: Point): Promise<void> {
  await showMenu(moreItems(), { ...at, isInsideWindow: true });
}

function moreItems(): Items {
  const debugItems: Items = [
    { label: "debug", click: windowManager.showDebugWin },
    { label: "docker", click: windowManager.showDockerWin },
  ];
  return [
    useUser().isResting
      ? { label: t("结束休息"), click: () => rest("restNone") }
      : {
          label: t("休息一下"),
          submenu: [
            { label: t("小休"), click: () => rest("restShort") },
            { label: t("下班了"), click: () => rest("restOffDuty") },
          ],
        },
    { label: t("设置"), click: () => windowManager.showSettingWin() },
    { label: t("网络设置"), click: () => windowManager.showNetworkSettingWin() },
    { label: t("帮助与反馈"), click: openHelp },
    { label: t("关于"), click: windowManager.showAboutWin },
    ...(useSetting().debugMode ? debugItems : []),
  ];
}

/** The engine's push tells all windows. */
function rest(state: "restNone" | "restShort" | "restOffDuty"): void {
  request("profile/rest", { state });
}
