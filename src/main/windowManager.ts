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
import type { GoingOn } from "./goingOn.ts";
import type { LogicWindowFactory } from "./logicWindowFactory.ts";
import type { MultiDisplayTool } from "./multiDisplayTool.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { sharedObject } from "./sharedObject.ts";
import { type WindowKind, windowKinds } from "./windowManagerKinds.ts";
import { centredBounds } from "./windowManagerPlaces.ts";

interface WindowRequest {
  /** The parameters for the page of a new window. */
  params?: object;
  /** What the page of an open window gets instead of `params`. */
  news?: unknown;
  title?: string;
  size?: Size;
  /** Replaces the usual options of this kind of window. */
  option?: WindowOption;
  /** Called once when the window has closed, also if another request had opened it. */
  onClose?: () => void;
  /** The window that gets what is chosen in this one. Without it nobody would. */
  closesWith?: ShellWindow;
  /** Replaces the usual way in which this kind of window appears. */
  showing?: WindowKind["showing"];
  /** Whether further windows of this type may be open. Such a window cannot be found by its type. */
  isOneOfMany?: boolean;
}

/** Requires parameters and news only for pages that use them. */
type RequestFor<Route extends WindowRoute> = Omit<WindowRequest, "params" | "news"> &
  (WindowParams[Route] extends Nothing ? unknown : { params: WindowParams[Route] }) &
  (Route extends keyof OtherNews ? { news: OtherNews[Route] } : unknown);
/** The request can be left out for windows whose page needs no data. */
type RequestArgs<Route extends WindowRoute> =
  object extends RequestFor<Route> ? [request?: RequestFor<Route>] : [request: RequestFor<Route>];

/**
 * A page that does not answer for this long is replaced when its window is opened again. It is not shorter because
 * pages may be busy for a moment and may hold unsaved text.
 */
const HANGS_AFTER_MS = 2000;
/** A page that does not answer for this long is closed. Nobody could close it, because its page draws the title bar. */
const GIVEN_UP_AFTER_MS = 15_000;
const LOOKS_EVERY_MS = 3000;

interface OpenWindow {
  /** Missing while the window is being made. */
  window?: ShellWindow;
  /** What is to be done with the window once it exists. */
  postponed: ((window: ShellWindow) => void)[];
  /** Called when the window has closed. Everybody who has asked for it may add one. */
  closeListeners: Set<() => void>;
  /** Of those who have asked for it, only the last one gets what is chosen. */
  chooser?: ShellWindow;
}

interface Surroundings {
  shell: Shell;
  factory: LogicWindowFactory;
  displays: MultiDisplayTool;
  bridge: Pick<NativeBridge, "addonInvoke" | "writeMainLog">;
  goingOn: Pick<GoingOn, "noteRequest">;
}

export type WindowManager = ReturnType<typeof createWindowManager>;

