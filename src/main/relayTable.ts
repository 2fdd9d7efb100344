import { relayedMessages, showingMessages } from "../bridge/relayedMessages.ts";
import type { Sender, Shell } from "../shell/types.ts";
import type { LogicWindowFactory } from "./logicWindowFactory.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  factory: LogicWindowFactory;
}

/** What other windows have the main window do. */
export function serveRelays({ shell, table, factory }: Surroundings): void {
  const tellMain = (name: string, ...args: unknown[]) => sharedObject.mainWindow?.send(name, ...args);
  const showMain = () => sharedObject.mainWindow?.show();

  for (const name of relayedMessages) {
    table.listen({ [name]: (_: Sender, ...args: unknown[]) => tellMain(name, ...args) });
  }
  for (const name of showingMessages) {
    table.listen({
      [name]: (_: Sender, ...args: unknown[]) => {
        showMain();
        tellMain(name, ...args);
      },
    });
  }
  table.answer({
    switchWorkbenchInlineMode: (_, data) => {
      showMain();
      tellMain("switchWorkbenchInlineMode", data);
      return true;
    },
  });
  table.listen({
    forwordMessageToChat: (_, items) => tellMain("forwordMessageWithItems", items),
    resetCurrentConversation: (_, conversation) => {
      showMain();
      tellMain("switchSideBar", "switch_to_messages");
      tellMain("historyJumpToConversation", conversation);
    },
    openBlankNewUrlInWorkBench: (_, id, url) => {
      const window = id ? shell.window(id) : sharedObject.mainWindow;
      window?.send("openBlankNewUrlInWorkBench", url);
    },
    closeWorkSpaceWin: () => {
      const { modalWinInfo, captureWinIds, mainWindow } = sharedObject;
      const staying = [mainWindow?.id, modalWinInfo.winId, ...captureWinIds];
      for (const window of shell.windows()) {
        if (!staying.includes(window.id) && !factory.isWaiting(window)) window.close();
      }
    },
    reloadWindowUrl: (_, { id, url }) => shell.window(id)?.loadURL(url),
  });
}
