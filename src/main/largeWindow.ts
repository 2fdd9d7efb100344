import type { ShellWindow } from "../shell/types.ts";

const CHANGES = ["maximize", "unmaximize", "enter-full-screen", "leave-full-screen"] as const;

/**
 * Tells a window's page whether its button has to make the window large or small. After full screen the window may still
 * be maximised.
 */
export function tellWhetherLarge(window: ShellWindow): void {
  for (const change of CHANGES)
    window.on(change, () => window.send("windowScreenChange", window.isMaximized() || window.isFullScreen()));
}
