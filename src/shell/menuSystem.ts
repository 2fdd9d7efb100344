import x11, { type Shape, type XClient, type XDisplay, type XEvent } from "x11";
import type { Size } from "../bridge/geometry.ts";
import type { MenuPlace } from "../bridge/menu.ts";
import { union } from "../common/union.ts";
import { BOUNDING, INPUT, rounded, SET } from "./corners.ts";
import { HeldKey } from "./heldKey.ts";
import { heldModifiers, type Keyboard, LOCKS, readChord, readKeyboard } from "./keyboard.ts";
import {
  ANY_BUTTON,
  ANY_MODIFIER,
  ATOM,
  EVENT,
  FREEZE,
  GO_ON,
  NOTHING,
  REPLACE,
  REPLAY_POINTER,
  WITHOUT_GROUND,
} from "./x11Codes.ts";
import { ask, connectToDisplay, type XWindow } from "./xConnection.ts";

export interface MenuSystemEvents {
  /** Called for each key while a menu is open. `key` is the key's name in pages. */
  keyPressed(key: string): void;
  /** Called when a click outside has closed the menu. */
  left(): void;
  /** Called when one of the keys bound to a window was pressed and released in it. */
  acceleratorPressed(window: XWindow, accelerator: string): void;
}

/**
 * Shows menus on the display. Their window is not managed by the window manager and never takes the focus. So the page
 * below keeps its selection, and windows that close when they lose the focus stay open.
 */
export class MenuSystem {
  readonly #x: XClient;
  readonly #root: XWindow;
  readonly #shape: Shape;
  /**
   * A window of our own that contains the browser's window. The browser sets position and shape of its own window
   * itself, which would undo ours.
   */
  readonly #frame: XWindow;
  /**
   * The window that is cut to the shape of the menu. It is the frame itself, except on desktops that ignore the shape
   * of top-level windows: there the frame is a transparent window around it.
   */
  readonly #cut: XWindow;
  readonly #events: MenuSystemEvents;
  readonly #accelerators = new Map<string, string>();
  readonly #held = new HeldKey();
  #keyboard: Keyboard;
  /** The size of the window. It is large enough for most menus with their submenus. */
  #size: Size = { width: 640, height: 720 };
  /** The keyboard is ours, and a click outside closes the menu. Until it is drawn, its window is hidden. */
  #hasKeys = false;
  #isShown = false;

  static async connect(supportsShapes: boolean, events: MenuSystemEvents): Promise<MenuSystem> {
    const display = await connectToDisplay();
    const [shape, keyboard] = await Promise.all([
      ask<Shape>((reply) => display.client.require("shape", reply)),
      readKeyboard(display),
    ]);
    const system = new MenuSystem(display, shape, keyboard, supportsShapes, events);
    await system.#askForShadow();
    return system;
  }

  private constructor(
    display: XDisplay,
    shape: Shape,
    keyboard: Keyboard,
    supportsShapes: boolean,
    events: MenuSystemEvents,
  ) {
    const { client, screen } = display;
    this.#x = client;
    this.#root = screen[0]?.root ?? 0;
    this.#shape = shape;
    this.#keyboard = keyboard;
    this.#events = events;
    this.#cut = client.AllocID();
    const { width, height } = this.#size;
    client.GrabServer();
    client.CreateWindow(this.#cut, this.#root, 0, 0, width, height, 0, 0, 0, 0, {
      overrideRedirect: 1,
      ...WITHOUT_GROUND,
    });
    // Some window managers only check when a window is created whether it has a shape. Without one they would draw a
    // shadow around the whole window.
    shape.Rectangles(SET, BOUNDING, this.#cut, 0, 0, [[0, 0, 1, 1]]);
    client.UngrabServer();
    this.#frame = supportsShapes ? this.#cut : clearPaneAround(this.#cut, display);
    client.on("event", async (event) => {
      const { type, child, time } = event;
      if (type === EVENT.keyPress) this.#keyPressed(event);
      else if (type === EVENT.keyRelease) this.#held.release(event);
      else if (type === EVENT.buttonPress) this.#buttonPressed(child, time);
      else if (type === EVENT.mappingChanged) this.#keyboard = await readKeyboard(display);
    });
  }

  /** Marks the window as a menu, so that desktops with shadows draw one. */
  async #askForShadow() {
    const [type = 0, menu = 0] = await Promise.all(
      ["_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_POPUP_MENU"].map((name) =>
        ask<number>((reply) => this.#x.InternAtom(false, name, reply)),
      ),
    );
    this.#x.ChangeProperty(REPLACE, this.#frame, type, ATOM.ATOM, 32, [menu]);
  }

