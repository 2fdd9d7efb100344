import { join } from "node:path";
import type { Shell } from "../shell/types.ts";
import { registerAppScheme } from "./appScheme.ts";
import { serveAttention } from "./attention.ts";
import { serveAutoStart } from "./autoStart.ts";
import { serveDownloads } from "./downloads.ts";
import { restartNotice } from "./failure.ts";
import { serveHotKeys } from "./hotKeys.ts";
import { serveIdleMonitor } from "./idleMonitor.ts";
import type { createMainWindow } from "./mainWindow.ts";
import { serveMeetingProgram } from "./meetingProgram.ts";
import type { serveMenus } from "./menus.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { deliverNotice } from "./notices.ts";
import type { StartOptions } from "./options.ts";
import { servePackedLogs } from "./packedLogs.ts";
import { tellPower } from "./power.ts";
import { hasStartedItself } from "./relaunch.ts";
import { serveRemoteInput } from "./remoteInput.ts";
import type { RequestTable } from "./requestTable.ts";
import { createResourceMonitor } from "./resourceMonitor.ts";
import { serveScreenshots } from "./screenshots.ts";
import { sharedObject } from "./sharedObject.ts";
import { serveTray } from "./tray.ts";
import { serveUpdates } from "./updates.ts";
import { serveWatermarks } from "./watermarks.ts";
import { serveWebViews } from "./webViews.ts";
import type { Windows } from "./windowManagerRequests.ts";

interface Surroundings {
  options: StartOptions;
  shell: Shell;
  table: RequestTable;
  bridge: NativeBridge;
  windows: Windows;
  menus: ReturnType<typeof serveMenus>;
  life: ReturnType<typeof createMainWindow>;
  quitApp(): void;
  quitUnlessRefused(): void;
}

/**
 * Serves what is not needed to draw the first page. This module is loaded once the main window has been shown; requests
 * that come earlier wait for it.
 */
export function serveDesktop(surroundings: Surroundings): void {
  const { options, shell, table, bridge, windows, menus, life, quitApp, quitUnlessRefused } = surroundings;
  const { dataDir, keepsReserve, isPersonsOwn } = options;
  const { addonInvoke, writeMainLog: log } = bridge;
  const { presentMainWindow } = life;
  const mainWindow = () => sharedObject.mainWindow;

  const tray = serveTray({ table, invoke: addonInvoke, presentMainWindow, quitUnlessRefused });
  life.followTray(tray);
  const hotKeys = serveHotKeys({ shell, table, mainWindow, presentMainWindow });
  const remoteInput = serveRemoteInput(bridge);
  serveMeetingProgram(bridge, windows);
  windows.onOpen((route, window) => {
    if (route === "remoteInviteBarWin") remoteInput.follow(window);
    if (route === "remoteInviteBarWin" || route === "remote") hotKeys.endRemoteFrom(window);
  });
  const window = mainWindow();
  if (window) serveAttention({ table, mainWindow: window, presentMainWindow, tray, shell, windows });

  const screenshots = serveScreenshots({
    shell,
    table,
    folder: join(dataDir, "screen_shot"),
    log,
    keepsReserve,
    goingOn: windows.goingOn,
    takeEscape: (act) => hotKeys.bindForAWhile("Escape", act),
  });
  prepareOnceUsed(table, () => {
    windows.prepareWindow();
    if (keepsReserve) menus.preparePage();
    screenshots.prepareSoon();
    if (hasStartedItself()) deliverNotice(restartNotice(), mainWindow());
  });

  const tellPresence = serveIdleMonitor({
    table,
    idleSeconds: shell.getIdleSeconds,
    tell: (presence) => mainWindow()?.send("changeOnlineStatus", presence),
  });
  tellPower({ shell, mainWindow, resources: createResourceMonitor(log), tellPresence, quitApp });

  servePackedLogs(table, sharedObject.logDir, join(dataDir, "packed_logs"));
  serveWatermarks(table, join(dataDir, "WatermarkImg"));
  serveAutoStart(table, log);
  serveDownloads({ table, dialogs: shell.dialogs, invoke: addonInvoke });
  serveUpdates({ table, dataDir, invoke: addonInvoke, log });
  serveWebViews(table, shell.webViews);
  table.answer({
    get_capture_sources: ({ window }) => shell.listCaptureSources(window),
    draw_capture_source: async (_, id) => {
      const picture = await shell.drawCaptureSource(id);
      return picture ? `data:image/png;base64,${picture.toString("base64")}` : "";
    },
  });
  if (isPersonsOwn) registerAppScheme(options, log);
}

/**
 * Prepares windows in reserve only after the client is used: one that was started with the desktop and is not needed
 * yet should take no memory for them.
 */
function prepareOnceUsed(table: RequestTable, prepare: () => void): void {
  let isPrepared = false;
  table.listen({
    windowUsed: () => {
      if (!isPrepared) prepare();
      isPrepared = true;
    },
  });
}
