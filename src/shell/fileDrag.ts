import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import type { Shape, XClient, XDisplay, XEvent } from "x11";
import type { Bounds, Point } from "../bridge/geometry.ts";
import { createQueue } from "../common/queue.ts";
import { INPUT, SET } from "./corners.ts";
import { atomsOf, give, type Offers, packed } from "./offers.ts";
import { readPointer } from "./pointer.ts";
import { ATOM, EVENT, GO_ON, REPLACE } from "./x11Codes.ts";
import { ask, connectToDisplay, readNumbers, type XWindow } from "./xConnection.ts";

/** A file that is dragged out of a window. */
export interface DraggedFile {
  path: string;
  /** The part of the window that is shown at the pointer as a picture of the file. */
  area: Bounds;
  /** Data for the client's own pages, by type. Other programs ignore them. */
  marks: Record<string, string>;
}

const NAMES = [
  "XdndAware",
  "XdndProxy",
  "XdndSelection",
  "XdndActionCopy",
  "XdndEnter",
  "XdndPosition",
  "XdndStatus",
  "XdndDrop",
  "XdndLeave",
  "TARGETS",
  "text/uri-list",
  "chromium/x-web-custom-data",
  "_NET_WM_WINDOW_TYPE",
  "_NET_WM_WINDOW_TYPE_DND",
  "_NET_WM_WINDOW_OPACITY",
] as const;

const ESCAPE = 0xff1b;
const VERSION = 5;
const STEP_MS = 10;
/** How long a program may take to accept the file. After that it gets nothing. */
const ANSWERS_WITHIN_MS = 500;
const OPACITY = 0.8;
/** The distance of the picture from the pointer, so that the place to drop the file stays visible. */
const BESIDE = 16;

interface Target {
  /** The window at the pointer. */
  window: XWindow;
  /** The window that receives its messages, usually the same one. */
  hearer: XWindow;
  /** Whether it accepts the file at the pointer. Missing while its answer is awaited. */
  takes?: boolean;
}

/**
 * Drags a file out of a window and gives it to the program on which it is dropped. The browser cannot do this: what a
 * page drags never arrives as a file. Only the keyboard is grabbed, for Escape, so that a program that hangs cannot
 * block the pointer.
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
      // Programs may read the data before and after the drop.
      if (event.type === EVENT.selectionRequest) give(client, this.#offers, names.TARGETS!, event);
      else if (event.type === EVENT.keyPress && event.keycode === this.#escapeKey) this.#isGivenUp = true;
      else if (event.type === EVENT.message && event.message_type === this.#names.XdndStatus) this.#answered(event);
    });
  }

  /**
   * Resolves when the file was dropped or the person has pressed Escape. Drags run one after the other, because a slow
   * program may still have to answer the last one.
   */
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
    // Only now, after everything that can fail: if making the picture failed, the keyboard would never be released.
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

  /**
   * Ends the drag. If the button was released quickly, the program at the pointer still gets time to accept the file.
   */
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

  // ---------- Messages to the program at the pointer ----------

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

  // ---------- Requests to the display ----------

  /** The outermost window at this point that accepts drops. Frames of window managers do not. */
  async #windowAt(pointer: Point): Promise<XWindow | undefined> {
    let window = await this.#childAt(this.#root, pointer);
    while (window && !(await this.#takesPart(window))) window = await this.#childAt(window, pointer);
    // On some desktops the root window accepts files for the desktop itself.
    if (window || !(await this.#takesPart(this.#root))) return window || undefined;
    return this.#root;
  }

  async #takesPart(window: XWindow): Promise<boolean> {
    const names = [this.#names.XdndAware!, this.#names.XdndProxy!];
    return (await Promise.all(names.map((name) => readNumbers(this.#x, window, name)))).flat().length > 0;
  }

  /** The child window at this point, or 0 if there is none or the window has closed. */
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
    this.#shape.Rectangles(SET, INPUT, window, 0, 0, []); // clicks and drops pass through the picture
    this.#x.FreeGC(pen);
    this.#x.FreePixmap(pixmap);
    return window;
  }
}
