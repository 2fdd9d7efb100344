import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import type { Shape, XClient, XDisplay, XEvent } from "x11";
import type { Bounds, Point } from "../bridge/geometry.ts";
import { createQueue } from "../common/queue.ts";
import { INPUT, SET } from "./corners.ts";
import { atomsOf, give, type Offers, packed, SELECTION_REQUEST } from "./offers.ts";
import { readPointer } from "./pointer.ts";
import { ask, connectToDisplay, readNumbers, type XWindow } from "./xConnection.ts";

/** What is dragged out of a window. */
export interface DraggedFile {
  path: string;
  /** Its picture at the pointer is taken from this part of the window. */
  area: Bounds;
  /** By type. Our own pages read them from the drop; to other programs they say nothing. */
  marks: Record<string, string>;
}

const NAMES = [
  ...["XdndAware", "XdndProxy", "XdndSelection", "XdndActionCopy"],
  ...["XdndEnter", "XdndPosition", "XdndStatus", "XdndDrop", "XdndLeave"],
  ...["TARGETS", "text/uri-list", "chromium/x-web-custom-data"],
  ...["_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_DND", "_NET_WM_WINDOW_OPACITY"],
] as const;

const EVENT = { keyPress: 2, message: 33 };
const ATOM = { ATOM: 4, CARDINAL: 6 };
const ESCAPE = 0xff1b;
const VERSION = 5;
const REPLACE = 0;
const GO_ON = 1;
const STEP_MS = 10;
/** A target that is this late gets nothing. */
const ANSWERS_WITHIN_MS = 500;
const OPACITY = 0.8;
/** The picture hangs below the pointer: what the file would be dropped on has to be seen. */
const BESIDE = 16;

interface Target {
  /** The window below the pointer, */
  window: XWindow;
  /** and the one that hears for it. */
  hearer: XWindow;
  /** Its answer to where the pointer is. Nothing while it owes one. */
  takes?: boolean;
}

/**
 * Hands files to whatever program lies below the pointer when its button is let go. The browser cannot: addresses that a
 * page drags never arrive as files. Nothing is grabbed but the keyboard, so no target can hold up the pointer.
 */
export class FileDrags {
  readonly #x: XClient;
  readonly #root: XWindow;
  readonly #shape: Shape;
  readonly #names: Record<string, number>;
  readonly #escapeKey: number;
  readonly #source: XWindow;
  #offers: Offers = new Map();
  #target: Target | undefined;
  #isGivenUp = false;
  readonly #inTurn = createQueue(1);

  static async connect(): Promise<FileDrags> {
    const display = await connectToDisplay();
    const { client, min_keycode: first, max_keycode: last } = display;
    const [shape, names, symbols] = await Promise.all([
      ask<Shape>((reply) => client.require("shape", reply)),
      atomsOf(client, NAMES),
      ask<number[][]>((reply) => client.GetKeyboardMapping(first, last - first + 1, reply)),
    ]);
    const escapeKey = first + symbols.findIndex((ofKey) => ofKey.includes(ESCAPE));
    return new FileDrags(display, shape, names, escapeKey);
  }

