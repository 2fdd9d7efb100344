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

interface Shelter {
  processId(): number;
  /** The position for a window of this size in the middle of the display at that point, or of the primary display. */
  centre(size: Size, at?: Point): Point;
  order<Name extends keyof WindowOrders>(order: Name, ...args: WindowOrders[Name]): void;
  ask<Answer>(put: (question: number) => void): Promise<Answer>;
}

/** The key of the members that only the shell uses. Pages can call the other members by name, but not this one. */
export const CONTROL = Symbol("control");

export class AppWindow implements ShellWindow {
  readonly #events = new EventEmitter<WindowEvents>();
  readonly id: WindowId;
  readonly #shelter: Shelter;
  #state: WindowState;
  #title: string;
  #url: string;
  #visible = false;
  #focused = false;
  #destroyed = false;
  #minimum: Size | undefined;
  #resizable: boolean;
  #alwaysOnTop = false;

  constructor(id: WindowId, options: WindowOptions, shelter: Shelter) {
    this.id = id;
    this.#shelter = shelter;
    this.#title = options.title;
    this.#url = options.url;
    this.#minimum = options.minimumSize;
    this.#resizable = options.resizable !== false;
    // the real position follows from the window system
    const bounds = { x: 0, y: 0, ...options.position, ...options.size };
    this.#state = { bounds, minimized: false, maximized: false, fullScreen: false };
  }

  getProcessId = () => this.#shelter.processId();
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

  async whenMade(): Promise<void> {
    await this.#shelter.ask((question) => this.#shelter.order("askHandle", question));
  }

  isMinimizable(): Promise<boolean> {
    return this.#shelter.ask((question) => this.#shelter.order("askMinimizable", question));
  }

  async isResponding(withinMs: number): Promise<boolean> {
    const answered = this.#shelter.ask<boolean>((question) => this.#shelter.order("isResponding", question));
    return Promise.race([answered, sleep(withinMs, false)]);
  }

  show() {
    if (this.#visible) this.focus();
    else this.#show("active");
  }

  showInactive() {
    if (!this.#visible) this.#show("inactive");
  }

  showMinimized() {
    if (!this.#visible) this.#show("minimized");
  }

  #show(how: Showing) {
    this.#visible = true;
    this.#shelter.order("show", how);
    if (how !== "minimized") this.#events.emit("show");
  }

  hide() {
    if (!this.#visible) return;
    this.#visible = false;
    this.#shelter.order("hide");
    this.#events.emit("hide");
  }

  focus() {
    if (this.#visible) this.#shelter.order("focus");
  }

  present() {
    if (!this.#visible) this.show();
    this.#shelter.order("present");
  }

  minimize() {
    this.#shelter.order("minimize");
  }

  restore() {
    if (this.#state.minimized) this.#shelter.order("focus");
    else this.unmaximize();
  }

  maximize() {
    this.#shelter.order("setMaximized", true);
  }

  unmaximize() {
    this.#shelter.order("setMaximized", false);
  }

  setFullScreen(on: boolean) {
    this.#shelter.order("setFullScreen", on);
  }

  center(on: "primary" | "own" = "primary") {
    const { bounds } = this.#state;
    const { x, y } = this.#shelter.centre(bounds, on === "own" ? bounds : undefined);
    this.setPosition(x, y);
  }

  setBounds(change: Partial<Bounds>) {
    const bounds = { ...this.#state.bounds, ...change };
    if (!this.#resizable) this.#limitSize(bounds);
    this.#shelter.order("setBounds", change);
    this[CONTROL].stateChanged({ ...this.#state, bounds });
  }

  setSize(width: number, height: number) {
    this.setBounds({ width, height });
  }

  setPosition(x: number, y: number) {
    this.setBounds({ x, y });
  }

  setMinimumSize(width: number, height: number) {
    this.#minimum = { width, height };
    this.#limitSize(this.#state.bounds);
  }

  setResizable(resizable: boolean) {
    this.#resizable = resizable;
    this.#limitSize(this.#state.bounds);
  }

  #limitSize({ width, height }: Size) {
    if (this.#resizable) this.#shelter.order("setSizeLimits", this.#minimum, undefined);
    else this.#shelter.order("setSizeLimits", { width, height }, { width, height });
  }

  roundCorners(radius: number) {
    this.#shelter.order("roundCorners", radius);
  }

  setAlwaysOnTop(on: boolean) {
    this.#alwaysOnTop = on;
    this.#shelter.order("setAlwaysOnTop", on);
  }

  moveTop() {
    this.#shelter.order("moveTop");
  }

  belongTo(owner: ShellWindow) {
    this.#shelter.order("standAbove", owner.id);
  }

  standAbove(owner: ShellWindow) {
    this.belongTo(owner);
    let isAway = false;
    const leave = () => {
      isAway = this.#visible;
      this.hide();
    };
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
    this.once("closed", () => {
      for (const [event, listener] of listeners) owner.off(event, listener);
    });
  }

  setVisibleOnAllWorkspaces() {
    this.#shelter.order("setVisibleOnAllWorkspaces");
  }

  setSkipTaskbar(skip: boolean) {
    this.#shelter.order("setSkipTaskbar", skip);
  }

  flashFrame(on: boolean) {
    this.#shelter.order("setAttention", on);
  }

  followPointer(held: Point, edges?: Edges) {
    this.#shelter.order("followPointer", held, edges);
  }

  dragFile(file: DraggedFile) {
    this.#shelter.order("dragFile", file);
  }

  loadURL(url: string) {
    this.#url = url;
    this.#shelter.order("navigate", url);
  }

  reload() {
    this.#shelter.order("reload");
  }

  async capturePage(area: Bounds): Promise<Buffer | undefined> {
    const picture = await this.#shelter.ask<string | undefined>((question) =>
      this.#shelter.order("capture", question, area),
    );
    return picture === undefined ? undefined : Buffer.from(picture, "base64");
  }

  async holdScreen(what: Display["id"] | Uint8Array): Promise<void> {
    const fault = await this.#shelter.ask<string | undefined>((question) =>
      this.#shelter.order("holdScreen", question, what),
    );
    if (fault) throw new Error(fault);
  }

  close() {
    let refused = false;
    this.#events.emit("close", {
      refuse: () => {
        refused = true;
      },
    });
    if (!refused) this.destroy();
  }

  destroy() {
    this.#shelter.order("destroy");
  }

  send<Name extends keyof WindowMessages>(name: Name, ...args: WindowMessages[Name]) {
    if (!this.#destroyed) this.#shelter.order("send", toMessage(name, ...args));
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

    focusChanged: (focused: boolean) => {
      if (focused === this.#focused) return;
      this.#focused = focused;
      this.#events.emit(focused ? "focus" : "blur");
    },

    pageChanged: (title: string, url: string) => {
      this.#title = title;
      this.#url = url;
    },

    hasClosed: () => {
      this.#destroyed = true;
      this.#visible = false;
      this.#events.emit("closed");
      this.#events.removeAllListeners();
    },
  };
}
