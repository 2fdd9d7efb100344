import { isDeepStrictEqual } from "node:util";
import x11, { type RandR, type Shape, type XClient, type XDisplay, type Xinerama } from "x11";
import type { Bounds, Edges, Point, Size } from "../bridge/geometry.ts";
import { createQueue, type Queue } from "../common/queue.ts";
import { BOUNDING, rounded, SET } from "./corners.ts";
import { displayMatching, scaled } from "./displays.ts";
import { reportFault } from "./faults.ts";
import { type Monitor, readMonitors } from "./monitors.ts";
import { NewWindows } from "./newWindows.ts";
import { OtherWindows } from "./otherWindows.ts";
import { draggedBounds, readPointer } from "./pointer.ts";
import { withOurLimits } from "./sizeHints.ts";
import { WindowManager } from "./windowManager.ts";
import { ATOM, EVENT, REPLACE, WITHOUT_GROUND } from "./x11Codes.ts";
import { type Atoms, ask, connectToDisplay, internAtoms, readNumbers, treeOf, type XWindow } from "./xConnection.ts";

/** The properties of a window that the window manager can change, usually for the person. */
export interface WindowState {
  bounds: Bounds;
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
}

/** States of a window by the names of the window manager's standard. */
export type StateName =
  "FULLSCREEN" | "MAXIMIZED_VERT" | "MAXIMIZED_HORZ" | "ABOVE" | "SKIP_TASKBAR" | "STICKY" | "DEMANDS_ATTENTION";

export interface WindowSystemEvents {
  changed(window: XWindow, state: WindowState): void;
  /** Called when the browser no longer draws the window, because it is in the task bar only. */
  undrawn?(window: XWindow, isStill: () => boolean): void;
  focused(window: XWindow | undefined): void;
  displaysChanged(): void;
  /** Called for old screen savers that do not report to the desktop's bus. */
  screenSaved(isSaved: boolean): void;
  /** Called when a program wants this window to be in front. */
  frontAsked?(window: XWindow): void;
}

/** With the focus, without it, also below the window that has it, or only in the task bar. */
export type Showing = "active" | "inactive" | "behind" | "minimized";

interface OwnWindow {
  state: WindowState;
  /** Whether the window manager draws a frame. Our own pages draw their title bar themselves. */
  hasFrame: boolean;
  shown: boolean;
  /** The window that contains this one while it is not shown on the desktop. */
  home: XWindow;
  wantedStates: Set<StateName>;
  /** The window above which this one stays. */
  owner?: XWindow;
  minimum?: Size;
  maximum?: Size;
  /** The bounds before we have maximised the window. */
  former?: Bounds;
  /**
   * Whether the window manager does not know the former bounds: the window was maximised when it appeared, or the scale
   * has changed since.
   */
  restoredByUs?: boolean;
  /** The radius of the window's round corners. */
  corner?: number;
  /**
   * Runs the steps for this window one after the other. Showing, hiding and moving need several messages to the window
   * manager.
   */
  inTurn: Queue;
  /** Whether the browser draws the window. On another workspace it does, although the window counts as minimised. */
  isDrawn: boolean;
  /** Whether the window manager has reported that it manages the window. */
  isManaged: boolean;
  managedRead?: () => void;
  /** Whether the window was first shown in the task bar only and has not had the focus yet. */
  isUnused?: boolean;
}

/** A maximised window has both states. */
export const MAXIMIZED = ["MAXIMIZED_VERT", "MAXIMIZED_HORZ"] as const;
const [WITHDRAWN, NORMAL, ICONIC] = [0, 1, 3];
const ALL_WORKSPACES = 0xffffffff;
const POINTER_ROOT = 1;
const STATE_HINT = 2;
/** How long to wait for an answer of the window manager before looking whether there is one at all. */
const MANAGER_ANSWERS_WITHIN_MS = 300;
/** How long a busy window manager may take. Some never answer in rare cases, and the window's next steps wait for it. */
const BUSY_MANAGER_ANSWERS_WITHIN_MS = 2000;

