import { isDeepStrictEqual } from "node:util";
import x11, { type RandR, type ScreenSaver, type Shape, type XClient, type XDisplay, type Xinerama } from "x11";
import type { Bounds, Edges, Point, Size } from "../bridge/geometry.ts";
import { createQueue, type Queue } from "../common/queue.ts";
import { BOUNDING, rounded, SET } from "./corners.ts";
import { type Monitor, readMonitors } from "./monitors.ts";
import { NewWindows } from "./newWindows.ts";
import { draggedBounds, readPointer } from "./pointer.ts";
import {
  type Atoms,
  ask,
  connectToDisplay,
  internAtoms,
  readNumbers,
  readText,
  treeOf,
  type XWindow,
} from "./xConnection.ts";

/** What the window manager, or the person through it, can change. */
export interface WindowState {
  bounds: Bounds;
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
}

/** Extra states a window manager keeps for a window, named as it names them. */
export type StateName =
  "FULLSCREEN" | "MAXIMIZED_VERT" | "MAXIMIZED_HORZ" | "ABOVE" | "SKIP_TASKBAR" | "STICKY" | "DEMANDS_ATTENTION";

export interface WindowSystemEvents {
  changed(window: XWindow, state: WindowState): void;
  focused(window: XWindow | undefined): void;
  displaysChanged(): void;
  /** Told by screen savers that are older than the desktop's bus. */
  screenSaved(isSaved: boolean): void;
}

/** With the focus, without it, or only in the task bar. */
export type Showing = "active" | "inactive" | "minimized";

interface Dressed {
  state: WindowState;
  /** Of the window manager. Our pages draw their own title bar. */
  hasFrame: boolean;
  shown: boolean;
  /** The window in which it lies while it is not shown. */
  home: XWindow;
  wantedStates: Set<StateName>;
  /** The window above which it stands. */
  owner?: XWindow;
  minimum?: Size;
  maximum?: Size;
  /** Radius of the corners that are cut out of it. */
  corner?: number;
  /** Showing, hiding and moving take a few steps with the window manager, and the next has to wait for the last. */
  inTurn: Queue;
  /** Whether the window manager has it in its hands, as far as that has said so. */
  isManaged: boolean;
  managedRead?: () => void;
  /** It has come minimised, and nobody has used it since. */
  isUnused?: boolean;
}

const EVENT = { create: 16, destroy: 17, reparent: 21, configure: 22, property: 28 };
const ATOM = { ATOM: 4, CARDINAL: 6, STRING: 31, WINDOW: 33, WM_HINTS: 35, WM_SIZE_HINTS: 41, WM_TRANSIENT_FOR: 68 };
const [WITHDRAWN, NORMAL, ICONIC] = [0, 1, 3];
const ALL_WORKSPACES = 0xffffffff;
const REPLACE = 0;
const POINTER_ROOT = 1;
const STATE_HINT = 2;
const SIZE_HINT = { minimum: 16, maximum: 32 };
const LARGEST_SIDE = 32767;
/** Without a window manager nobody says that a window was taken or released. */
const MANAGER_ANSWERS_WITHIN_MS = 300;
/** After a window has come back: until the browser has painted what has changed meanwhile. */
const SHOWN_ANEW_AFTER_MS = [300, 600, 1000, 1500, 2500, 4000];

/** The desktop's windows, as far as they are ours: dressed without a frame before they are seen, hidden, shown, moved. */
export class WindowSystem {
  readonly newWindows: NewWindows;
  readonly #x: XClient;
  readonly #root: number;
  readonly #screen: Size;
  readonly #atoms: Atoms;
  readonly #xinerama: Xinerama | undefined;
  /** Never mapped: what lies in it is hidden, yet loads and paints there. */
  readonly #limbo: number;
  readonly #windows = new Map<XWindow, Dressed>();
  readonly #events: WindowSystemEvents;
  #hiddenOthers: XWindow[] = [];
  #shape: Shape | undefined;
  /** Copies what is seen of a window, with those that lie in it. */
  #pen: number | undefined;

