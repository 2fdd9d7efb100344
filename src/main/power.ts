import { followPower } from "../shell/desktopPower.ts";
import type { ShellWindow } from "../shell/types.ts";
import { Presence } from "./idleMonitor.ts";
import type { createResourceMonitor } from "./resourceMonitor.ts";

interface Surroundings {
  mainWindow(): ShellWindow | undefined;
  resources: ReturnType<typeof createResourceMonitor>;
  tellPresence?(presence: Presence): void;
  quitApp(): void;
}

/** Whoever locks the screen or closes the lid is away. */
export function tellPower({ mainWindow, resources, tellPresence, quitApp }: Surroundings): Promise<void> {
  const setActive = (active: boolean) => mainWindow()?.send("setAppStatus", active);
  resources.start();
  return followPower({
    screenLocked: () => {
      setActive(false);
      mainWindow()?.blur();
      resources.stop();
      tellPresence?.(Presence.away);
    },
    screenUnlocked: () => {
      resources.start();
      tellPresence?.(Presence.online);
    },
    suspending: () => {
      setActive(false);
      resources.stop();
      tellPresence?.(Presence.offline);
    },
    resumed: () => {
      setActive(true);
      resources.start();
      tellPresence?.(Presence.online);
    },
    shuttingDown: () => {
      tellPresence?.(Presence.offline);
      quitApp();
    },
  });
}