  /** Shows the menu above all windows, or changes its place and visible part. */
  show(window: XWindow, { bounds, shown, corner }: MenuPlace) {
    this.#makeRoom(window, bounds);
    // Not larger than the visible part, because some desktops do not support shapes.
    const { x, y, width, height } = union(shown);
    const at = { x: bounds.x + x, y: bounds.y + y };
    this.#x.ConfigureWindow(this.#frame, { x: at.x + 1, y: at.y, width, height });
    this.#x.ConfigureWindow(window, { x: -x, y: -y });
    const parts = shown.flatMap((part) => rounded(part, corner));
    this.#shape.Rectangles(SET, BOUNDING, this.#cut, -x, -y, parts);
    if (this.#cut !== this.#frame) {
      this.#x.ConfigureWindow(this.#cut, { width, height });
      // clicks outside the menu pass through the transparent window
      this.#shape.Rectangles(SET, INPUT, this.#frame, -x, -y, parts);
    }
    this.#x.ConfigureWindow(this.#frame, at); // some window managers apply a new shape only when the window moves
    if (this.#isShown || !this.#hasKeys) return;
    this.#isShown = true;
    this.#x.MapWindow(this.#frame);
    this.#x.RaiseWindow(this.#frame);
  }

  /** Takes the keyboard and the next click, for a menu that is about to be shown. */
  async takeKeys(): Promise<void> {
    if (this.#hasKeys) return;
    this.#hasKeys = true;
    const { ButtonPress } = x11.eventMask;
    this.#x.GrabButton(this.#root, 0, ButtonPress, FREEZE, GO_ON, NOTHING, NOTHING, ANY_BUTTON, ANY_MODIFIER);
    await ask((reply) => this.#x.GrabKeyboard(this.#root, 0, NOTHING, GO_ON, GO_ON, reply));
  }

  /**
   * Prepares the browser's window for menus and returns the window that has to contain it. To be called early, because
   * the browser has to paint the window again.
   */
  makeFit(window: XWindow): XWindow {
    this.#x.ChangeWindowAttributes(window, WITHOUT_GROUND);
    this.#x.ConfigureWindow(window, this.#size);
    return this.#cut;
  }

  /** Enlarges the window if necessary. It is never made smaller, because the page needs time to adapt to a new size. */
  #makeRoom(window: XWindow, { width, height }: Size) {
    if (width <= this.#size.width && height <= this.#size.height) return;
    this.#size = { width: Math.max(width, this.#size.width), height: Math.max(height, this.#size.height) };
    this.#x.ConfigureWindow(window, this.#size);
  }

  hide() {
    if (!this.#hasKeys) return;
    this.#hasKeys = false;
    this.#isShown = false;
    this.#x.UngrabButton(this.#root, ANY_BUTTON, ANY_MODIFIER);
    this.#x.UngrabKeyboard(NOTHING);
    this.#x.UnmapWindow(this.#frame);
  }

  /** Reports these keys, such as "Ctrl+Q", instead of giving them to the page. */
  bindKeys(window: XWindow, accelerators: string[]) {
    for (const accelerator of accelerators) {
      const { key, modifiers } = readChord(accelerator);
      const keycode = this.#keyboard.codeOf(key);
      if (keycode === undefined) continue; // this keyboard has no such key
      this.#accelerators.set(`${window} ${modifiers} ${keycode}`, accelerator);
      for (const lock of LOCKS) {
        this.#x.GrabKey(window, 0, modifiers + lock, keycode, GO_ON, GO_ON);
      }
    }
  }

  releaseKeys(window: XWindow, accelerators: string[]) {
    for (const [place, accelerator] of this.#accelerators) {
      const [bound, modifiers = 0, keycode = 0] = place.split(" ").map(Number);
      if (bound !== window || !accelerators.includes(accelerator)) continue;
      this.#accelerators.delete(place);
      for (const lock of LOCKS) this.#x.UngrabKey(window, keycode, modifiers + lock);
    }
  }

  #keyPressed(event: XEvent) {
    const { wid: window, keycode, buttons } = event;
    const accelerator = this.#accelerators.get(`${window} ${heldModifiers(buttons)} ${keycode}`);
    const key = this.#keyboard.nameOf(keycode);
    this.#held.press(event, accelerator ? () => this.#events.acceleratorPressed(window, accelerator) : undefined);
    if (!accelerator && key && this.#hasKeys) this.#events.keyPressed(key);
  }

  /** The display waits until we release the click. It then goes to the window at the pointer. */
  #buttonPressed(pressed: XWindow, time: number) {
    const isElsewhere = pressed !== this.#frame;
    if (isElsewhere) this.hide();
    this.#x.AllowEvents(REPLAY_POINTER, time);
    if (isElsewhere) this.#events.left();
  }
}

/**
 * Puts a transparent window around the menu's window. It has a colour depth with an alpha channel and a background that
 * is fully transparent.
 */
function clearPaneAround(window: XWindow, { client, screen }: XDisplay): XWindow {
  const [{ root = 0, depths = {} } = {}] = screen;
  const [visual = 0] = Object.keys(depths[32] ?? {}).map(Number);
  const [pane, colormap] = [client.AllocID(), client.AllocID()];
  client.CreateColormap(colormap, root, visual, 0);
  const looks = { overrideRedirect: 1, backgroundPixel: 0, borderPixel: 0, colormap };
  client.CreateWindow(pane, root, 0, 0, 1, 1, 0, 32, 0, visual, looks);
  client.ReparentWindow(window, pane, 0, 0);
  client.MapWindow(window);
  return pane;
}