  private constructor({ client, screen }: XDisplay, shape: Shape, names: Record<string, number>, escapeKey: number) {
    this.#x = client;
    this.#root = screen[0]?.root ?? 0;
    this.#shape = shape;
    this.#names = names;
    this.#escapeKey = escapeKey;
    this.#source = client.AllocID();
    client.CreateWindow(this.#source, this.#root, -100, -100, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
    client.on("event", (event) => {
      // Targets read what is dragged before and after the drop.
      if (event.type === SELECTION_REQUEST) give(client, this.#offers, names.TARGETS!, event);
      else if (event.type === EVENT.keyPress && event.keycode === this.#escapeKey) this.#isGivenUp = true;
      else if (event.type === EVENT.message && event.message_type === this.#names.XdndStatus) this.#answered(event);
    });
  }

  /** Until the button is up, or the person has given up. A late target may still owe the last drag an answer. */
  drag(window: XWindow, file: DraggedFile): Promise<void> {
    return this.#inTurn(() => this.#carry(window, file));
  }

  async #carry(window: XWindow, { path, area, marks }: DraggedFile): Promise<void> {
    const { XdndSelection = 0 } = this.#names;
    this.#offers = new Map([
      [this.#names["text/uri-list"]!, Buffer.from(`${pathToFileURL(path)}\r\n`)],
      [this.#names["chromium/x-web-custom-data"]!, packed(marks)],
    ]);
    this.#isGivenUp = false;
    this.#x.SetSelectionOwner(this.#source, XdndSelection, 0);
    let pointer = await readPointer(this.#x, this.#root);
    const picture = await this.#makePicture(window, area);
    // Last: without a picture, as of a window that has just closed, nobody would give the keyboard back.
    this.#x.GrabKeyboard(this.#root, 0, 0, GO_ON, GO_ON, () => {});
    try {
      for (; pointer.isHeld && !this.#isGivenUp; pointer = await readPointer(this.#x, this.#root)) {
        this.#x.ConfigureWindow(picture, { x: pointer.x + BESIDE, y: pointer.y + BESIDE });
        this.#x.MapWindow(picture);
        await this.#follow(pointer);
        await sleep(STEP_MS);
      }
    } finally {
      this.#x.DestroyWindow(picture);
      this.#x.UngrabKeyboard(0);
    }
    await this.#end(pointer);
  }

  async #follow(pointer: Point): Promise<void> {
    const window = await this.#windowAt(pointer);
    if (window !== this.#target?.window) {
      this.#leave();
      if (window) await this.#enter(window);
    }
    if (this.#target?.takes !== undefined) this.#tellPlace(this.#target, pointer);
  }

  /** Quick hands let go before the target has looked at what they bring. */
  async #end(pointer: Point): Promise<void> {
    const until = performance.now() + ANSWERS_WITHIN_MS;
    while (this.#target && !this.#target.takes && !this.#isGivenUp && performance.now() < until) {
      await this.#follow(pointer);
      await sleep(STEP_MS);
    }
    if (this.#target?.takes && !this.#isGivenUp) {
      this.#send(this.#target, "XdndDrop", 0, 0);
      this.#target = undefined;
    } else this.#leave();
  }

  // ---------- What is said to targets ----------

  #leave(): void {
    if (this.#target) this.#send(this.#target, "XdndLeave", 0);
    this.#target = undefined;
  }

  async #enter(window: XWindow): Promise<void> {
    const [proxy = window] = await readNumbers(this.#x, window, this.#names.XdndProxy!);
    this.#target = { window, hearer: proxy, takes: false };
    this.#send(this.#target, "XdndEnter", VERSION * 2 ** 24, ...this.#offers.keys());
  }

  #tellPlace(target: Target, { x, y }: Point): void {
    target.takes = undefined;
    this.#send(target, "XdndPosition", 0, x * 2 ** 16 + y, 0, this.#names.XdndActionCopy!);
  }

  #send({ window, hearer }: Target, name: string, ...data: number[]): void {
    this.#x.SendClientMessage(hearer, window, this.#names[name]!, 32, [this.#source, ...data], 0);
  }

  #answered({ data: [window, flags = 0] }: XEvent): void {
    const target = this.#target;
    if (target && target.window === window) target.takes = (flags & 1) === 1;
  }

  // ---------- The display ----------

  /** The outermost window at this point that takes part in dragging. Frames of window managers do not. */
  async #windowAt(pointer: Point): Promise<XWindow | undefined> {
    let window = await this.#childAt(this.#root, pointer);
    while (window && !(await this.#takesPart(window))) window = await this.#childAt(window, pointer);
    // Some desktops hear for the ground below all windows.
    if (window || !(await this.#takesPart(this.#root))) return window || undefined;
    return this.#root;
  }

  async #takesPart(window: XWindow): Promise<boolean> {
    const names = [this.#names.XdndAware!, this.#names.XdndProxy!];
    return (await Promise.all(names.map((name) => readNumbers(this.#x, window, name)))).flat().length > 0;
  }

  /** None when the window has gone meanwhile. */
  #childAt(window: XWindow, { x, y }: Point): Promise<XWindow> {
    return ask<{ child: XWindow }>((reply) => this.#x.TranslateCoordinates(this.#root, window, x, y, reply)).then(
      ({ child }) => child,
      () => 0,
    );
  }

  async #makePicture(from: XWindow, { x, y, width, height }: Bounds): Promise<XWindow> {
    const [{ depth }, { visual, colormap }] = await Promise.all([
      ask<{ depth: number }>((reply) => this.#x.GetGeometry(from, reply)),
      ask<{ visual: number; colormap: number }>((reply) => this.#x.GetWindowAttributes(from, reply)),
    ]);
    const size = [Math.max(1, Math.round(width)), Math.max(1, Math.round(height))] as const;
    const [window, pixmap, pen] = [this.#x.AllocID(), this.#x.AllocID(), this.#x.AllocID()];
    this.#x.CreatePixmap(pixmap, from, depth, ...size);
    this.#x.CreateGC(pen, pixmap, { subwindowMode: 1, graphicsExposures: 0 });
    this.#x.CopyArea(from, pixmap, pen, Math.round(x), Math.round(y), 0, 0, ...size);
    const looks = { overrideRedirect: 1, backgroundPixmap: pixmap, borderPixel: 0, colormap };
    this.#x.CreateWindow(window, this.#root, 0, 0, ...size, 0, depth, 1, visual, looks);
    const { _NET_WM_WINDOW_TYPE = 0, _NET_WM_WINDOW_TYPE_DND = 0, _NET_WM_WINDOW_OPACITY = 0 } = this.#names;
    this.#x.ChangeProperty(REPLACE, window, _NET_WM_WINDOW_TYPE, ATOM.ATOM, 32, [_NET_WM_WINDOW_TYPE_DND]);
    const opacity = [Math.round(OPACITY * 0xffffffff)];
    this.#x.ChangeProperty(REPLACE, window, _NET_WM_WINDOW_OPACITY, ATOM.CARDINAL, 32, opacity);
    this.#shape.Rectangles(SET, INPUT, window, 0, 0, []); // the pointer goes through it
    this.#x.FreeGC(pen);
    this.#x.FreePixmap(pixmap);
    return window;
  }
}
