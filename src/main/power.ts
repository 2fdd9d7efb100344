import { PresenceCode } from "../common/codes/user.ts";
import { followPower } from "../shell/desktopPower.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { createResourceMonitor } from "./resourceMonitor.ts";

interface Surroundings {
  shell: Pick<Shell, "onScreenSaver" | "setScreenLocked">;
  mainWindow(): ShellWindow | undefined;
  resources: ReturnType<typeof createResourceMonitor>;
  tellPresence(presence: PresenceCode): void;
  quitApp(): void;
}

/** Reports a person as away while the screen is locked, and as offline while the machine sleeps. */
export function tellPower({ shell, mainWindow, resources, tellPresence, quitApp }: Surroundings): Promise<void> {
  let isLocked = false;
  let isAsleep = false;
  const setActive = (active: boolean) => mainWindow()?.send("setAppStatus", active);
  // Many desktops lock the screen before the machine sleeps. After waking up it is still locked, and the person is
  // away.
  const tellStanding = () =>
    tellPresence(isAsleep ? PresenceCode.offline : isLocked ? PresenceCode.away : PresenceCode.online);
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
      tellPresence(PresenceCode.offline);
      quitApp();
    },
  });
}