  static async connect(events: WindowSystemEvents): Promise<WindowSystem> {
    const display = await connectToDisplay();
    const x = display.client;
    const [atoms, randr, xinerama] = await Promise.all([
      internAtoms(x),
      ask<RandR>((reply) => x.require("randr", reply)).catch(() => undefined),
      ask<Xinerama>((reply) => x.require("xinerama", reply)).catch(() => undefined),
    ]);
    return new WindowSystem(display, atoms, { randr, xinerama }, events);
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
      take: (window) => this.#dress(window),
    });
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

  /** The browser asks for a frame again once it has read the desktop's theme. */
  async #keepFrame(window: XWindow, { hasFrame }: Dressed) {
    const [, , found] = await readNumbers(this.#x, window, this.#atoms._MOTIF_WM_HINTS);
    if (found !== +hasFrame) this.#writeFrame(window, hasFrame);
  }

  #dress(window: XWindow) {
    this.#writeFrame(window, false);
    this.#x.ChangeProperty(REPLACE, window, this.#atoms.WM_CLASS, ATOM.STRING, 8, "kelvo\0Kelvo\0");
    this.#x.ReparentWindow(window, this.#limbo, 0, 0);
    this.#x.ChangeWindowAttributes(window, { overrideRedirect: 0 });
    const dressed: Dressed = {
      state: { bounds: { x: 0, y: 0, width: 0, height: 0 }, minimized: false, maximized: false, fullScreen: false },
      hasFrame: false,
      shown: false,
      home: this.#limbo,
      wantedStates: new Set(),
      inTurn: createQueue(1),
      isManaged: false,
    };
    this.#windows.set(window, dressed);
    this.#readManaged(window, dressed); // the window manager may have been quicker
  }

  // ---------- Showing and hiding ----------

  show(window: XWindow, how: Showing) {
    this.#inOrder(window, async (known) => {
      if (known.shown) return;
      if (known.owner) await this.#allDone(known.owner); // window managers look for it only now
      await this.#writeFirstState(window, how === "minimized" ? ICONIC : NORMAL);
      // From here on its place is taken for the one on the screen: nothing may come between.
      known.shown = true;
      known.isUnused = how === "minimized";
      const { bounds } = known.state;
      const states = [...known.wantedStates].map((name) => this.#stateAtom(name));
      this.#x.ChangeProperty(REPLACE, window, this.#atoms._NET_WM_STATE, ATOM.ATOM, 32, states);
      if (how !== "active")
        this.#x.ChangeProperty(REPLACE, window, this.#atoms._NET_WM_USER_TIME, ATOM.CARDINAL, 32, [0]);
      if (known.wantedStates.has("STICKY"))
        this.#x.ChangeProperty(REPLACE, window, this.#atoms._NET_WM_DESKTOP, ATOM.CARDINAL, 32, [ALL_WORKSPACES]);
      this.#x.ReparentWindow(window, this.#root, bounds.x, bounds.y);
      this.#x.ConfigureWindow(window, bounds);
      await untilManaged(known, true);
      for (const [other, { owner, shown }] of this.#windows)
        if (owner === window && shown) this.#nameOwner(other, owner);
      if (how === "active") this.focus(window);
      if (how === "minimized") this.minimize(window); // mutter does not heed the first state
    });
  }

  standAbove(window: XWindow, owner: XWindow) {
    const known = this.#windows.get(window);
    if (!known) return;
    known.owner = owner;
    this.#nameOwner(window, owner);
  }

  /** Said again whenever the owner has come back: window managers have forgotten it by then. */
  #nameOwner(window: XWindow, owner: XWindow) {
    this.#x.ChangeProperty(REPLACE, window, ATOM.WM_TRANSIENT_FOR, ATOM.WINDOW, 32, [owner]);
  }

  /** One of the browser's own, which has nothing by which it could be moved or closed. */
  showFramed(window: XWindow, bounds: Bounds) {
    const known = this.#windows.get(window);
    if (known) known.hasFrame = true;
    this.#writeFrame(window, true);
    this.setBounds(window, bounds);
    this.show(window, "active");
  }

  /** How the window manager takes the window when it comes. */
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

  /** From now on the window lies in another one of ours, and is seen when that is. */
  putInto(window: XWindow, home: XWindow) {
    this.#inOrder(window, async (known) => {
      known.home = home;
      this.#x.ReparentWindow(window, home, 0, 0);
    });
  }

  /** Until the display has done all that was ordered for the window. */
  async settled(window: XWindow) {
    await this.#allDone(window);
    await this.cursor(); // answered after that
  }

  async #allDone(window: XWindow) {
    await this.#windows.get(window)?.inTurn(async () => {});
  }

  /** On a busy machine the window manager may have heard of a new window before it was hidden, and fetches it. */
  #keepHidden(window: XWindow) {
    this.#inOrder(window, async (known) => {
      if (known.shown) return;
      const tree = await treeOf(this.#x, window).catch(() => undefined);
      if (tree && (known.isManaged || tree.parent !== known.home)) await this.#withdraw(window, known);
    });
  }

  async #withdraw(window: XWindow, known: Dressed) {
    this.#x.UnmapWindow(window);
    // Of a window that lies in one of ours the window manager hears nothing else.
    const { SubstructureNotify, SubstructureRedirect } = x11.eventMask;
    const unmapped = { name: "UnmapNotify", event: this.#root, wid: window, fromConfigure: 0 } as const;
    this.#x.SendEvent(this.#root, 0, SubstructureNotify | SubstructureRedirect, unmapped);
    await untilManaged(known, false); // before that it would take the window back
    this.#x.ReparentWindow(window, known.home, 0, 0);
    this.#x.MapWindow(window);
  }

  #inOrder(window: XWindow, step: (known: Dressed) => Promise<void>) {
    const known = this.#windows.get(window);
    // Nobody waits for the outcome, and a rejection that nobody hears would end the thread of all windows.
    known?.inTurn(() => step(known)).catch((error) => console.error("An order to a window has failed:", error));
  }

  focus(window: XWindow) {
    const fromPerson = 2;
    this.#x.MapWindow(window); // brings a minimised window back
    this.#x.SendClientMessage(this.#root, window, this.#atoms._NET_ACTIVE_WINDOW, 32, [fromPerson, 0, 0]);
  }

  /** The desktop goes to the window's workspace first: else some only mark the window in their task bar. */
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

  /** From its next showing on. Some window managers heed this state, others only the workspace that a window names. */
  showOnAllWorkspaces(window: XWindow) {
    this.#windows.get(window)?.wantedStates.add("STICKY");
  }

  minimize(window: XWindow) {
    this.#x.SendClientMessage(this.#root, window, this.#atoms.WM_CHANGE_STATE, 32, [ICONIC]);
  }

  /** Of the window managers we know only i3 cannot. It leaves the wish unheard. */
  async canMinimize(): Promise<boolean> {
    return (await this.#managerName()) !== "i3";
  }

  /**
   * Marks the window in the task bar. GNOME has none: it would say by a notice that the window "is ready", before the
   * client's own notice and in its place.
   */
  async callForAttention(window: XWindow, on: boolean) {
    if (!(await this.#isGnome())) this.setState(window, on, "DEMANDS_ATTENTION");
  }

  async #isGnome(): Promise<boolean> {
    return (await this.#managerName()) === "GNOME Shell";
  }

  /** Whether the desktop leaves out what is cut out of a window. Sway and its relatives show it in black. */
  async heedsShapes(): Promise<boolean> {
    return (await this.#managerName()) !== "wlroots wm";
  }

  /** Metacity ends now and then when a window is cut while it comes or goes: corners are not worth that. */
  async #canRoundCorners(): Promise<boolean> {
    return (await this.heedsShapes()) && (await this.#managerName()) !== "Metacity";
  }

  async #managerName(): Promise<string> {
    const [manager = 0] = await readNumbers(this.#x, this.#root, this.#atoms._NET_SUPPORTING_WM_CHECK);
    return readText(this.#x, manager, this.#atoms._NET_WM_NAME);
  }

  /** Minimises the windows of all other programs, or brings back those that were. */
  async hideOthers(hidden: boolean) {
    if (hidden) {
      const all = await readNumbers(this.#x, this.#root, this.#atoms._NET_CLIENT_LIST);
      this.#hiddenOthers = all.filter((window) => !this.#windows.has(window));
      for (const window of this.#hiddenOthers) this.minimize(window);
    } else {
      for (const window of this.#hiddenOthers.splice(0)) this.#x.MapWindow(window);
    }
  }

  setState(window: XWindow, on: boolean, ...names: [StateName, StateName?]) {
    const known = this.#windows.get(window);
    if (!known) return;
    const given = names.filter((name) => name !== undefined);
    for (const name of given) {
      if (on) known.wantedStates.add(name);
      else known.wantedStates.delete(name);
    }
    const [first = 0, second = 0] = given.map((name) => this.#stateAtom(name));
    // After size limits that were lifted before: the window manager would not let the window grow.
    this.#inOrder(window, async ({ shown }) => {
      if (shown) this.#x.SendClientMessage(this.#root, window, this.#atoms._NET_WM_STATE, 32, [+on, first, second, 1]);
    });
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
    // After size limits that were set before: the window manager refuses what they do not allow.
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
    // A window manager that reads the old ones when the window is shown keeps it at its old size.
    this.#inOrder(window, (known) => this.#writeSizeLimits(window, known));
  }

  /** The browser rewrites these hints now and then; ours have to come back. */
  async #writeSizeLimits(window: XWindow, { minimum, maximum }: Dressed) {
    const written = await readNumbers(this.#x, window, this.#atoms.WM_NORMAL_HINTS);
    const hints = Array.from({ length: 18 }, (_, at) => written[at] ?? 0);
    const wanted = [...hints];
    wanted[0] = (hints[0] ?? 0) | SIZE_HINT.minimum | SIZE_HINT.maximum;
    [wanted[5], wanted[6]] = [minimum?.width ?? 1, minimum?.height ?? 1];
    [wanted[7], wanted[8]] = [maximum?.width ?? LARGEST_SIDE, maximum?.height ?? LARGEST_SIDE];
    if (wanted.every((value, at) => value === hints[at])) return;
    this.#x.ChangeProperty(REPLACE, window, this.#atoms.WM_NORMAL_HINTS, ATOM.WM_SIZE_HINTS, 32, wanted);
  }

  async roundCorners(window: XWindow, radius: number) {
    const known = this.#windows.get(window);
    if (!known || !(await this.#canRoundCorners())) return;
    this.#shape ??= await ask<Shape>((reply) => this.#x.require("shape", reply));
    known.corner = radius;
    this.#shape.SelectInput(window, 1);
    this.#cutCorners(window, known);
  }

  #cutCorners(window: XWindow, { corner, state: { bounds } }: Dressed) {
    if (corner) this.#shape?.Rectangles(SET, BOUNDING, window, 0, 0, rounded({ ...bounds, x: 0, y: 0 }, corner));
  }

  /** The browser makes its windows whole again when they change their size. */
  #shapeChanged(window: XWindow, isCut: boolean) {
    const known = this.#windows.get(window);
    if (known && !isCut) this.#cutCorners(window, known);
  }

  /** The window, or the named edges of it, follow the pointer until its button is up. */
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

  /** 0 on a display that does not tell. */
  async idleMs(): Promise<number> {
    try {
      const saver = await ask<ScreenSaver>((reply) => this.#x.require("screen-saver", reply));
      return (await ask<{ idle: number }>((reply) => saver.QueryInfo(this.#root, reply))).idle;
    } catch {
      return 0;
    }
  }

  // ---------- What the window manager says ----------

  async #propertyChanged(window: XWindow, atom: number) {
    const { _MOTIF_WM_HINTS, _NET_ACTIVE_WINDOW, _NET_WM_STATE, _NET_WORKAREA, WM_NORMAL_HINTS, WM_STATE } =
      this.#atoms;
    const { _SCREENSAVER_STATUS } = this.#atoms;
    if (window === this.#root) {
      if (atom === _NET_ACTIVE_WINDOW) await this.#readFocus();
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
      await this.#writeSizeLimits(window, known);
    }
  }

  async #readManaged(window: XWindow, known: Dressed) {
    const [state = WITHDRAWN] = await readNumbers(this.#x, window, this.#atoms.WM_STATE);
    known.isManaged = state !== WITHDRAWN;
    known.managedRead?.();
    if (known.shown) await this.#readState(window, known);
    else if (known.isManaged) this.#keepHidden(window);
  }

  async #readState(window: XWindow, known: Dressed) {
    const [[wmState], atoms] = await Promise.all([
      readNumbers(this.#x, window, this.#atoms.WM_STATE),
      readNumbers(this.#x, window, this.#atoms._NET_WM_STATE),
    ]);
    const has = (name: StateName) => atoms.includes(this.#stateAtom(name));
    if (known.state.minimized && wmState === NORMAL) this.#showAnew(window);
    known.state = {
      ...known.state,
      minimized: wmState === ICONIC,
      maximized: has("MAXIMIZED_VERT") && has("MAXIMIZED_HORZ"),
      fullScreen: has("FULLSCREEN"),
    };
    this.#events.changed(window, known.state);
  }

  /**
   * Without a graphics card GNOME misses some of what is painted while a window comes back, and goes on showing what was
   * there before. Copied onto itself, the whole window counts as newly painted.
   */
  async #showAnew(window: XWindow) {
    if (!(await this.#isGnome())) return;
    this.#pen ??= this.#makePen(window);
    for (const after of SHOWN_ANEW_AFTER_MS) {
      setTimeout(() => {
        const { width, height } = this.#windows.get(window)?.state.bounds ?? {};
        if (width && height && this.#pen) this.#x.CopyArea(window, window, this.#pen, 0, 0, 0, 0, width, height);
      }, after);
    }
  }

  #makePen(window: XWindow): number {
    const pen = this.#x.AllocID();
    this.#x.CreateGC(pen, window, { subwindowMode: 1, graphicsExposures: 0 });
    return pen;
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

  async #readFocus() {
    const [active = 0] = await readNumbers(this.#x, this.#root, this.#atoms._NET_ACTIVE_WINDOW);
    const known = this.#windows.get(active);
    // Where no other window is left, some window managers go on naming the one that was hidden.
    this.#events.focused(known?.shown ? active : undefined);
    if (known?.shown && known.isUnused) {
      // The browser passes on the keys of such a window only from the second time on that it has the focus.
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

/** Until the window manager has taken the window, or has let it go. */
function untilManaged(window: Dressed, wanted: boolean): Promise<void> {
  return new Promise((resolve) => {
    window.managedRead = () => {
      if (window.isManaged === wanted) resolve();
    };
    window.managedRead();
    setTimeout(resolve, MANAGER_ANSWERS_WITHIN_MS);
  });
}
