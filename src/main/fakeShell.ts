import { EventEmitter } from "node:events";
import type { Bounds, Display } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import { displayMatching, displayNearest } from "../shell/displays.ts";
import type { Shell, ShellWindow, WindowEvents } from "../shell/types.ts";

export interface FakeWindow extends ShellWindow {
  /** All messages to the page: the name, then the arguments. */
  readonly sent: unknown[][];
  /** Whether the page hangs and does not answer. */
  hangs: boolean;
  happen<Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]): void;
}

/** A window for tests. It knows only whether it is visible, where it is and which messages its page got. */
export function fakeWindow(id: WindowId, isVisible = true): FakeWindow {
  const events = new EventEmitter();
  const sent: unknown[][] = [];
  let destroyed = false;
  let isMinimized = false;
  let isMaximized = false;
  let isAlwaysOnTop = false;
  let bounds = { x: 0, y: 0, width: 300, height: 420 };
  let minimum = { width: 0, height: 0 };
  const ignore = () => {};
  const window: Partial<FakeWindow> = {
    id,
    sent,
    hangs: false,
    happen: (name, ...args) => events.emit(name, ...args),
    on: (name, listener) => events.on(name, listener),
    once: (name, listener) => events.once(name, listener),
    off: (name, listener) => events.off(name, listener),
    isVisible: () => isVisible,
    isDestroyed: () => destroyed,
    isMinimized: () => isMinimized,
    minimize: () => {
      isMinimized = true;
    },
    showMinimized: () => {
      [isVisible, isMinimized] = [true, true];
    },
    isFocused: () => false,
    isFullScreen: () => false,
    isMaximized: () => isMaximized,
    maximize: () => {
      isMaximized = true;
    },
    unmaximize: () => {
      isMaximized = false;
    },
    whenMade: async () => {},
    isResponding: async () => !destroyed && !window.hangs,
    getTitle: () => `Window ${id}`,
    getBounds: () => bounds,
    setBounds: (change: Partial<Bounds>) => {
      const { width, height, ...place } = { ...bounds, ...change };
      bounds = { ...place, width: Math.max(width, minimum.width), height: Math.max(height, minimum.height) };
    },
    setSize: (width, height) => window.setBounds?.({ width, height }),
    setPosition: (x, y) => window.setBounds?.({ x, y }),
    setMinimumSize: (width, height) => {
      minimum = { width, height };
    },
    setResizable: ignore,
    roundCorners: ignore,
    isAlwaysOnTop: () => isAlwaysOnTop,
    setAlwaysOnTop: (on) => {
      isAlwaysOnTop = on;
    },
    setSkipTaskbar: ignore,
    setVisibleOnAllWorkspaces: ignore,
    setFullScreen: ignore,
    holdScreen: async () => {},
    center: ignore,
    focus: ignore,
    hide: () => {
      isVisible = false;
    },
    show: () => {
      [isVisible, isMinimized] = [true, false];
    },
    showInactive: () => window.show?.(),
    showBehind: () => window.show?.(),
    moveTop() {},
    belongTo() {},
    standAbove() {},
    present: () => window.show?.(),
    close: () => {
      let refused = false;
      events.emit("close", {
        refuse: () => {
          refused = true;
        },
      });
      if (!refused) window.destroy?.();
    },
    destroy: () => {
      if (destroyed) return;
      destroyed = true;
      events.emit("closed");
    },
    send: (...message) => {
      if (destroyed) throw new Error("The window is closed");
      sent.push(message);
    },
  };
  return window as FakeWindow;
}

/** A display of the usual size, or with the given bounds. */
export function fakeDisplay(bounds: Partial<Bounds> = {}, scaleFactor = 1): Display {
  const whole = { x: 0, y: 0, width: 1920, height: 1080, ...bounds };
  return { id: 1, bounds: whole, workArea: whole, scaleFactor };
}

export function fakeShell(all: FakeWindow[], displays = [fakeDisplay()]): Shell {
  const windows = () => all.filter((window) => !window.isDestroyed());
  const shell: Partial<Shell> = {
    windows,
    window: (id) => windows().find((window) => window.id === id),
    focusedWindow: () => undefined,
    openWindow: () => {
      const window = fakeWindow(all.length + 1, false);
      all.push(window);
      return window;
    },
    getCursorScreenPoint: async () => ({ x: 0, y: 0 }),
    getAllDisplays: () => displays,
    getPrimaryDisplay: () => displays[0]!,
    getDisplayNearestPoint: (point) => displayNearest(displays, point),
    getDisplayMatching: (bounds) => displayMatching(displays, bounds),
    offerSelection: () => {},
    copyFile: async () => {},
    finishCopy: () => {},
    writeClipboard: async () => {},
    readClipboard: async () => "",
    onDisplaysChange: () => {},
  };
  return shell as Shell;
}