/** Controls our own windows on the display: removes their frames before they are seen, shows, hides and moves them. */
export class WindowSystem {
  readonly newWindows: NewWindows;
  readonly otherWindows: OtherWindows;
  readonly manager: WindowManager;
  readonly #x: XClient;
  readonly #root: number;
  readonly #screen: Size;
  readonly #atoms: Atoms;
  readonly #xinerama: Xinerama | undefined;
  /** A window that is never shown. The windows inside it are hidden, but their pages load and paint. */
  readonly #limbo: number;
  readonly #windows = new Map<XWindow, OwnWindow>();
  readonly #events: WindowSystemEvents;
  #shape: Shape | undefined;

  static async connect(events: WindowSystemEvents): Promise<WindowSystem> {
    const display = await connectToDisplay();
    const x = display.client;
    const [atoms, randr, xinerama] = await Promise.all([
      internAtoms(x),
      ask<RandR>((reply) => x.require("randr", reply)).catch(() => undefined),
      ask<Xinerama>((reply) => x.require("xinerama", reply)).catch(() => undefined),
    ]);
    const system = new WindowSystem(display, atoms, { randr, xinerama }, events);
    await system.cursor(); // once the display answers, it tells of every window that opens from now on
    return system;
  }

  private constructor(
    display: XDisplay,
    atoms: Atoms,
    { randr, xinerama }: { randr: RandR | undefined; xinerama: Xinerama | undefined },
    events: WindowSystemEvents,
  ) {
    const [screen] = display.screen;
    if (!screen) throw new Error("The display has no screen");
    this.#x = display.client;
    this.#root = screen.root;
    this.#screen = { width: screen.pixel_width, height: screen.pixel_height };
    this.#atoms = atoms;
    this.#xinerama = xinerama;
    this.#events = events;
    this.newWindows = new NewWindows(display, this.#root, atoms, {
      windows: () => [...this.#windows.keys()],
      take: (window) => this.#prepareNew(window),
    });
    this.otherWindows = new OtherWindows(this.#x, this.#root, atoms, {
      has: (window) => this.#windows.has(window),
      minimize: (window) => this.minimize(window),
      focus: (window) => this.focus(window),
      keepAbove: async (window, owner) => {
        if (await this.manager.letsDialogsJoin()) this.#nameOwner(window, owner);
      },
    });
    this.manager = new WindowManager(this.#x, this.#root, atoms);
    this.#limbo = this.#x.AllocID();
    this.#x.CreateWindow(this.#limbo, this.#root, -100, -100, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
    this.#x.ChangeWindowAttributes(this.#root, {
      eventMask: x11.eventMask.SubstructureNotify | x11.eventMask.PropertyChange,
    });
    randr?.SelectInput(this.#root, randr.NotifyMask.ScreenChange);
    this.#x.on("event", (event) => {
      if (event.name === "RRScreenChangeNotify") this.#events.displaysChanged();
      else if (event.name === "ShapeNotify") this.#shapeChanged(event.window, event.shaped === 1);
      else if (event.type === EVENT.create && event.parent === this.#root)
        this.newWindows.appeared(event.wid, event.overrideRedirect);
      else if (event.type === EVENT.message && event.message_type === atoms._NET_ACTIVE_WINDOW)
        this.#events.frontAsked?.(event.wid);
      else if (event.type === EVENT.property) this.#propertyChanged(event.wid, event.atom);
      else if (event.type === EVENT.reparent) this.#keepHidden(event.wid);
      else if (event.type === EVENT.configure) this.#readBounds(event.wid);
      else if (event.type === EVENT.destroy) this.#windows.delete(event.wid);
    });
  }

  #writeFrame(window: XWindow, hasFrame: boolean) {
    const { _MOTIF_WM_HINTS } = this.#atoms;
    this.#x.ChangeProperty(REPLACE, window, _MOTIF_WM_HINTS, _MOTIF_WM_HINTS, 32, [2, 0, +hasFrame, 0, 0]);
  }

  /** The browser asks for a frame again when it has read the desktop's theme. */
  async #keepFrame(window: XWindow, { hasFrame }: OwnWindow) {
    const [, , found] = await readNumbers(this.#x, window, this.#atoms._MOTIF_WM_HINTS);
    if (found !== +hasFrame) this.#writeFrame(window, hasFrame);
  }

  #prepareNew(window: XWindow) {
    this.#writeFrame(window, false);
    this.#x.ChangeWindowAttributes(window, WITHOUT_GROUND);
    this.#x.ChangeProperty(REPLACE, window, this.#atoms.WM_CLASS, ATOM.STRING, 8, "kelvo\0Kelvo\0");
    this.#x.ReparentWindow(window, this.#limbo, 0, 0);
    this.#x.ChangeWindowAttributes(window, { overrideRedirect: 0 });
    const own: OwnWindow = {
      state: { bounds: { x: 0, y: 0, width: 0, height: 0 }, minimized: false, maximized: false, fullScreen: false },
      hasFrame: false,
      shown: false,
      home: this.#limbo,
      wantedStates: new Set(),
      inTurn: createQueue(1),
      isDrawn: true,
      isManaged: false,
    };
    this.#windows.set(window, own);
    this.#readManaged(window, own); // the window manager may have taken the window already
  }

  // ---------- Showing and hiding ----------

  show(window: XWindow, how: Showing) {
    this.#inOrder(window, async (known) => {
      if (known.shown) return;
      // window managers look for the owner only when the window appears
      if (known.owner) await this.#allDone(known.owner);
      await this.#writeFirstState(window, how === "minimized" ? ICONIC : NORMAL);
      // From here on the window's position counts as its position on the screen, so no other step may come in between.
      known.shown = true;
      known.isUnused = how === "minimized";
      known.restoredByUs = known.wantedStates.has("MAXIMIZED_VERT");
      const { bounds } = known.state;
      const states = [...known.wantedStates].map((name) => this.#stateAtom(name));
      this.#x.ChangeProperty(REPLACE, window, this.#atoms._NET_WM_STATE, ATOM.ATOM, 32, states);
      if (how !== "active")
        this.#x.ChangeProperty(REPLACE, window, this.#atoms._NET_WM_USER_TIME, ATOM.CARDINAL, 32, [0]);
      if (known.wantedStates.has("STICKY"))
        this.#x.ChangeProperty(REPLACE, window, this.#atoms._NET_WM_DESKTOP, ATOM.CARDINAL, 32, [ALL_WORKSPACES]);
      this.#move(window, this.#root, bounds);
      this.#x.ConfigureWindow(window, bounds);
      await this.#untilManaged(window, known, true);
      for (const [other, { owner, shown }] of this.#windows)
        if (owner === window && shown) this.#nameOwner(other, owner);
      if (how === "active") this.focus(window);
      if (how === "behind") await this.#putBehind(window, known);
      if (how === "minimized") this.minimize(window); // mutter ignores the state with which a window appears
    });
  }

  async #putBehind(window: XWindow, { owner }: OwnWindow) {
    if (!owner) {
      this.#x.LowerWindow(window);
      return;
    }
    // It always lies above its owner, so window managers would put both behind all other programs.
    const [active] = await readNumbers(this.#x, this.#root, this.#atoms._NET_ACTIVE_WINDOW);
    if (active && active !== owner) this.#x.RaiseWindow(active);
  }

  standAbove(window: XWindow, owner: XWindow) {
    const known = this.#windows.get(window);
    if (!known) return;
    known.owner = owner;
    this.#nameOwner(window, owner);
  }

  /** Sent again whenever the owner reappears, because window managers forget it when the owner is hidden. */
  #nameOwner(window: XWindow, owner: XWindow) {
    this.#x.ChangeProperty(REPLACE, window, ATOM.WM_TRANSIENT_FOR, ATOM.WINDOW, 32, [owner]);
  }

  /** Shows a window of the browser itself. Its page has no title bar, so it needs a frame. */
  showFramed(window: XWindow, bounds: Bounds) {
    const known = this.#windows.get(window);
    if (known) known.hasFrame = true;
    this.#writeFrame(window, true);
    this.setBounds(window, bounds);
    this.show(window, "active");
  }

  /** Sets the state in which the window appears. */
  async #writeFirstState(window: XWindow, state: number) {
    const [flags = 0, input = 0, , ...others] = await readNumbers(this.#x, window, ATOM.WM_HINTS);
    const hints = [flags | STATE_HINT, input, state, ...Array.from({ length: 6 }, (_, at) => others[at] ?? 0)];
    this.#x.ChangeProperty(REPLACE, window, ATOM.WM_HINTS, ATOM.WM_HINTS, 32, hints);
  }

  hide(window: XWindow) {
    this.#inOrder(window, async (known) => {
      if (!known.shown) return;
      known.shown = false;
      await this.#withdraw(window, known);
      await this.#readFocus();
    });
  }

  /** Puts the window into another one of ours. It is visible whenever that one is. */
  putInto(window: XWindow, home: XWindow) {
    this.#inOrder(window, async (known) => {
      known.home = home;
      this.#move(window, home, { x: 0, y: 0 });
    });
  }

  /**
   * Moves a window that is hidden so far. Only if the display has it as mapped will it be visible there. On a busy machine
   * the window manager may have ignored the browser's request for that, because it came while the window was taken over.
   */
  #move(window: XWindow, home: XWindow, { x, y }: Point) {
    this.#x.MapWindow(window);
    this.#x.ReparentWindow(window, home, x, y);
  }

  /** Resolves when the display has carried out all steps for the window. */
  async settled(window: XWindow) {
    await this.#allDone(window);
    await this.cursor(); // the display answers this after all earlier requests
  }

  async #allDone(window: XWindow) {
    await this.#windows.get(window)?.inTurn(async () => {});
  }

  /**
   * Hides the window again if the window manager has shown it. On a busy machine it may have seen a new window before
   * that was hidden.
   */
  #keepHidden(window: XWindow) {
    this.#inOrder(window, async (known) => {
      if (known.shown) return;
      const tree = await treeOf(this.#x, window).catch(() => undefined);
      if (tree && (known.isManaged || tree.parent !== known.home)) await this.#withdraw(window, known);
    });
  }

  async #withdraw(window: XWindow, known: OwnWindow) {
    this.#x.UnmapWindow(window);
    // The window manager does not notice when a window inside one of ours is hidden, so it gets this message.
    const { SubstructureNotify, SubstructureRedirect } = x11.eventMask;
    const unmapped = { name: "UnmapNotify", event: this.#root, wid: window, fromConfigure: 0 } as const;
    this.#x.SendEvent(this.#root, 0, SubstructureNotify | SubstructureRedirect, unmapped);
    await this.#untilManaged(window, known, false); // otherwise it would take the window back
    this.#x.ReparentWindow(window, known.home, 0, 0);
    this.#x.MapWindow(window);
  }

  /**
   * Resolves when the window manager has taken or released the window. On a busy machine this can take a while. If the
   * window were shown or hidden again earlier, the window manager would mix up the two and could lose the window.
   */
  async #untilManaged(window: XWindow, known: OwnWindow, wanted: boolean) {
    const latest = performance.now() + BUSY_MANAGER_ANSWERS_WITHIN_MS;
    do await managedWithin(MANAGER_ANSWERS_WITHIN_MS, known, wanted);
    while (
      known.isManaged !== wanted &&
      this.#windows.has(window) &&
      performance.now() < latest &&
      (await this.manager.isThere())
    );
  }

  #inOrder(window: XWindow, step: (known: OwnWindow) => Promise<void>) {
    const known = this.#windows.get(window);
    // The failure is handled here, because nobody waits for the result and an unhandled rejection would end the thread
    // of all windows.
    known?.inTurn(() => step(known)).catch((error) => reportFault("An order to a window has failed", error));
  }

  focus(window: XWindow) {
    const fromPerson = 2;
    this.#x.MapWindow(window); // also restores a minimised window
    this.#x.SendClientMessage(this.#root, window, this.#atoms._NET_ACTIVE_WINDOW, 32, [fromPerson, 0, 0]);
  }

  /**
   * Brings the window to the front. The desktop changes to the window's workspace first, because otherwise some only
   * mark the window in the task bar.
   */
  present(window: XWindow) {
    this.#inOrder(window, async () => {
      const { _NET_CURRENT_DESKTOP, _NET_WM_DESKTOP } = this.#atoms;
      const [workspace = ALL_WORKSPACES] = await readNumbers(this.#x, window, _NET_WM_DESKTOP);
      if (workspace !== ALL_WORKSPACES)
        this.#x.SendClientMessage(this.#root, this.#root, _NET_CURRENT_DESKTOP, 32, [workspace, 0]);
      this.focus(window);
    });
  }

  raise(window: XWindow) {
    this.#x.RaiseWindow(window);
  }

  /**
   * Takes effect when the window is shown next. Some window managers use this state, others only the window's
   * workspace.
   */
  showOnAllWorkspaces(window: XWindow) {
    this.#windows.get(window)?.wantedStates.add("STICKY");
  }

  minimize(window: XWindow) {
    this.#x.SendClientMessage(this.#root, window, this.#atoms.WM_CHANGE_STATE, 32, [ICONIC]);
  }

  /** Marks the window in the task bar. */
  async callForAttention(window: XWindow, on: boolean) {
    if (await this.manager.marksWindows()) this.setState(window, on, "DEMANDS_ATTENTION");
  }

  setState(window: XWindow, on: boolean, ...names: [StateName, StateName?]) {
    const given = names.filter((name) => name !== undefined);
    const [first = 0, second = 0] = given.map((name) => this.#stateAtom(name));
    // Has to come after earlier changes of the size limits, or the window manager would not let the window grow. A
    // window that is still to be shown appears in the state that it had when that was asked for.
    this.#inOrder(window, async (known) => {
      for (const name of given) {
        if (on) known.wantedStates.add(name);
        else known.wantedStates.delete(name);
      }
      if (given.includes("MAXIMIZED_VERT")) await this.#prepareMaximized(window, known, on);
      if (known.shown)
        this.#x.SendClientMessage(this.#root, window, this.#atoms._NET_WM_STATE, 32, [+on, first, second, 1]);
    });
  }

  /** A hidden window gets its size from us, so that its page is painted at that size before anybody sees it. */
  async #prepareMaximized(window: XWindow, known: OwnWindow, maximized: boolean) {
    const { state, shown } = known;
    if (maximized === state.maximized) return;
    if (maximized) known.former = state.bounds;
    if (shown) return;
    const bounds = maximized ? displayMatching(await this.displays(), state.bounds).workArea : state.bounds;
    known.state = { ...state, bounds, maximized };
    this.#x.ConfigureWindow(window, { width: bounds.width, height: bounds.height });
    this.#events.changed(window, known.state);
  }

  /** Called when a window that is shown is no longer maximised, by whichever way. */
  #hasBeenRestored(window: XWindow, known: OwnWindow) {
    if (known.former && known.restoredByUs) this.#x.ConfigureWindow(window, known.former);
    known.former = undefined;
    known.restoredByUs = false;
    for (const name of MAXIMIZED) known.wantedStates.delete(name); // it stays so when it is hidden and shown again
  }

  #stateAtom(name: StateName): number {
    return this.#atoms[`_NET_WM_STATE_${name}`];
  }

  // ---------- Place and size ----------

  setBounds(window: XWindow, change: Partial<Bounds>) {
    const known = this.#windows.get(window);
    if (!known) return;
    const bounds = { ...known.state.bounds, ...change };
    known.state = { ...known.state, bounds };
    this.#events.changed(window, known.state);
    // Has to come after earlier changes of the size limits, because the window manager refuses other sizes.
    this.#inOrder(window, async (known) => {
      this.#x.ConfigureWindow(window, known.shown ? change : { width: bounds.width, height: bounds.height });
      this.#cutCorners(window, known);
    });
  }

  setSizeLimits(window: XWindow, minimum: Size | undefined, maximum: Size | undefined) {
    const known = this.#windows.get(window);
    if (!known) return;
    known.minimum = minimum;
    known.maximum = maximum;
    // Has to be written before the window is shown, or the window manager keeps it at its old size.
    this.#inOrder(window, (known) => this.#writeSizeHints(window, known));
  }

  /**
   * Writes our size limits again, because the browser replaces them from time to time. While it makes the window, its
   * own request for a position can get lost between our reading and writing, so that is always ours too.
   */
  async #writeSizeHints(window: XWindow, { minimum, maximum }: OwnWindow) {
    const written = await readNumbers(this.#x, window, this.#atoms.WM_NORMAL_HINTS);
    const wanted = withOurLimits(written, minimum, maximum);
    if (wanted) this.#x.ChangeProperty(REPLACE, window, this.#atoms.WM_NORMAL_HINTS, ATOM.WM_SIZE_HINTS, 32, wanted);
  }

  async roundCorners(window: XWindow, radius: number) {
    const known = this.#windows.get(window);
    if (!known || !(await this.manager.canRoundCorners())) return;
    this.#shape ??= await ask<Shape>((reply) => this.#x.require("shape", reply));
    known.corner = radius;
    this.#shape.SelectInput(window, 1);
    this.#cutCorners(window, known);
  }

  #cutCorners(window: XWindow, { corner, state: { bounds } }: OwnWindow) {
    if (corner) this.#shape?.Rectangles(SET, BOUNDING, window, 0, 0, rounded({ ...bounds, x: 0, y: 0 }, corner));
  }

  /** The browser removes the round corners when the window's size changes. */
  #shapeChanged(window: XWindow, isCut: boolean) {
    const known = this.#windows.get(window);
    if (known && !isCut) this.#cutCorners(window, known);
  }

  /** Moves the window with the pointer until the button is released, or only the given edges. */
  async followPointer(window: XWindow, held: Point, edges?: Edges) {
    const known = this.#windows.get(window);
    if (!known) return;
    const drag = { start: known.state.bounds, held, edges, minimum: known.minimum };
    for await (const wanted of draggedBounds(() => readPointer(this.#x, this.#root), drag)) {
      if (!this.#windows.has(window)) return;
      const { bounds } = known.state;
      if (!isDeepStrictEqual({ ...bounds, ...wanted }, bounds)) this.setBounds(window, wanted);
    }
  }

  async cursor(): Promise<Point> {
    const { x, y } = await readPointer(this.#x, this.#root);
    return { x, y };
  }

  // ---------- Messages of the window manager ----------

  async #propertyChanged(window: XWindow, atom: number) {
    const { _MOTIF_WM_HINTS, _NET_WM_STATE, WM_NORMAL_HINTS, WM_STATE } = this.#atoms;
    const { _NET_ACTIVE_WINDOW, _NET_CLIENT_LIST, _NET_WORKAREA, _SCREENSAVER_STATUS } = this.#atoms;
    if (window === this.#root) {
      if (atom === _NET_ACTIVE_WINDOW) await this.#readFocus();
      else if (atom === _NET_CLIENT_LIST) await this.otherWindows.leadKeysToDialogs();
      else if (atom === _NET_WORKAREA) this.#events.displaysChanged();
      else if (atom === _SCREENSAVER_STATUS) {
        const [state = 0] = await readNumbers(this.#x, this.#root, _SCREENSAVER_STATUS);
        this.#events.screenSaved(state !== 0);
      }
      return;
    }
    const known = this.#windows.get(window);
    if (!known) {
      if (atom === _MOTIF_WM_HINTS) await this.newWindows.frameNamed(window);
    } else if (atom === _MOTIF_WM_HINTS) {
      await this.#keepFrame(window, known);
    } else if (atom === WM_STATE) {
      await this.#readManaged(window, known);
    } else if (atom === _NET_WM_STATE) {
      if (known.shown) await this.#readState(window, known);
    } else if (atom === WM_NORMAL_HINTS) {
      await this.#writeSizeHints(window, known);
    }
  }

  async #readManaged(window: XWindow, known: OwnWindow) {
    const [state = WITHDRAWN] = await readNumbers(this.#x, window, this.#atoms.WM_STATE);
    known.isManaged = state !== WITHDRAWN;
    known.managedRead?.();
    if (known.shown) await this.#readState(window, known);
    else if (known.isManaged) this.#keepHidden(window);
  }

  async #readState(window: XWindow, known: OwnWindow) {
    const [[wmState], atoms] = await Promise.all([
      readNumbers(this.#x, window, this.#atoms.WM_STATE),
      readNumbers(this.#x, window, this.#atoms._NET_WM_STATE),
    ]);
    if (!known.shown) return; // the window manager removes the state of a hidden window
    const has = (name: StateName) => atoms.includes(this.#stateAtom(name));
    if (known.state.minimized && wmState === NORMAL)
      this.manager.showAnew(window, () => this.#windows.get(window)?.state.bounds);
    const maximized = MAXIMIZED.every(has);
    if (known.state.maximized && !maximized) this.#hasBeenRestored(window, known);
    known.state = {
      ...known.state,
      minimized: wmState === ICONIC,
      maximized,
      fullScreen: has("FULLSCREEN"),
    };
    this.#events.changed(window, known.state);
    const wasDrawn = known.isDrawn;
    known.isDrawn = !atoms.includes(this.#atoms._NET_WM_STATE_HIDDEN);
    if (wasDrawn && !known.isDrawn)
      this.#events.undrawn?.(window, () => this.#windows.get(window) === known && known.shown && !known.isDrawn);
  }

  async #readBounds(window: XWindow) {
    const known = this.#windows.get(window);
    if (!known) return;
    const [size, place] = await Promise.all([
      ask<Size>((reply) => this.#x.GetGeometry(window, reply)),
      ask<{ destX: number; destY: number }>((reply) => this.#x.TranslateCoordinates(window, this.#root, 0, 0, reply)),
    ]).catch(() => []);
    if (!size || !place) return;
    const at = known.shown ? { x: place.destX, y: place.destY } : known.state.bounds;
    const bounds = { x: at.x, y: at.y, width: size.width, height: size.height };
    known.state = { ...known.state, bounds };
    this.#events.changed(window, known.state);
  }

  /**
   * To be called when pages have got `ratio` times as many pixels for each of their units. Windows grow or shrink with
   * their pages, so that nothing in them is cut off, also those that are hidden or about to be shown. The states of all
   * windows are told again in the new units.
   */
  rescale(ratio: number, displays: Pick<Monitor, "bounds" | "workArea">[]) {
    for (const [window, known] of this.#windows) {
      const { state, home, minimum, maximum } = known;
      const { workArea } = displayMatching(displays, state.bounds);
      const fitting = ({ width, height }: Size) => ({
        width: Math.min(Math.round(width * ratio), workArea.width),
        height: Math.min(Math.round(height * ratio), workArea.height),
      });
      const resized = (bounds: Bounds) => {
        const { width, height } = fitting(bounds);
        const x = Math.max(workArea.x, Math.min(bounds.x, workArea.x + workArea.width - width));
        const y = Math.max(workArea.y, Math.min(bounds.y, workArea.y + workArea.height - height));
        return { x, y, width, height };
      };
      const isInside = home !== this.#limbo; // whoever has put it there gives it its size
      if (!isInside) this.setSizeLimits(window, minimum && fitting(minimum), maximum && scaled(maximum, ratio));
      if (known.former) {
        known.former = resized(known.former);
        known.restoredByUs = true;
      }
      if (isInside || state.maximized || state.fullScreen) this.#events.changed(window, state);
      else this.setBounds(window, resized(state.bounds));
    }
  }

  async #readFocus() {
    const [active = 0] = await readNumbers(this.#x, this.#root, this.#atoms._NET_ACTIVE_WINDOW);
    const known = this.#windows.get(active);
    // If no other window is open, some window managers still report the hidden one.
    this.#events.focused(known?.shown ? active : undefined);
    if (known?.shown && known.isUnused) {
      // In a window that was first shown minimised, the browser only handles keys from the second time on that it gets
      // the focus.
      known.isUnused = false;
      this.#x.SetInputFocus(POINTER_ROOT, POINTER_ROOT);
      this.focus(active);
    }
  }

  // ---------- Displays ----------

  async displays(): Promise<Monitor[]> {
    const workArea = await readNumbers(this.#x, this.#root, this.#atoms._NET_WORKAREA);
    return readMonitors(this.#xinerama, this.#screen, workArea);
  }

  close() {
    this.#x.terminate();
  }
}

/** Resolves when the window manager has taken or released the window, or after this time. */
function managedWithin(ms: number, window: OwnWindow, wanted: boolean): Promise<void> {
  return new Promise((resolve) => {
    window.managedRead = () => {
      if (window.isManaged === wanted) resolve();
    };
    window.managedRead();
    setTimeout(resolve, ms);
  });
}
