import x11, { type Shape, type XClient, type XDisplay } from "x11";
import type { Size } from "../bridge/geometry.ts";
import type { MenuPlace } from "../bridge/menu.ts";
import { union } from "../common/union.ts";
import { BOUNDING, INPUT, rounded, SET } from "./corners.ts";
import { HeldKey } from "./heldKey.ts";
import { heldModifiers, type Keyboard, LOCKS, readChord, readKeyboard } from "./keyboard.ts";
import { ask, connectToDisplay, type XWindow } from "./xConnection.ts";

export interface MenuSystemEvents {
  /** While a menu is open every key is its own; `key` is named as pages name keys. */
  keyPressed(key: string): void;
  /** The menu has gone: somebody pressed a button beside it. */
  left(): void;
  /** One of the keys bound to a window was pressed in it, and let go. */
  acceleratorPressed(window: XWindow, accelerator: string): void;
}

const EVENT = { keyPress: 2, keyRelease: 3, buttonPress: 4, mappingChanged: 34 };
const FREEZE = 0;
const GO_ON = 1;
const REPLAY_POINTER = 2;
const ANY_BUTTON = 0;
const ANY_MODIFIER = 0x8000;
const NOTHING = 0;
/** Until the page has painted, what lies below is seen, not an empty ground. */
const WITHOUT_GROUND = { backgroundPixmap: NOTHING };
const REPLACE = 0;
const ATOM = 4;

/**
 * Menus on the display. The window that shows them stays out of the window manager's hands and never takes the focus:
 * the page that asked keeps its selection and its caret, and windows that close when they lose the focus stay open.
 */
export class MenuSystem {
  readonly #x: XClient;
  readonly #root: XWindow;
  readonly #shape: Shape;
  /** Ours, around the browser's: that one gives itself the shape it likes, and neither place nor shape of this reach it. */
  readonly #frame: XWindow;
  /** What is cut. The frame itself, unless the desktop would show that whole: then it is a clear pane around this. */
  readonly #cut: XWindow;
  readonly #events: MenuSystemEvents;
  readonly #accelerators = new Map<string, string>();
  readonly #held = new HeldKey();
  #keyboard: Keyboard;
  /** Most menus with their submenus fit into this. */
  #size: Size = { width: 640, height: 720 };
  #isOpen = false;

  static async connect(heedsShapes: boolean, events: MenuSystemEvents): Promise<MenuSystem> {
    const display = await connectToDisplay();
    const [shape, keyboard] = await Promise.all([
      ask<Shape>((reply) => display.client.require("shape", reply)),
      readKeyboard(display),
    ]);
    const system = new MenuSystem(display, shape, keyboard, heedsShapes, events);
    await system.#askForShadow();
    return system;
  }

  private constructor(
    display: XDisplay,
    shape: Shape,
    keyboard: Keyboard,
    heedsShapes: boolean,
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
    // Some window managers ask only when a window is new whether it is cut. Else its shadow would lie below all of it.
    shape.Rectangles(SET, BOUNDING, this.#cut, 0, 0, [[0, 0, 1, 1]]);
    client.UngrabServer();
    this.#frame = heedsShapes ? this.#cut : clearPaneAround(this.#cut, display);
    client.on("event", async ({ type, wid, keycode, buttons, child, time }) => {
      if (type === EVENT.keyPress) this.#keyPressed(wid, keycode, buttons);
      else if (type === EVENT.keyRelease) this.#held.release(keycode);
      else if (type === EVENT.buttonPress) this.#buttonPressed(child, time);
      else if (type === EVENT.mappingChanged) this.#keyboard = await readKeyboard(display);
    });
  }

  /** Where the desktop draws shadows, menus have one. */
  async #askForShadow() {
    const [type = 0, menu = 0] = await Promise.all(
      ["_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_POPUP_MENU"].map((name) =>
        ask<number>((reply) => this.#x.InternAtom(false, name, reply)),
      ),
    );
    this.#x.ChangeProperty(REPLACE, this.#frame, type, ATOM, 32, [menu]);
  }

  /** Shows the window above all others, or changes its place and what of it is seen. */
  show(window: XWindow, { bounds, shown, corner }: MenuPlace) {
    this.#makeRoom(window, bounds);
    // No larger than what is seen: not every desktop can cut a window.
    const { x, y, width, height } = union(shown);
    const at = { x: bounds.x + x, y: bounds.y + y };
    this.#x.ConfigureWindow(this.#frame, { x: at.x + 1, y: at.y, width, height });
    this.#x.ConfigureWindow(window, { x: -x, y: -y });
    const parts = shown.flatMap((part) => rounded(part, corner));
    this.#shape.Rectangles(SET, BOUNDING, this.#cut, -x, -y, parts);
    if (this.#cut !== this.#frame) {
      this.#x.ConfigureWindow(this.#cut, { width, height });
      this.#shape.Rectangles(SET, INPUT, this.#frame, -x, -y, parts); // a click beside the menu goes through the pane
    }
    this.#x.ConfigureWindow(this.#frame, at); // some window managers see only when it moves what is cut out now
    if (this.#isOpen) return;
    this.#isOpen = true;
    this.#x.MapWindow(this.#frame);
    this.#x.RaiseWindow(this.#frame);
    this.#x.GrabKeyboard(this.#root, 0, NOTHING, GO_ON, GO_ON, () => {});
    const { ButtonPress } = x11.eventMask;
    this.#x.GrabButton(this.#root, 0, ButtonPress, FREEZE, GO_ON, NOTHING, NOTHING, ANY_BUTTON, ANY_MODIFIER);
  }

  /** To be done once for a window, and long before it is needed: the browser paints it anew. Answers where it belongs. */
  makeFit(window: XWindow): XWindow {
    this.#x.ChangeWindowAttributes(window, WITHOUT_GROUND);
    this.#x.ConfigureWindow(window, this.#size);
    return this.#cut;
  }

  /** The page needs time to follow a new size, so the window keeps the largest that was needed. */
  #makeRoom(window: XWindow, { width, height }: Size) {
    if (width <= this.#size.width && height <= this.#size.height) return;
    this.#size = { width: Math.max(width, this.#size.width), height: Math.max(height, this.#size.height) };
    this.#x.ConfigureWindow(window, this.#size);
  }

  hide() {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    this.#x.UngrabButton(this.#root, ANY_BUTTON, ANY_MODIFIER);
    this.#x.UngrabKeyboard(NOTHING);
    this.#x.UnmapWindow(this.#frame);
  }

  /** From now on these keys are told, not given to the page: "Ctrl+Q". */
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

  #keyPressed(window: XWindow, keycode: number, state: number) {
    const accelerator = this.#accelerators.get(`${window} ${heldModifiers(state)} ${keycode}`);
    const key = this.#keyboard.nameOf(keycode);
    this.#held.press(keycode, accelerator ? () => this.#events.acceleratorPressed(window, accelerator) : undefined);
    if (!accelerator && key && this.#isOpen) this.#events.keyPressed(key);
  }

  /** The display stands still until we say where the press goes: to whatever lies under the pointer. */
  #buttonPressed(pressed: XWindow, time: number) {
    const isElsewhere = pressed !== this.#frame;
    if (isElsewhere) this.hide();
    this.#x.AllowEvents(REPLAY_POINTER, time);
    if (isElsewhere) this.#events.left();
  }
}

/** Its colours have a fourth part: how much of what lies below they hide. Its ground hides nothing. */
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
