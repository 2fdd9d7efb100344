import { join } from "node:path";
import { customizationConfig } from "../common/customizationConfig.ts";
import { getLangResPath, i18n } from "../common/translator.ts";
import { createLauncherCount } from "../shell/launcherCount.ts";
import { createTray, type Tray } from "../shell/tray.ts";
import { DESKTOP_ENTRY } from "./appScheme.ts";
import type { RequestTable } from "./requestTable.ts";

interface Surroundings {
  table: RequestTable;
  presentMainWindow(): void;
  quitApp(): void;
}

/** The icon in the tray leads to the main window, and says who is signed in; that in the launcher says what waits. */
export function serveTray({ table, presentMainWindow, quitApp }: Surroundings): Tray {
  const { appName } = customizationConfig[i18n.locale];
  const picture = join(import.meta.dirname, "../..", getLangResPath("logo/logo.svg"));
  const tray = createTray({ id: "kelvo", title: appName, picture });
  // In other languages the word alone means that somebody leaves a group.
  const quit = i18n.t("退出{a}", { a: " " }).trim();
  tray.setMenu([
    { label: i18n.t("打开主窗口"), click: presentMainWindow },
    { label: quit, click: quitApp },
  ]);
  tray.onActivate(presentMainWindow);
  tray.start();

  const showCount = createLauncherCount(DESKTOP_ENTRY);
  table.listen({
    setTrayTooltip: (_, name) => tray.setTooltip(name ? `${appName}:${name}` : appName),
    clearTrayTooltipName: () => tray.setTooltip(appName),
    "unread-message-update": (_, count) => showCount(Number(count) || 0),
  });
  return tray;
}
