import { followPower } from "../shell/desktopPower.ts";
import type { ShellWindow } from "../shell/types.ts";

/** Whoever locks the screen or closes the lid is away. */
export function tellPower(mainWindow: () => ShellWindow | undefined, quitApp: () => void): Promise<void> {
  const setActive = (active: boolean) => mainWindow()?.send("setAppStatus", active);
  return followPower({
    screenLocked: () => {
      setActive(false);
      mainWindow()?.blur();
    },
    suspending: () => setActive(false),
    resumed: () => setActive(true),
    shuttingDown: quitApp,
  });
}
