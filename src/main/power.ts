import { followPower } from "../shell/desktopPower.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { Presence } from "./idleMonitor.ts";
import type { createResourceMonitor } from "./resourceMonitor.ts";

interface Surroundings {
  shell: Pick<Shell, "onScreenSaver" | "setScreenLocked">;
  mainWindow(): ShellWindow | undefined;
  resources: ReturnType<typeof createResourceMonitor>;
  tellPresence(presence: Presence): void;
  quitApp(): void;
}

/** Whoever locks the screen is away. While the machine sleeps they are offline. */
export function tellPower({ shell, mainWindow, resources, tellPresence, quitApp }: Surroundings): Promise<void> {
  let isLocked = false;
  let isAsleep = false;
  const setActive = (active: boolean) => mainWindow()?.send("setAppStatus", active);
  // Many desktops lock the screen while the machine falls asleep: it wakes up locked, with nobody there yet.
  const tellStanding = () => tellPresence(isAsleep ? Presence.offline : isLocked ? Presence.away : Presence.online);
  resources.start();
  return followPower(shell, {
    screenLocked: (isNow) => {
      isLocked = isNow;
      shell.setScreenLocked(isLocked);
      if (isLocked) {
        setActive(false);
        resources.stop();
      } else {
        resources.start();
      }
      tellStanding();
    },
    suspending: () => {
      isAsleep = true;
      setActive(false);
      resources.stop();
      tellStanding();
    },
    resumed: () => {
      isAsleep = false;
      setActive(true);
      resources.start();
      tellStanding();
    },
    shuttingDown: () => {
      tellPresence(Presence.offline);
      quitApp();
    },
  });
}
