/*
 * Keeps the shell's own copy of one window's state and turns method calls into orders for the
 * window system. Simple getters read that copy and so answer at once, while questions such as
 * `capturePage` wait for a reply. News from outside comes in through the members under `CONTROL`,
 * which update the copy and then emit the matching events. Some methods, such as `hide` and
 * `setBounds`, change the copy themselves without waiting for such news.
 */
import { EventEmitter } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import type { Bounds, Display, Edges, Point, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { WindowMessages } from "../bridge/windowMessages.ts";
import { toMessage } from "../common/wire.ts";
import type { DraggedFile } from "./fileDrag.ts";
import type { WindowOrders } from "./protocol.ts";
import type { ShellWindow, WindowEvents, WindowOptions } from "./types.ts";
import type { Showing, WindowState } from "./windowSystem.ts";

interface Surroundings {
  processId(): number;
  /** The position for a window of this size in the middle of the display at that point, or of the primary display. */
  centre(size: Size, at?: Point): Point;
  order<Name extends keyof WindowOrders>(order: Name, ...args: WindowOrders[Name]): void;
  /**
   * Passes a question number to `put`, which has to send it along with an order. The promise then
   * stands for the answer to that number.
   */
  ask<Answer>(put: (question: number) => void): Promise<Answer>;
}

/** The key of the members that only the shell uses. Pages can call the other members by name, but not this one. */
export const CONTROL = Symbol("control");

export class AppWindow implements ShellWindow {
  readonly #events = new EventEmitter<WindowEvents>();
  readonly id: WindowId;
  readonly #surroundings: Surroundings;
  /**
   * Replaced as a whole in `stateChanged`, which compares the old object with the new one to find
   * out what to emit.
   */
  #state: WindowState;
  #title: string;
  #url: string;
  /**
   * Follows the calls to show and hide, not the state that is reported. A minimized window
   * therefore still counts as visible.
   */
  #visible = false;
  #focused = false;
  #destroyed = false;
  #minimum: Size | undefined;
  #resizable: boolean;
  #alwaysOnTop = false;

  constructor(id: WindowId, options: WindowOptions, surroundings: Surroundings) {
    this.id = id;
    this.#surroundings = surroundings;
    this.#title = options.title;
    this.#url = options.url;
    this.#minimum = options.minimumSize;
    // Only an explicit `false` fixes the size; a missing option leaves the window resizable.
    this.#resizable = options.resizable !== false;
    // the real position follows from the window system
    const bounds = { x: 0, y: 0, ...options.position, ...options.size };
    this.#state = { bounds, minimized: false, maximized: false, fullScreen: false };
  }

  getProcessId = () => this.#surroundings.processId();
  isDestroyed = () => this.#destroyed;
  isVisible = () => this.#visible;
  isFocused = () => this.#focused;
  isMinimized = () => this.#state.minimized;
  isMaximized = () => this.#state.maximized;
  isFullScreen = () => this.#state.fullScreen;
  isNormal = () => !(this.isMinimized() || this.isMaximized() || this.isFullScreen());
  isResizable = () => this.#resizable;
  isAlwaysOnTop = () => this.#alwaysOnTop;
  getBounds = () => this.#state.bounds;
  getSize = (): [width: number, height: number] => [this.#state.bounds.width, this.#state.bounds.height];
  getPosition = () => [this.#state.bounds.x, this.#state.bounds.y];
  getTitle = () => this.#title;
  getURL = () => this.#url;

  /**
   * Only the arrival of the answer counts here; its content is dropped.
   */
  async whenMade(): Promise<void> {
    await this.#surroundings.ask((question) => this.#surroundings.order("askHandle", question));
  }

  isMinimizable(): Promise<boolean> {
    return this.#surroundings.ask((question) => this.#surroundings.order("askMinimizable", question));
  }

  /**
   * Whichever comes first decides: the answer, or `false` after `withinMs`. An answer that arrives
   * later is ignored.
   */
  async isResponding(withinMs: number): Promise<boolean> {
    const answered = this.#surroundings.ask<boolean>((question) => this.#surroundings.order("isResponding", question));
    return Promise.race([answered, sleep(withinMs, false)]);
  }

  show() {
    if (this.#visible) this.focus();
    else this.#show("active");
  }

  showInactive() {
    if (!this.#visible) this.#show("inactive");
  }

  showBehind() {
    if (!this.#visible) this.#show("behind");
  }

  showMinimized() {
    if (!this.#visible) this.#show("minimized");
  }

  /**
   * `#visible` is set before the event, so that listeners already see the window as visible. A
   * start in the task bar emits no "show", which is why `standAbove` also listens for "restore".
   */
  #show(how: Showing) {
    this.#visible = true;
    this.#surroundings.order("show", how);
    if (how !== "minimized") this.#events.emit("show");
  }

  /**
   * The check at the start means that "hide" is emitted once per showing, however often this is
   * called.
   */
  hide() {
    if (!this.#visible) return;
    this.#visible = false;
    this.#surroundings.order("hide");
    this.#events.emit("hide");
  }

  focus() {
    if (this.#visible) this.#surroundings.order("focus");
  }

  present() {
    if (!this.#visible) this.show();
    this.#surroundings.order("present");
  }

  minimize() {
    this.#surroundings.order("minimize");
  }

  /**
   * A minimized window comes back by the order to focus it. If it is also maximized, it stays so,
   * because only the other branch ends that.
   */
  restore() {
    if (this.#state.minimized) this.#surroundings.order("focus");
    else this.unmaximize();
  }

  maximize() {
    this.#surroundings.order("setMaximized", true);
  }

  unmaximize() {
    this.#surroundings.order("setMaximized", false);
  }

  setFullScreen(on: boolean) {
    this.#surroundings.order("setFullScreen", on);
  }

  /**
   * With "own", the bounds also serve as the point that selects the display, so the window's top
   * left corner decides. Otherwise no point is given, which means the primary display.
   */
  center(on: "primary" | "own" = "primary") {
    const { bounds } = this.#state;
    const { x, y } = this.#surroundings.centre(bounds, on === "own" ? bounds : undefined);
    this.setPosition(x, y);
  }

  /**
   * The copy changes at once, so `getBounds` is right directly after the call and "resize" or
   * "move" is emitted before it returns. For a fixed window the limits have to move first, because
   * they allow only the old size. Example: a fixed window of 100 by 80 that gets `{ width: 200 }`
   * is first limited to 200 by 80, then the width is ordered, and only "resize" is emitted.
   */
  setBounds(change: Partial<Bounds>) {
    const bounds = { ...this.#state.bounds, ...change };
    if (!this.#resizable) this.#limitSize(bounds);
    this.#surroundings.order("setBounds", change);
    this[CONTROL].stateChanged({ ...this.#state, bounds });
  }

  setSize(width: number, height: number) {
    this.setBounds({ width, height });
  }

  setPosition(x: number, y: number) {
    this.setBounds({ x, y });
  }

  /**
   * While the window is not resizable, the new minimum is only remembered. It takes effect when
   * `setResizable(true)` sends the limits again.
   */
  setMinimumSize(width: number, height: number) {
    this.#minimum = { width, height };
    this.#limitSize(this.#state.bounds);
  }

  setResizable(resizable: boolean) {
    this.#resizable = resizable;
    this.#limitSize(this.#state.bounds);
  }

  /**
   * A fixed size is expressed by an equal minimum and maximum. A resizable window gets its own
   * minimum, if it has one, and no maximum.
   */
  #limitSize({ width, height }: Size) {
    if (this.#resizable) this.#surroundings.order("setSizeLimits", this.#minimum, undefined);
    else this.#surroundings.order("setSizeLimits", { width, height }, { width, height });
  }

  roundCorners(radius: number) {
    this.#surroundings.order("roundCorners", radius);
  }

  setAlwaysOnTop(on: boolean) {
    this.#alwaysOnTop = on;
    this.#surroundings.order("setAlwaysOnTop", on);
  }

  moveTop() {
    this.#surroundings.order("moveTop");
  }

  belongTo(owner: ShellWindow) {
    this.#surroundings.order("standAbove", owner.id);
  }

  /**
   * Besides the stacking order, this window hides and reappears together with its owner. It comes
   * back without taking the focus, and only if it was visible when the owner was hidden.
   */
  standAbove(owner: ShellWindow) {
    this.belongTo(owner);
    let isAway = false;
    // `isAway` has to be read before `hide`, which clears `#visible`.
    const leave = () => {
      isAway = this.#visible;
      this.hide();
    };
    // Clearing `isAway` makes a second event, such as "restore" after "show", do nothing.
    const comeBack = () => {
      if (isAway) this.showInactive();
      isAway = false;
    };
    const listeners = [
      ["hide", leave],
      ["show", comeBack],
      ["restore", comeBack], // a window that was first shown in the task bar only
    ] as const;
    for (const [event, listener] of listeners) owner.on(event, listener);
    // The owner can outlive this window. Its listeners would otherwise keep this object in memory
    // and go on calling it.
    this.once("closed", () => {
      for (const [event, listener] of listeners) owner.off(event, listener);
    });
  }

  setVisibleOnAllWorkspaces() {
    this.#surroundings.order("setVisibleOnAllWorkspaces");
  }

  setSkipTaskbar(skip: boolean) {
    this.#surroundings.order("setSkipTaskbar", skip);
  }

  flashFrame(on: boolean) {
    this.#surroundings.order("setAttention", on);
  }

  followPointer(held: Point, edges?: Edges) {
    this.#surroundings.order("followPointer", held, edges);
  }

  dragFile(file: DraggedFile) {
    this.#surroundings.order("dragFile", file);
  }

  /**
   * The address is stored before the page has loaded, so `getURL` already returns the new one.
   * `pageChanged` later replaces it with what is reported.
   */
  loadURL(url: string) {
    this.#url = url;
    this.#surroundings.order("navigate", url);
  }

  reload() {
    this.#surroundings.order("reload");
  }

  /**
   * The picture arrives as base64 text. Undefined is passed on to the caller and does not become
   * an empty buffer.
   */
  async capturePage(area: Bounds): Promise<Buffer | undefined> {
    const picture = await this.#surroundings.ask<string | undefined>((question) =>
      this.#surroundings.order("capture", question, area),
    );
    return picture === undefined ? undefined : Buffer.from(picture, "base64");
  }

  /**
   * The answer is the text of a fault, so no text means success.
   */
  async holdScreen(what: Display["id"] | Uint8Array): Promise<void> {
    const fault = await this.#surroundings.ask<string | undefined>((question) =>
      this.#surroundings.order("holdScreen", question, what),
    );
    if (fault) throw new Error(fault);
  }

  /**
   * Listeners run synchronously within `emit`, so a refusal has to come before they return. If
   * `refuse` is called later, for example after an `await`, the window has already been ordered to
   * go.
   */
  close() {
    let refused = false;
    this.#events.emit("close", {
      refuse: () => {
        refused = true;
      },
    });
    if (!refused) this.destroy();
  }

  /**
   * Only sends the order. `isDestroyed` stays false until `hasClosed` is called.
   */
  destroy() {
    this.#surroundings.order("destroy");
  }

  /**
   * Messages to a closed window are dropped silently, so callers need not check first.
   */
  send<Name extends keyof WindowMessages>(name: Name, ...args: WindowMessages[Name]) {
    if (!this.#destroyed) this.#surroundings.order("send", toMessage(name, ...args));
  }

  on<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void) {
    this.#events.on(name, listener as never);
  }

  once<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void) {
    this.#events.once(name, listener as never);
  }

  off<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void) {
    this.#events.off(name, listener as never);
  }

  readonly [CONTROL] = {
    emit: <Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]) =>
      this.#events.emit(name, ...(args as never)),

    // The new state is stored before anything is emitted, so a listener that calls a getter sees
    // the new values. Only differences are emitted: going from x 0 to x 10 at the same size gives
    // one "move", and a report that equals the copy gives nothing. This keeps `setBounds` from
    // causing a second event when its bounds are reported back.
    stateChanged: (now: WindowState) => {
      const before = this.#state;
      this.#state = now;
      const { bounds: to } = now;
      const { bounds: from } = before;
      const emit = this[CONTROL].emit;
      if (to.width !== from.width || to.height !== from.height) emit("resize");
      if (to.x !== from.x || to.y !== from.y) emit("move");
      if (now.minimized !== before.minimized) emit(now.minimized ? "minimize" : "restore");
      if (now.maximized !== before.maximized) emit(now.maximized ? "maximize" : "unmaximize");
      if (now.fullScreen !== before.fullScreen) emit(now.fullScreen ? "enter-full-screen" : "leave-full-screen");
    },

    // Repeated reports of the same focus are swallowed, so "focus" and "blur" alternate.
    focusChanged: (focused: boolean) => {
      if (focused === this.#focused) return;
      this.#focused = focused;
      this.#events.emit(focused ? "focus" : "blur");
    },

    pageChanged: (title: string, url: string) => {
      this.#title = title;
      this.#url = url;
    },

    // The flags are set first, so that listeners of "closed" find the window destroyed and hidden.
    // Listeners are removed only after that event, because `standAbove` relies on it to detach
    // from the owner. No "hide" is emitted on this way.
    hasClosed: () => {
      this.#destroyed = true;
      this.#visible = false;
      this.#events.emit("closed");
      this.#events.removeAllListeners();
    },
  };
}
