import { join } from "node:path";
import { customizationConfig } from "../common/customizationConfig.ts";
import { getLangResPath, i18n } from "../common/translator.ts";
import { createLauncherCount } from "../shell/launcherCount.ts";
import { createTray, type Tray } from "../shell/tray.ts";
import type { TrayMenuItem } from "../shell/trayMenu.ts";
import { DESKTOP_ENTRY } from "./appScheme.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

interface Surroundings {
  table: RequestTable;
  invoke: NativeBridge["addonInvoke"];
  presentMainWindow(): void;
  quitUnlessRefused(): void;
}

const pictureOf = (name: string) => join(import.meta.dirname, "../..", getLangResPath(`logo/${name}.svg`));

/**
 * Shows the icon in the tray, with the name of the person and a menu, and the number of unread messages at the icon in
 * the launcher.
 */
export function serveTray({ table, invoke, presentMainWindow, quitUnlessRefused }: Surroundings): Tray {
  const { appName } = customizationConfig[i18n.locale];
  const tray = createTray({ id: "kelvo", title: appName, picture: pictureOf("logo") });
  /** The name of the person who is signed in, or empty. */
  let name = "";

  function show(): void {
    const isResting = name !== "" && sharedObject.isResting;
    tray.setTooltip(name ? `${appName}:${name}` : appName);
    tray.setPicture(pictureOf(isResting ? "resting" : "logo"));
    tray.setMenu([
      ...(name ? [breakItem()] : []),
      { label: i18n.t("打开主窗口"), click: presentMainWindow },
      // "退出" alone is also used for leaving a group, which other languages translate differently.
      { label: i18n.t("退出{a}", { a: " " }).trim(), click: quitUnlessRefused },
    ]);
  }

  function breakItem(): TrayMenuItem {
    const rest = (state: "restNone" | "restShort" | "restOffDuty") => () => void invoke("profile/rest", { state });
    if (sharedObject.isResting) return { label: i18n.t("结束休息"), click: rest("restNone") };
    return {
      label: i18n.t("休息一下"),
      submenu: [
        { label: i18n.t("小休"), click: rest("restShort") },
        { label: i18n.t("下班了"), click: rest("restOffDuty") },
      ],
    };
  }

  show();
  tray.onActivate(presentMainWindow);
  tray.start();

  const showCount = createLauncherCount(DESKTOP_ENTRY);
  table.listen({
    setTrayTooltip: (_, signedIn) => {
      name = signedIn;
      show();
    },
    clearTrayTooltipName: () => {
      name = "";
      show();
    },
    "unread-message-update": (_, count) => showCount(Number(count) || 0),
  });
  table.answer({
    update_takeBreak_status: (_, isResting) => {
      sharedObject.isResting = isResting;
      sharedObject.isShowUnRead = !isResting;
      show();
    },
  });
  return tray;
}
