import { PUSH_CHANNEL } from "../bridge/broadcast.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { AnyPush } from "../bridge/native.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";

export type WindowSenders = ReturnType<typeof createWindowSenders>;

const collections = new Set<AnyPush[]>();

/**
 * A new window begins with the main window's state, and hears events once it shows: it would never learn what happens
 * in between. The function that comes back ends the collecting and hands everything to that window.
 */
export function collectPushes(): (window?: ShellWindow) => void {
  const missed: AnyPush[] = [];
  collections.add(missed);
  return (window) => {
    collections.delete(missed);
    for (const push of missed.splice(0)) window?.send(PUSH_CHANNEL, push);
  };
}

/** Ways to hand an event to pages. */
export function createWindowSenders(shell: Pick<Shell, "windows">, mainWindow: () => ShellWindow | undefined) {
  function sendToWindows(push: AnyPush, filter: (window: ShellWindow) => boolean = () => true): void {
    for (const window of shell.windows()) {
      if (filter(window)) window.send(PUSH_CHANNEL, push);
    }
  }

  return {
    sendToWindows,

    /** The main window hears everything, hidden or not: it keeps the state that others are opened with. */
    broadcastToVisibleWindows(push: AnyPush): void {
      for (const missed of collections) missed.push(push);
      const mainId = mainWindow()?.id;
      sendToWindows(push, (window) => window.isVisible() || window.id === mainId);
    },

    sendToWindowId(id: WindowId, push: AnyPush): void {
      sendToWindows(push, (window) => window.id === id);
    },
  };
}
