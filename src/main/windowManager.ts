import type { Bounds, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { WindowOption } from "../bridge/windowOption.ts";
import { WindowType } from "../common/windowConfig.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { LogicWindowFactory } from "./logicWindowFactory.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { sharedObject } from "./sharedObject.ts";
import { type KnownRoute, type WindowKind, windowKinds } from "./windowManagerKinds.ts";
import { centredBounds } from "./windowManagerPlaces.ts";

export interface WindowRequest {
  /** For the page. */
  params?: object;
  /** For the page of a window that is open already. */
  news?: unknown;
  title?: string;
  size?: Size;
  /** Goes before what is usual for the kind. */
  option?: WindowOption;
  /** Called once when the window is closed, whoever opened it. */
  onClose?: () => void;
  /** Stands beside others of its type; nobody finds it by type. */
  isOneOfMany?: boolean;
  /** The first attempt to close the window only tells `onClose`: its page closes it. */
  isCloseControl?: boolean;
}

/** Pages are busy for a moment now and then, and what is written in them must not be lost. */
const HANGS_AFTER_MS = 2000;

interface OpenWindow {
  /** Absent while it is being made. */
  window?: ShellWindow;
  /** Everybody who asked for it waits to hear that it has closed. */
  closeListeners: (() => void)[];
}

interface Surroundings {
  shell: Shell;
  factory: LogicWindowFactory;
  bridge: Pick<NativeBridge, "addonInvoke" | "writeMainLog">;
}

export type WindowManager = ReturnType<typeof createWindowManager>;

/** Opens windows and knows those that are open: of most types there is one at a time. */
export function createWindowManager({ shell, factory, bridge }: Surroundings) {
  const log = bridge.writeMainLog;
  const openWindows = new Map<WindowKind["type"], OpenWindow>();

  const atClose: Partial<Record<KnownRoute, () => void>> = {
    updateApplication: () => sharedObject.mainWindow?.send("updateWindow_will_close"),
    authPassiveWin: () => {
      bridge.addonInvoke("profile/sendCancelAuthMessage").catch((error) => log(`[windowManager] ${error}`));
      // An authorisation that runs meanwhile goes on.
      if (sharedObject.permission.authing === 2) sharedObject.permission.authing = 0;
    },
    remote: stopRemoteTip,
    remoteInviteBarWin: stopRemoteTip,
  };

  function stopRemoteTip(): void {
    for (const window of shell.windows()) window.send("showRemoteTip", false, {});
  }

  /** The one that the person is looking at. */
  async function pointerDisplay(): Promise<Bounds> {
    return shell.getDisplayNearestPoint(await shell.getCursorScreenPoint()).bounds;
  }

  /** Answers with the window's id, or with nothing while another request has it opened. */
  async function openWin(route: KnownRoute, request: WindowRequest = {}): Promise<WindowId | undefined> {
    const { type, news, title: usualTitle, isHidden, ...usual }: WindowKind = windowKinds[route];
    const { params = {}, onClose, isOneOfMany } = request;
    const title = request.title || usualTitle?.();

    const known = isOneOfMany ? undefined : openWindows.get(type);
    if (known) {
      if (onClose) known.closeListeners.push(onClose);
      if (!known.window) return undefined;
      showAgain(known.window, title, news, request.news);
      if (await known.window.isResponding(HANGS_AFTER_MS)) return known.window.id;
      log(`[windowManager] the window of type ${type} hangs: a new one takes its place`);
      known.window.destroy();
      hasClosed(type, known);
    }

    const closeListeners = [atClose[route], onClose].filter((listener) => listener !== undefined);
    const entry: OpenWindow = { closeListeners };
    if (!isOneOfMany) openWindows.set(type, entry);
    try {
      const place = centredBounds(request.size ?? usual, await pointerDisplay());
      const option = { resizable: true, ...usual, ...place, ...request.option };
      entry.window = await factory.createWindow({ component: route, title, params }, option, !isHidden);
    } catch (error) {
      log(`[windowManager] no window of type ${type}: ${error}`);
      hasClosed(type, entry);
      throw error;
    }
    follow(type, entry, entry.window, request.isCloseControl);
    return entry.window.id;
  }

  function showAgain(window: ShellWindow, title: string | undefined, name: string | undefined, news: unknown): void {
    if (window.isMinimized()) window.restore();
    window.focus();
    if (title) window.send("updateWinTitle", title);
    if (name && news !== undefined) window.send(name, news);
  }

  function follow(type: WindowKind["type"], entry: OpenWindow, window: ShellWindow, isCloseControl = false): void {
    window.on("focus", () => window.send("winfocusAction", type));
    window.on("blur", () => {
      window.send("winblurAction", type);
      if (type === WindowType.emotionPicker) window.send("window_blur_event");
    });
    let isRefused = isCloseControl;
    window.on("close", (request) => {
      if (isRefused) {
        request.refuse();
        window.send("onWinClose");
        tellClose(entry);
      } else {
        hasClosed(type, entry);
      }
      isRefused = false;
    });
    window.once("closed", () => hasClosed(type, entry));
  }

  /** From now on the next request opens a new window, also while this one is still on its way out. */
  function hasClosed(type: WindowKind["type"], entry: OpenWindow): void {
    if (openWindows.get(type) === entry) openWindows.delete(type);
    tellClose(entry);
  }

  function tellClose({ closeListeners }: OpenWindow): void {
    for (const listener of closeListeners.splice(0)) listener();
  }

  function windowOf(type: WindowType): ShellWindow | undefined {
    return type === WindowType.main ? sharedObject.mainWindow : openWindows.get(type)?.window;
  }

  return {
    openWin,
    windowOf,
    pointerDisplay,
    isOpenWithType: (type: WindowType) => windowOf(type) !== undefined,
    closeWin: (...types: WindowType[]) => {
      for (const type of types) windowOf(type)?.close();
    },
  };
}
