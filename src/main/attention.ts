import type { TrayMessage } from "../bridge/attention.ts";
import type { ConversationId } from "../bridge/ids.ts";
import { createNotices } from "../shell/desktopNotices.ts";
import type { Tray } from "../shell/tray.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { noticeSender } from "./notices.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";
import { fitTrayList, serveTrayList } from "./trayList.ts";
import type { Windows } from "./windowManagerRequests.ts";

interface Surroundings {
  table: RequestTable;
  mainWindow: ShellWindow;
  presentMainWindow(): void;
  tray: Pick<Tray, "blink" | "onPointer">;
  shell: Pick<Shell, "getCursorScreenPoint" | "getPrimaryDisplay">;
  windows: Pick<Windows, "showTrayMessageWin">;
}

/**
 * Draws attention to new messages while the main window is not looked at: by a notice, the tray's icon and the window's
 * entry in the task bar. None of them needs the others, because many desktops have no tray, and some no notices.
 */
export function serveAttention({ table, mainWindow, presentMainWindow, tray, shell, windows }: Surroundings): void {
  const waiting = new Map<ConversationId, TrayMessage>();

  function call(on: boolean): void {
    mainWindow.flashFrame(on);
    tray.blink(on);
  }

  function tellList(): void {
    fitTrayList(shell, waiting.size);
    sharedObject.trayMessageWin?.send("updateTrayMessage", [...waiting.values()]);
  }

  function stop(): void {
    waiting.clear();
    call(false);
  }

  const notices = createNotices<ConversationId>(noticeSender(), (id) => {
    stop();
    presentMainWindow();
    mainWindow.send("notificationJumpToConversation", id);
  });

  table.listen({
    pushNotification: (_, { title, body }, id) => {
      if (mainWindow.isMinimized() || !mainWindow.isVisible()) call(true);
      notices.show(id, { title, text: body });
    },
    addTrayMessage: (_, entry) => {
      waiting.delete(entry.conversationId);
      if ("title" in entry) {
        waiting.set(entry.conversationId, entry);
        // Whoever was away with the window in front comes back without a change of the focus that would end the call.
        if (!mainWindow.isFocused()) call(true);
      } else {
        notices.withdraw(entry.conversationId);
      }
      if (waiting.size === 0) stop();
      tellList();
    },
    clearTrayMessage: () => {
      stop();
      notices.withdrawAll();
    },
    getTrayMessage: ({ window }) => window.send("getTrayMessage", [...waiting.values()]),
  });
  for (const event of ["focus", "restore", "close"] as const) mainWindow.on(event, stop);

  serveTrayList({ tray, shell, windows, waiting: () => waiting.size });
}
