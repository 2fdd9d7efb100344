import type { WindowId } from "../bridge/ids.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";

export interface FakeWindow extends ShellWindow {
  /** Messages to the page, each with its name first. */
  readonly sent: unknown[][];
}

/** For tests: a window that only knows whether it shows and what its page was told. */
export function fakeWindow(id: WindowId, isVisible = true): FakeWindow {
  const sent: unknown[][] = [];
  let destroyed = false;
  const window: Partial<FakeWindow> = {
    id,
    sent,
    isVisible: () => isVisible,
    isDestroyed: () => destroyed,
    getTitle: () => `Window ${id}`,
    close: () => {
      destroyed = true;
    },
    send: (...message) => {
      if (destroyed) throw new Error("The window is closed");
      sent.push(message);
    },
  };
  return window as FakeWindow;
}

export function fakeShell(all: FakeWindow[]): Shell {
  const windows = () => all.filter((window) => !window.isDestroyed());
  const shell: Partial<Shell> = {
    windows,
    window: (id) => windows().find((window) => window.id === id),
    focusedWindow: () => undefined,
  };
  return shell as Shell;
}
