import { relayedMessages, settingMessages, showingMessages } from "../bridge/relayedMessages.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { BrowserWindows } from "./browserWindows.ts";
import type { LogicWindowFactory } from "./logicWindowFactory.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";
import { movePages } from "./webViews.ts";

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  factory: LogicWindowFactory;
  browsers: Pick<BrowserWindows, "forgetAll">;
}

/** Passes on what other windows want the main window to do. */
export function serveRelays({ shell, table, factory, browsers }: Surroundings): void {
  function shownMain(): ShellWindow | undefined {
    sharedObject.mainWindow?.show();
    return sharedObject.mainWindow;
  }

  table.relay(relayedMessages, () => sharedObject.mainWindow);
  table.relay(showingMessages, shownMain);
  table.relay(settingMessages, () => shell.windows());
  table.answer({
    switchWorkbenchInlineMode: async (_, docking) => {
      const main = shownMain();
      if (main) await movePages(shell.webViews, docking.workbenchData?.tags ?? [], main);
      main?.send("switchWorkbenchInlineMode", docking);
      return true as const;
    },
  });
  table.listen({
    forwordMessageToChat: ({ window }, forwarding) =>
      sharedObject.mainWindow?.send("forwordMessageWithItems", forwarding, window.id),
    resetCurrentConversation: (_, found) => {
      const main = shownMain();
      main?.send("switchSideBar", "switch_to_messages");
      main?.send("historyJumpToConversation", found);
    },
    openBlankNewUrlInWorkBench: (_, id, url) => {
      const window = id ? shell.window(id) : sharedObject.mainWindow;
      window?.send("openBlankNewUrlInWorkBench", url);
    },
    closeWorkSpaceWin: () => {
      browsers.forgetAll();
      const { modalWinInfo, captureWinIds, mainWindow } = sharedObject;
      const staying = [mainWindow?.id, modalWinInfo.winId, ...captureWinIds];
      for (const window of shell.windows()) {
        // without asking for unsaved content: the person has signed out
        if (!staying.includes(window.id) && !factory.isWaiting(window)) window.destroy();
        // A screenshot that is being taken shows what they had open. The next one's window waits unseen.
        if (captureWinIds.includes(window.id) && window.isVisible()) window.close();
      }
    },
    reloadWindowUrl: (_, { id, url }) => shell.window(id)?.loadURL(url),
  });
}
