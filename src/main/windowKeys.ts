import type { WindowKey } from "../bridge/hotKeys.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

interface Surroundings {
  table: RequestTable;
  /** Whether the window shows a person's card, which closes by itself. */
  isCard(window: ShellWindow): boolean;
  /** The windows in which a call, a meeting or a request for help rings. */
  ringing(): ShellWindow[];
  /** Runs the item of the application menu that has these keys. */
  chooseByKeys(keys: string, window: ShellWindow): void;
}

/** Handles keys that act on the window in which they are pressed. */
export function serveWindowKeys({ table, isCard, ringing, chooseByKeys }: Surroundings): void {
  let hidesMainWindow = true;

  /** Windows that ring take no keys by themselves, and the desktop's keys for changing windows pass them by. */
  function turnToRinging(from: ShellWindow): boolean {
    const window = ringing().findLast((other) => other !== from);
    window?.focus();
    return window !== undefined;
  }

  function close(window: ShellWindow): void {
    const { mainWindow, modalWinInfo, captureWinIds, browserManagerData } = sharedObject;
    const closesTabs = window === mainWindow ? !hidesMainWindow : window.id in browserManagerData.winIdsMap;
    if (closesTabs) window.send("onCloseWindowShortcuts");
    else if (window === mainWindow) window.minimize();
    else if (![modalWinInfo.winId, ...captureWinIds].includes(window.id) && !isCard(window)) window.close();
  }

  const actions: Record<WindowKey, (window: ShellWindow) => unknown> = {
    close,
    reload: (window) => window.send("onReloadBrowserShortcuts"),
    reopenTab: (window) => window.send("onReOpenJustCloseWebviewTagShortcuts"),
    settings: (window) => chooseByKeys("Ctrl+,", window),
    nextTab: (window) => window.send("keyPassed", "nextTab"),
    previousTab: (window) => window.send("keyPassed", "previousTab"),
    newChat: (window) => window.send("keyPassed", "newChat"),
    appMenu: (window) => window.send("keyPassed", "appMenu"),
    // This comes from a web page. Our own pages ask what rings before they turn to their text box.
    textBox: (window) => turnToRinging(window) || window.send("keyPassed", "textBox"),
    quit: (window) => chooseByKeys("Ctrl+Q", window),
    ringing: turnToRinging,
  };

  table.answer({ is_ringing: () => ringing().length > 0 });
  table.listen({
    bindCmdOrCtrlW: (_, hidesWindow) => {
      hidesMainWindow = hidesWindow;
    },
    windowKeyPressed: ({ window }, key) => actions[key]?.(window),
  });
}
