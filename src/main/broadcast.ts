import { PUSH_CHANNEL } from "../bridge/broadcast.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { AnyPush } from "../bridge/native.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";

export type WindowSenders = ReturnType<typeof createWindowSenders>;

const collections = new Set<AnyPush[]>();
/** Windows that have begun with their state. They hear every push, also while they are hidden for a moment. */
const inUse = new WeakSet<ShellWindow>();

/**
 * Keeps the pushes that come while a window opens. It begins with a copy of the main window's state, and would miss
 * those that come before its page can hear them. The returned function sends them to the window, which hears all
 * further ones itself.
 */
export function collectPushes(): (window?: ShellWindow) => void {
  const missed: AnyPush[] = [];
  collections.add(missed);
  return (window) => {
    collections.delete(missed);
    if (!window) return;
    for (const push of missed.splice(0)) window.send(PUSH_CHANNEL, push);
    inUse.add(window);
  };
}

/** The ways to send a push to pages. */
export function createWindowSenders(shell: Pick<Shell, "windows">, mainWindow: () => ShellWindow | undefined) {
  function sendToWindows(push: AnyPush, filter: (window: ShellWindow) => boolean = () => true): void {
    for (const window of shell.windows()) {
      if (filter(window)) window.send(PUSH_CHANNEL, push);
    }
  }

  return {
    sendToWindows,

    /**
     * Windows that nobody has used yet get no pushes. The main window always does, because new windows begin with a copy
     * of its state.
     */
    broadcastToOpenWindows(push: AnyPush): void {
      for (const missed of collections) missed.push(push);
      const mainId = mainWindow()?.id;
      sendToWindows(push, (window) => window.isVisible() || inUse.has(window) || window.id === mainId);
    },

    sendToWindowId(id: WindowId, push: AnyPush): void {
      sendToWindows(push, (window) => window.id === id);
    },
  };
}
