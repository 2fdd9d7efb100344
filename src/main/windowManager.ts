import type { Bounds, Display, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { WindowOption } from "../bridge/windowOption.ts";
import {
  type NewsMessages,
  type Nothing,
  type OtherNews,
  type WindowParams,
  type WindowRoute,
  windowNews,
} from "../bridge/windowParams.ts";
import { WindowType } from "../common/windowConfig.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { LogicWindowFactory } from "./logicWindowFactory.ts";
import type { MultiDisplayTool } from "./multiDisplayTool.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { sharedObject } from "./sharedObject.ts";
import { type WindowKind, windowKinds } from "./windowManagerKinds.ts";
import { centredBounds } from "./windowManagerPlaces.ts";

interface WindowRequest {
  /** For the page. */
  params?: object;
  /** For the page of a window that is open already, in place of `params`. */
  news?: unknown;
  title?: string;
  size?: Size;
  /** Goes before what is usual for the kind. */
  option?: WindowOption;
  /** Called once when the window is closed, whoever opened it. */
  onClose?: () => void;
  /** Stands beside others of its type; nobody finds it by type. */
  isOneOfMany?: boolean;
}

/** Parameters and news only where the page knows of them. */
type RequestFor<Route extends WindowRoute> = Omit<WindowRequest, "params" | "news"> &
  (WindowParams[Route] extends Nothing ? unknown : { params: WindowParams[Route] }) &
  (Route extends keyof OtherNews ? { news: OtherNews[Route] } : unknown);
/** Windows whose page needs to be told nothing can be asked for by their name alone. */
type RequestArgs<Route extends WindowRoute> =
  object extends RequestFor<Route> ? [request?: RequestFor<Route>] : [request: RequestFor<Route>];

/** Pages are busy for a moment now and then, and what is written in them must not be lost. */
const HANGS_AFTER_MS = 2000;
/** A page that hangs draws no buttons and lets the window manager's close wait for ever: its window has to go. */
const GIVEN_UP_AFTER_MS = 15_000;
const LOOKS_EVERY_MS = 3000;

interface OpenWindow {
  /** Absent while it is being made. */
  window?: ShellWindow;
  /** What was asked of it meanwhile. */
  postponed: ((window: ShellWindow) => void)[];
  /** Everybody who asked for it waits to hear that it has closed. */
  closeListeners: Set<() => void>;
}

interface Surroundings {
  shell: Shell;
  factory: LogicWindowFactory;
  displays: MultiDisplayTool;
  bridge: Pick<NativeBridge, "addonInvoke" | "writeMainLog">;
}

export type WindowManager = ReturnType<typeof createWindowManager>;

/** Opens windows and knows those that are open: of most types there is one at a time. */
export function createWindowManager({ shell, factory, displays, bridge }: Surroundings) {
  const log = bridge.writeMainLog;
  const logFailure = (error: unknown) => log(`[windowManager] ${error}`);
  const openWindows = new Map<WindowKind["type"], OpenWindow>();
  /** Their pages have something to lose, and ask the person first. */
  const decidingWindows = new Set<WindowId>();
  const retirements = new WeakMap<ShellWindow, () => void>();
  let openListener: ((route: WindowRoute, window: ShellWindow) => void) | undefined;

  const atClose: Partial<Record<WindowRoute, () => void>> = {
    updateApplication: () => sharedObject.mainWindow?.send("updateWindow_will_close"),
    authWin: () => void bridge.addonInvoke("profile/closeActiveAuthorization").catch(logFailure),
    authPassiveWin: () => {
      bridge.addonInvoke("profile/sendCancelAuthMessage").catch(logFailure);
      // An authorisation that runs meanwhile goes on.
      if (sharedObject.permission.authing === 2) sharedObject.permission.authing = 0;
    },
    voip: () => leaveRoom("voipRoomId"),
    remote: endRemoteControl,
    remoteInviteBarWin: endRemoteControl,
  };

  /** Without its window nobody would notice that microphone or screen are still shared. */
  function leaveRoom(place: "voipRoomId" | "remoteRoomId"): void {
    const roomId = sharedObject[place];
    sharedObject[place] = null; // whoever quits later is in no call
    if (roomId) bridge.addonInvoke("voip/closeVoipRoom", { roomId, reason: 1 }).catch(logFailure);
  }

  function endRemoteControl(): void {
    leaveRoom("remoteRoomId");
    for (const window of shell.windows()) window.send("showRemoteTip", false, {});
  }

  /** The one that the person is looking at. */
  async function pointerDisplay(): Promise<Display> {
    return shell.getDisplayNearestPoint(await shell.getCursorScreenPoint());
  }

  /** In the middle of the main window as far as that is in view: its display may have gone since. */
  async function centre(size: Size): Promise<Bounds> {
    const saved = sharedObject.homeWinBounds;
    return centredBounds(size, await pointerDisplay(), saved && { ...saved, ...displays.getVisibleBounds(saved) });
  }

  /** Answers with the window's id, or with nothing while another request has it opened. */
  async function openWin<Route extends WindowRoute>(
    route: Route,
    ...[given]: RequestArgs<Route>
  ): Promise<WindowId | undefined> {
    const request: WindowRequest = given ?? {};
    const { type } = windowKinds[route];
    const known = request.isOneOfMany ? undefined : openWindows.get(type);
    if (!known) return openNew(route, request);

    if (request.onClose) known.closeListeners.add(request.onClose);
    withWindow(known, (window) => showAgain(window, route, request));
    const { window } = known;
    if (!window || (await window.isResponding(HANGS_AFTER_MS))) return window?.id;
    // It has closed during the wait, or another request has found out first.
    if (openWindows.get(type) !== known) return openWindows.get(type)?.window?.id;

    log(`[windowManager] the window of type ${type} hangs: a new one takes its place`);
    const waiting = [...known.closeListeners];
    known.closeListeners.clear();
    window.destroy();
    return openNew(route, request, waiting);
  }

  async function openNew(route: WindowRoute, request: WindowRequest, waiting: (() => void)[] = []): Promise<WindowId> {
    const { type, title: _, showing, ...usual }: WindowKind = windowKinds[route];
    const closeListeners = [atClose[route], ...waiting, request.onClose].filter((listener) => listener !== undefined);
    const entry: OpenWindow = { postponed: [], closeListeners: new Set(closeListeners) };
    if (!request.isOneOfMany) openWindows.set(type, entry);
    try {
      const option = { resizable: true, ...usual, ...(await centre(request.size ?? usual)), ...request.option };
      const shows = { component: route, title: titleOf(route, request), params: request.params ?? {} };
      entry.window = await factory.createWindow(shows, option, showing);
    } catch (error) {
      log(`[windowManager] no window of type ${type}: ${error}`);
      hasClosed(type, entry);
      throw error;
    }
    follow(type, entry, entry.window);
    openListener?.(route, entry.window);
    for (const act of entry.postponed.splice(0)) act(entry.window);
    return entry.window.id;
  }

  function showAgain(window: ShellWindow, route: WindowRoute, request: WindowRequest): void {
    const { [route]: name }: Partial<Record<WindowRoute, keyof NewsMessages>> = windowNews;
    const title = titleOf(route, request);
    const { showing }: WindowKind = windowKinds[route];
    if (window.isMinimized()) window.restore();
    if (showing === "inactive") window.moveTop();
    else if (showing === "hidden") window.focus();
    else window.show(); // it may have left with the main window
    factory.onceDrawn(window, () => {
      if (title) window.send("updateWinTitle", title);
      const news = request.news ?? request.params;
      if (name && news !== undefined) window.send(name, ...([news] as NewsMessages[typeof name]));
    });
  }

  function follow(type: WindowKind["type"], entry: OpenWindow, window: ShellWindow): void {
    retirements.set(window, () => hasClosed(type, entry));
    window.on("focus", () => window.send("winfocusAction", type));
    window.on("blur", () => {
      window.send("winblurAction", type);
      if (type === WindowType.emotionPicker) window.send("window_blur_event");
    });
    window.on("close", (request) => {
      if (!decidingWindows.has(window.id)) return hasClosed(type, entry);
      request.refuse();
      window.send("onWinClose");
    });
    window.once("closed", () => {
      const isLost = decidingWindows.delete(window.id);
      // Its page would have ended the call, had it not died. Otherwise a session may run by now.
      if (isLost && type === WindowType.remoteCallingWin) leaveRoom("remoteRoomId");
      hasClosed(type, entry);
    });
    closeWhenHanging(window);
  }

  function closeWhenHanging(window: ShellWindow): void {
    const look = async () => {
      if (window.isDestroyed()) return;
      // Asked twice: a question gets lost when the page is just being loaded anew.
      const responds = (await window.isResponding(GIVEN_UP_AFTER_MS)) || (await window.isResponding(HANGS_AFTER_MS));
      if (responds || window.isDestroyed()) return closeWhenHanging(window);
      log(`[windowManager] window ${window.id} is closed: its page hangs`);
      window.destroy();
    };
    setTimeout(look, LOOKS_EVERY_MS).unref();
  }

  /** From now on the next request opens a new window, also while this one is still on its way out. */
  function hasClosed(type: WindowKind["type"], entry: OpenWindow): void {
    if (openWindows.get(type) === entry) openWindows.delete(type);
    tellClose(entry);
  }

  function tellClose({ closeListeners }: OpenWindow): void {
    const listeners = [...closeListeners];
    closeListeners.clear();
    for (const listener of listeners) listener();
  }

  function windowOf(type: WindowType): ShellWindow | undefined {
    return type === WindowType.main ? sharedObject.mainWindow : openWindows.get(type)?.window;
  }

  return {
    openWin,
    showAgain,
    windowOf,
    pointerDisplay,
    centre,
    letDecide: ({ id }: ShellWindow, decides: boolean) => {
      if (decides) decidingWindows.add(id);
      else decidingWindows.delete(id);
    },
    retire: (window: ShellWindow) => retirements.get(window)?.(),
    /** Hears of each new window, with what it shows. */
    onOpen: (listener: typeof openListener) => {
      openListener = listener;
    },
    isOpenWithType: (type: WindowType) => windowOf(type) !== undefined,
    closeWin: (...types: WindowType[]) => {
      for (const type of types) {
        if (type === WindowType.main) sharedObject.mainWindow?.close();
        else
          withWindow(openWindows.get(type), (window) => {
            decidingWindows.delete(window.id); // whoever asks for it has decided
            window.close();
          });
      }
    },
  };
}

function withWindow(entry: OpenWindow | undefined, act: (window: ShellWindow) => void): void {
  if (entry?.window) act(entry.window);
  else entry?.postponed.push(act);
}

function titleOf(route: WindowRoute, request: WindowRequest): string | undefined {
  const { title }: WindowKind = windowKinds[route];
  return request.title || title?.();
}