/** Opens the client's windows and keeps track of them. Most types have at most one open window. */
export function createWindowManager({ shell, factory, displays, bridge, goingOn }: Surroundings) {
  const log = bridge.writeMainLog;
  const logFailure = (error: unknown) => log(`[windowManager] ${error}`);
  const openWindows = new Map<WindowKind["type"], OpenWindow>();
  /** Windows whose page decides whether they may close, because the person may lose something. */
  const decidingWindows = new Set<WindowId>();
  /** Windows that were opened without the focus. */
  const inactiveWindows = new Set<ShellWindow>();
  const places = new WeakMap<ShellWindow, { type: WindowKind["type"]; entry: OpenWindow }>();
  /** Windows that only tell how something has ended. */
  const retired = new Map<WindowKind["type"], ShellWindow>();
  let openListener: ((route: WindowRoute, window: ShellWindow) => void) | undefined;

  const atClose: Partial<Record<WindowRoute, () => void>> = {
    updateApplication: () => sharedObject.mainWindow?.send("updateWindow_will_close"),
    authWin: () => void bridge.addonInvoke("profile/closeActiveAuthorization").catch(logFailure),
    authPassiveWin: () => {
      bridge.addonInvoke("profile/sendCancelAuthMessage").catch(logFailure);
      // Only the invitation ends here. An authorisation that is running (1) goes on.
      if (sharedObject.permission.authing === 2) sharedObject.permission.authing = 0;
    },
    voip: () => leaveRoom("voipRoomId"),
    meetingProgram: () => leaveRoom("voipRoomId"),
    remote: endRemoteControl,
    remoteInviteBarWin: endRemoteControl,
  };

  /**
   * Leaves the call or meeting when its window has closed, or could not be opened. Otherwise microphone and screen
   * would stay shared without the person noticing.
   */
  function leaveRoom(place: "voipRoomId" | "remoteRoomId"): void {
    const roomId = sharedObject[place];
    sharedObject[place] = null; // so that quitting does not close the room again
    if (roomId) bridge.addonInvoke("voip/closeVoipRoom", { roomId, reason: 1 }).catch(logFailure);
  }

  function endRemoteControl(): void {
    leaveRoom("remoteRoomId");
    for (const window of shell.windows()) window.send("showRemoteTip", false, {});
  }

  /** The display at the pointer, which the person is most likely looking at. */
  async function pointerDisplay(): Promise<Display> {
    return shell.getDisplayNearestPoint(await shell.getCursorScreenPoint());
  }

  /** The middle of the main window, or of the part that is visible if its display has changed. */
  async function centre(size: Size): Promise<Bounds> {
    const saved = sharedObject.homeWinBounds;
    return centredBounds(size, await pointerDisplay(), saved && { ...saved, ...displays.getVisibleBounds(saved) });
  }

  /**
   * Opens the window or shows the one that is open. Answers with its id, or with nothing if another request is still
   * opening it.
   */
  async function openWin<Route extends WindowRoute>(
    route: Route,
    ...args: RequestArgs<Route>
  ): Promise<WindowId | undefined> {
    const request: WindowRequest = args[0] ?? {};
    const { type, showing: usually }: WindowKind = windowKinds[route];
    const { showing = usually } = request;
    if (showing !== "inactive" && showing !== "late") goingOn.noteRequest();
    const known = request.isOneOfMany ? undefined : openWindows.get(type);
    if (!known) return openNew(route, request);

    const { window } = known;
    if (!window) {
      waitFor(known, request);
      known.postponed.push((opened) => void showAgain(opened, route, request));
      return undefined;
    }
    // It is shown once its page has heard this, because the first letter may be there as soon as the window is.
    window.send("focusSearch");
    const responds = await window.isResponding(HANGS_AFTER_MS);
    // During the wait the window may have closed, or another request may have replaced it.
    if (openWindows.get(type) !== known) return openWin(route, ...args);
    waitFor(known, request);
    if (responds) {
      showAgain(window, route, request);
      return window.id;
    }

    log(`[windowManager] the window of type ${type} hangs: a new one takes its place`);
    const waiting = [...known.closeListeners];
    known.closeListeners.clear();
    window.destroy();
    return openNew(route, request, waiting);
  }

  function waitFor(entry: OpenWindow, { onClose, closesWith }: WindowRequest): void {
    if (onClose) entry.closeListeners.add(onClose);
    if (closesWith) closeWith(closesWith, entry);
  }

  async function openNew(route: WindowRoute, request: WindowRequest, waiting: (() => void)[] = []): Promise<WindowId> {
    const { type, title: _, showing: usually, ...usual }: WindowKind = windowKinds[route];
    const { showing = usually } = request;
    const closeListeners = [atClose[route], ...waiting, request.onClose].filter((listener) => listener !== undefined);
    const entry: OpenWindow = { postponed: [], closeListeners: new Set(closeListeners) };
    if (!request.isOneOfMany) openWindows.set(type, entry);
    retired.get(type)?.hide(); // it could cover the new one, and would get its clicks
    if (request.closesWith) closeWith(request.closesWith, entry);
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
    if (showing === "inactive") inactiveWindows.add(entry.window);
    openListener?.(route, entry.window);
    for (const act of entry.postponed.splice(0)) act(entry.window);
    return entry.window.id;
  }

  async function showAgain(window: ShellWindow, route: WindowRoute, request: WindowRequest): Promise<void> {
    const { [route]: name }: Partial<Record<WindowRoute, keyof NewsMessages>> = windowNews;
    const title = titleOf(route, request);
    const { type, showing }: WindowKind = windowKinds[route];
    if (window.isMinimized()) window.restore();
    if (showing === "inactive") window.moveTop();
    else if (showing === "hidden") window.focus();
    else window.present(); // it may have been hidden with the main window, or stand on another workspace
    const isDrawn = await factory.onceDrawn(window, () => {
      if (title) window.send("updateWinTitle", title);
      const news = request.news ?? request.params;
      if (name && news !== undefined) window.send(name, ...([news] as NewsMessages[typeof name]));
    });
    // Somebody has given up and calls again: the window for the first call has closed without a word.
    if (!isDrawn && showing === "inactive" && !openWindows.has(type)) openNew(route, request).catch(() => {});
  }

  function follow(type: WindowKind["type"], entry: OpenWindow, window: ShellWindow): void {
    places.set(window, { type, entry });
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
      inactiveWindows.delete(window);
      if (retired.get(type) === window) retired.delete(type);
      const isLost = decidingWindows.delete(window.id);
      // Normally the page ends the session itself before it closes. If the page has died, it has to be done here.
      if (isLost && type === WindowType.remoteCallingWin) leaveRoom("remoteRoomId");
      hasClosed(type, entry);
    });
    closeWhenHanging(window);
  }

  function closeWhenHanging(window: ShellWindow): void {
    const look = async () => {
      if (window.isDestroyed()) return;
      // Asked twice, because a question is lost while the page is being loaded again.
      const responds = (await window.isResponding(GIVEN_UP_AFTER_MS)) || (await window.isResponding(HANGS_AFTER_MS));
      if (responds || window.isDestroyed()) return closeWhenHanging(window);
      log(`[windowManager] window ${window.id} is closed: its page hangs`);
      window.destroy();
    };
    setTimeout(look, LOOKS_EVERY_MS).unref();
  }

  function closeWith(chooser: ShellWindow, entry: OpenWindow): void {
    if (entry.chooser === chooser) return;
    entry.chooser = chooser;
    const leave = () => entry.chooser === chooser && close(entry);
    chooser.once("closed", leave);
    entry.closeListeners.add(() => chooser.off("closed", leave));
  }

  /** Whoever closes it this way has decided already. */
  function close(entry: OpenWindow | undefined): void {
    withWindow(entry, (window) => {
      decidingWindows.delete(window.id);
      window.close();
    });
  }

  /** Makes room for another window of its kind. */
  function leavePlace(window: ShellWindow): WindowKind["type"] | undefined {
    const place = places.get(window);
    if (place) hasClosed(place.type, place.entry);
    return place?.type;
  }

  /** Forgets the window, so that the next request opens a new one even if this one is still closing. */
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
    retire: (window: ShellWindow) => {
      const type = leavePlace(window);
      if (type !== undefined) retired.set(type, window);
    },
    letWorkOn: (window: ShellWindow) => {
      leavePlace(window);
      window.hide();
    },
    /** The listener is called for each new window. */
    onOpen: (listener: typeof openListener) => {
      openListener = listener;
    },
    ringing: () => [...inactiveWindows].filter((window) => window.isVisible()),
    isOpenWithType: (type: WindowType) => windowOf(type) !== undefined,
    closeWin: (...types: WindowType[]) => {
      for (const type of types) {
        if (type === WindowType.main) sharedObject.mainWindow?.close();
        else close(openWindows.get(type));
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
