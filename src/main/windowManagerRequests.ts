import type { CallSpec } from "../bridge/callSpec.ts";
import type { Bounds } from "../bridge/geometry.ts";
import { WindowType } from "../common/windowConfig.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { serveAuthorisations } from "./authorisation.ts";
import { createBrowserWindows } from "./browserWindows.ts";
import { runCallSpec, unwrapIpcFunctions } from "./callSpec.ts";
import { serveDialogWindow } from "./dialogWindow.ts";
import { followGoingOn } from "./goingOn.ts";
import { createLogicWindowFactory } from "./logicWindowFactory.ts";
import { createMultiDisplayTool } from "./multiDisplayTool.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { createProfileWindowManager } from "./profileWindowManager.ts";
import { serveRelays } from "./relayTable.ts";
import type { RequestTable } from "./requestTable.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { sharedObject } from "./sharedObject.ts";
import { serveWindowEvents } from "./windowEvents.ts";
import { serveWindowKeys } from "./windowKeys.ts";
import { createWindowManager } from "./windowManager.ts";
import { type Operations, operationsFor } from "./windowManagerOperations.ts";
import { trayListBounds } from "./windowManagerPlaces.ts";

/** The icon's place, and the number of conversations with new messages. */
interface TrayIcon extends Bounds {
  trayNum: number;
}

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  bridge: Pick<NativeBridge, "addonInvoke" | "writeMainLog">;
  settings: Pick<HostSettings, "load" | "setItem">;
  keepsReserve: boolean;
  chooseByKeys(keys: string, window: ShellWindow): void;
}

export type Windows = ReturnType<typeof serveWindows>;

/** Serves requests of pages that open, place or address windows. */
export function serveWindows({ shell, table, bridge, settings, keepsReserve, chooseByKeys }: Surroundings) {
  const log = bridge.writeMainLog;
  const displays = createMultiDisplayTool(shell);
  const goingOn = followGoingOn(shell, table);
  const factory = createLogicWindowFactory({ shell, table, displays, log, keepsReserve, goingOn });
  const manager = createWindowManager({ shell, factory, displays, bridge, goingOn });
  const cards = createProfileWindowManager(manager, displays);
  const browsers = createBrowserWindows({ shell, manager, settings });
  serveWindowEvents(table);
  const isCard = ({ id }: ShellWindow) => manager.windowOf(WindowType.profile)?.id === id;
  serveWindowKeys({ table, isCard, ringing: manager.ringing, chooseByKeys });
  serveRelays({ shell, table, factory, browsers });
  const ask = serveDialogWindow({ shell, table, displays });
  serveAuthorisations(table);

  table.listen({
    resizeProfileWin: ({ window }, size) => void cards.hasSize(window, size),
    decidesClosing: ({ window }, decides) => manager.letDecide(window, decides),
    retireWindow: ({ window }) => manager.retire(window),
    workOnHidden: ({ window }) => manager.letWorkOn(window),
  });
  table.answer({
    prepare_window: factory.prepareWindow,
    update_logicWindow_option: ({ window }, option) => factory.applyOption(option, window),
    invoke_set_bounds_on_mult_displays: ({ window }, bounds, placing) =>
      displays.setBoundsOnMultDisplays(window, bounds, placing),
    invoke_set_position_on_mult_displays: ({ window }, x, y, placing) =>
      displays.setPositionOnMultDisplays(window, x, y, placing),
    invoke_window_manager: ({ window }, spec) =>
      runCallSpec(
        operationsFor(window, { manager, cards, browsers }),
        unwrapIpcFunctions(spec, window) as CallSpec<Operations>,
      ),
    invoke_profile_manager: (_, spec) => runCallSpec(cards.forPages, spec),
    invoke_window_with_type: ({ window }, type, name, ...args) => {
      const target = manager.windowOf(type);
      if (!target) return { msg: `win is null! type: ${type}` };
      target.send(name, ...args, window.id);
      return undefined;
    },
  });

  /** Opens the list of new messages beside the tray's icon. */
  async function showTrayMessageWin({ trayNum, ...icon }: TrayIcon, onClose?: () => void): Promise<void> {
    const place = trayListBounds(icon, trayNum, shell.getPrimaryDisplay().workArea);
    const { x: trayWinX, y: trayWinY, width: trayWinWidth, height: trayWinHeight } = place;
    sharedObject.trayWinPos = place;
    await manager.openWin("trayMessage", {
      params: { ...icon, trayNum, trayWinX, trayWinY, trayWinWidth, trayWinHeight },
      option: place,
      onClose,
    });
    sharedObject.trayMessageWin = manager.windowOf(WindowType.trayMessage);
    sharedObject.isOpenTrayWin = false;
  }

  return {
    ask,
    displays,
    showTrayMessageWin,
    goingOn,
    prepareWindow: factory.prepareWindow,
    openWin: manager.openWin,
    onOpen: manager.onOpen,
    /** Closes a person's card when the main window is maximised below it. */
    closeProfileCard: () => manager.windowOf(WindowType.profile)?.send("forceClose"),
  };
}
