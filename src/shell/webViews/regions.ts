import x11, { type Shape, type XClient, type XEvent } from "x11";
import type { Bounds } from "../../bridge/geometry.ts";
import type { WindowKey } from "../../bridge/hotKeys.ts";
import type { CoveringPart } from "../../bridge/webView.ts";
import { BOUNDING, INPUT, rounded, SET, without } from "../corners.ts";
import { HeldKey, REPEATED_WITHIN_MS } from "../heldKey.ts";
import { heldModifiers, type Keyboard, LOCKS, readChord } from "../keyboard.ts";
import {
  ANY_KEY,
  ANY_MODIFIER,
  ATOM,
  EVENT,
  FREEZE,
  GO_ON,
  LARGEST_SIDE,
  NOTHING,
  REPLACE,
  REPLAY_KEYBOARD,
  REPLAY_POINTER,
  WITHOUT_GROUND,
} from "../x11Codes.ts";
import { type Atoms, ask, type XWindow } from "../xConnection.ts";
import type { PlaceOfRegion } from "./protocol.ts";

const INPUT_ONLY = 2;
const TO_PARENT = 2;
/** What a visibility event says of a window that no other one covers. */
const UNCOVERED = 0;
/** The buttons that give the focus to a page. Further buttons belong to the wheel. */
const BUTTONS = [1, 2, 3];
/** Kinds of focus events that mean that the window itself has received the focus, not one inside it. */
const GOT_ITSELF = [0, 2, 3];
/** The focus has moved between the window and one inside it. */
const INSIDE = 2;
/** The focus has moved between the window and one that lies neither in it nor around it. */
const FROM_ELSEWHERE = 3;
const USUAL = 0;
/** The focus has not moved: a program only holds the keyboard for a while, or lets go of it. */
const HELD = [1, 2];

/** The client's own keys, which work in foreign pages too. */
const WINDOW_KEYS: Record<string, WindowKey> = {
  "Ctrl+W": "close",
  F5: "reload",
  "Ctrl+Shift+T": "reopenTab",
  "Ctrl+,": "settings",
  "Ctrl+Q": "quit",
  "Ctrl+Tab": "nextTab",
  "Ctrl+Shift+Tab": "previousTab",
  "Ctrl+N": "newChat",
  F10: "appMenu",
  F6: "textBox",
};
/** These lead to where the person types next, maybe before the key is released. */
const ACT_AT_ONCE: (WindowKey | undefined)[] = ["nextTab", "previousTab", "newChat", "textBox"];

/** An area of one of our windows that shows the window of a foreign page. */
export interface Region {
  /** The window around the page. Parts that our own page covers are cut out of it. */
  readonly frame: XWindow;
  ours: XWindow;
  /**
   * An invisible window above the page. It is shown while keys are pressed that belong to our own page, because the
   * display would send them to the page at the pointer.
   */
  readonly lid: XWindow;
  page?: XWindow;
  /** The height of what the page's window shows above the page, in full screen too. The frame hides it. */
  barHeight: number;
  /** Whether the page fills the screen. */
  isFull: boolean;
  /** Whether the page is told that it is hidden. It then draws nothing, and may announce what happens in it. */
  isHidden: boolean;
  hasKeys: boolean;
  /** Whether the page is told that it has the focus, whatever the window manager does with it. */
  isActive: boolean;
  /** Whether the page gets the focus later: when it is visible, a dialog of ours has closed, or our window has it. */
  awaitsKeys: boolean;
  /** Whether a dialog of ours is open, which keeps the focus. */
  isBarred: boolean;
  bounds: Bounds;
  isMapped: boolean;
}

const canTakeKeys = ({ page, isMapped, isBarred }: Region) => page !== undefined && isMapped && !isBarred;

interface Listeners {
  keyPressed(region: Region, key: WindowKey): void;
  clicked(region: Region): void;
  /** Called when the page has received the keyboard focus. */
  entered(region: Region): void;
  /** Called when the person begins and ends to use the page. */
  activated(region: Region, isActive: boolean): void;
}

/** Places foreign pages inside our windows and sends clicks and keys to them. */
export class Regions {
  readonly #x: XClient;
  readonly #shape: Shape;
  readonly #atoms: Atoms;
  readonly #regions = new Map<XWindow, Region>();
  readonly #listeners: Listeners;
  /** The client's own keys, by key code and modifiers. */
  readonly #keys = new Map<string, WindowKey>();
  readonly #held = new HeldKey();
  /** Those of our windows that have lost the focus to another one. */
  readonly #left = new Set<XWindow>();

  constructor(
    client: XClient,
    { shape, keyboard, atoms }: { shape: Shape; keyboard: Keyboard; atoms: Atoms },
    listeners: Listeners,
  ) {
    this.#x = client;
    this.#shape = shape;
    this.#atoms = atoms;
    this.#listeners = listeners;
    for (const [accelerator, key] of Object.entries(WINDOW_KEYS)) {
      const { key: name, modifiers } = readChord(accelerator);
      this.#keys.set(`${keyboard.codeOf(name)} ${modifiers}`, key);
    }
    client.on("event", (event) => {
      this.#followFocus(event);
      if (event.type === EVENT.keyPress) this.#keyPressedIn(event);
      else if (event.type === EVENT.keyRelease) this.#held.release(event);
      else if (event.type === EVENT.buttonPress) this.#pressed(event.wid, event.time);
      else if (event.type === EVENT.focusIn && GOT_ITSELF.includes(event.detail)) this.#handOn(event.wid);
      else if (event.type === EVENT.mapRequest) client.MapWindow(event.wid);
      // Requests of a page to change its own place or size also arrive here and are ignored.
    });
  }

  /** Resolves when the display has created the window. */
  async open(ours: XWindow): Promise<Region> {
    const frame = this.#x.AllocID();
    const { ButtonPress, FocusChange, SubstructureRedirect } = x11.eventMask;
    this.#x.CreateWindow(frame, ours, 0, 0, 1, 1, 0, 0, 0, 0, WITHOUT_GROUND);
    const lid = this.#x.AllocID();
    this.#x.CreateWindow(lid, frame, 0, 0, LARGEST_SIDE, LARGEST_SIDE, 0, 0, INPUT_ONLY, 0, {});
    this.#x.ChangeWindowAttributes(frame, { eventMask: SubstructureRedirect | FocusChange });
    for (const button of BUTTONS)
      this.#x.GrabButton(frame, 0, ButtonPress, FREEZE, GO_ON, NOTHING, NOTHING, button, ANY_MODIFIER);
    // The window manager gives the focus to our window after each click and when the person returns to it. Then it is
    // passed on to the page.
    this.#x.ChangeWindowAttributes(ours, { eventMask: FocusChange });
    await ask((reply) => this.#x.GetGeometry(frame, reply));
    const bounds = { x: 0, y: 0, width: 1, height: 1 };
    const bar = { barHeight: 0, isFull: false, isHidden: false };
    const keys = { hasKeys: false, isActive: false, awaitsKeys: false, isBarred: false };
    const region: Region = { frame, ours, lid, ...bar, ...keys, bounds, isMapped: false };
    this.#regions.set(frame, region);
    this.#followKeys(region);
    return region;
  }

  /** Keeps the present picture of the page on the screen, whatever the page draws, until the returned function is called. */
  keepPicture({ frame }: Region): () => void {
    const still = this.#x.AllocID();
    // A window without a ground shows what was there before.
    this.#x.CreateWindow(still, frame, 0, 0, LARGEST_SIDE, LARGEST_SIDE, 0, 0, 0, 0, WITHOUT_GROUND);
    this.#shape.Rectangles(SET, INPUT, still, 0, 0, []); // clicks still reach the page
    this.#x.MapWindow(still);
    return () => this.#x.DestroyWindow(still);
  }

  /** Moves the region with its page into another of our windows. It stays hidden until it is placed there. */
  async move(region: Region, ours: XWindow): Promise<void> {
    this.#takeKeysOf(region);
    this.#x.UnmapWindow(region.frame);
    region.isMapped = false;
    region.ours = ours;
    this.#x.ReparentWindow(region.frame, ours, 0, 0);
    this.#x.ChangeWindowAttributes(ours, { eventMask: x11.eventMask.FocusChange });
    await ask((reply) => this.#x.GetGeometry(region.frame, reply));
  }

  /** To be called when the page's window has been put into the region. */
  fill(region: Region, page: XWindow, barHeight: number) {
    region.page = page;
    region.barHeight = barHeight;
    this.#x.ChangeWindowAttributes(page, WITHOUT_GROUND);
    this.#settleFocus(page);
    this.#fit(region);
    this.#tellState(region);
    region.isActive = false; // the new page does not know yet
    this.#activate(region);
  }

  /**
   * The browser takes a new window for the one in use until it has lost the focus once. It would ask to be in front when
   * the first document arrives, although the person may be writing elsewhere by then.
   */
  #settleFocus(page: XWindow) {
    for (const name of ["FocusIn", "FocusOut"] as const)
      this.#x.SendEvent(page, 0, 0, { name, wid: page, detail: FROM_ELSEWHERE, mode: USUAL });
  }

  #fit({ page, barHeight, bounds: { width, height } }: Region) {
    if (page) this.#x.ConfigureWindow(page, { x: 0, y: -barHeight, width, height: height + barHeight });
  }

  place(region: Region, { bounds, isShown, covered, isBarred, isInSight }: PlaceOfRegion) {
    const { x, y, width, height } = bounds;
    const isSeen = isShown && width > 0 && height > 0;
    const outside = (parts: CoveringPart[]) =>
      without(
        bounds,
        parts.flatMap((part) => rounded({ ...part, x: part.x - x, y: part.y - y }, part.corner)),
      );
    if (isSeen) {
      this.#x.ConfigureWindow(region.frame, bounds);
      region.bounds = bounds;
      this.#fit(region);
      this.#shape.Rectangles(SET, BOUNDING, region.frame, 0, 0, outside(covered.filter(({ isClear }) => !isClear)));
      this.#shape.Rectangles(SET, INPUT, region.frame, 0, 0, isBarred ? [] : outside(covered));
    }
    if (isInSight === region.isHidden) {
      region.isHidden = !isInSight;
      this.#tellState(region);
      this.#activate(region);
    }
    if (isSeen && !region.isMapped) {
      this.#x.RaiseWindow(region.frame);
      this.#x.MapWindow(region.frame);
    } else if (!isSeen && region.isMapped) {
      this.#x.UnmapWindow(region.frame);
      this.#forgetCover(region);
    }
    region.isMapped = isSeen;
    region.isBarred = isBarred;
    region.awaitsKeys ||= region.hasKeys && isBarred;
    if (!isSeen || isBarred) this.#takeKeysOf(region);
    if (!isShown) region.awaitsKeys = false;
    else if (region.awaitsKeys) this.turnTo(region);
  }

  /**
   * The page that takes the place of this one has covered it first. The browser would remember that, and tell the page
   * when it comes back that it is visible, hidden, and visible.
   */
  #forgetCover({ page }: Region) {
    if (!page) return;
    const uncovered = { name: "VisibilityNotify", wid: page, state: UNCOVERED } as const;
    this.#x.SendEvent(page, 0, x11.eventMask.VisibilityChange, uncovered);
  }

  fillScreen(region: Region, isFull: boolean) {
    region.isFull = isFull;
    this.#tellState(region);
  }

  /**
   * Tells the page's window whether it fills the screen, and whether it is hidden. Usually the window manager does this,
   * but it does not manage this window. Without it the browser would not leave full screen again.
   */
  #tellState({ page, isFull, isHidden }: Region) {
    const { _NET_WM_STATE, _NET_WM_STATE_FULLSCREEN, _NET_WM_STATE_HIDDEN } = this.#atoms;
    const states = [...(isFull ? [_NET_WM_STATE_FULLSCREEN] : []), ...(isHidden ? [_NET_WM_STATE_HIDDEN] : [])];
    if (page) this.#x.ChangeProperty(REPLACE, page, _NET_WM_STATE, ATOM.ATOM, 32, states);
  }

  #pressed(frame: XWindow, time: number) {
    const region = this.#regions.get(frame);
    if (region) {
      this.#x.UnmapWindow(region.lid); // it may still be shown if a key is held
      this.giveKeys(region);
      this.#listeners.clicked(region);
    }
    // The display waits until we release the click. It then goes to the window at the pointer.
    this.#x.AllowEvents(REPLAY_POINTER, time);
  }

  /** While the page has the focus, only the client's own keys are taken from it. Otherwise all keys are. */
  #followKeys({ frame, hasKeys }: Region) {
    this.#x.UngrabKey(frame, ANY_KEY, ANY_MODIFIER);
    if (!hasKeys) return this.#x.GrabKey(frame, 0, ANY_MODIFIER, ANY_KEY, GO_ON, FREEZE);
    for (const key of this.#keys.keys()) {
      const [code = 0, modifiers = 0] = key.split(" ").map(Number);
      for (const lock of LOCKS) this.#x.GrabKey(frame, 0, modifiers + lock, code, GO_ON, GO_ON);
    }
  }

  /**
   * The display sends keys of our window to the window inside it at the pointer, which may be the foreign page. So the
   * invisible window is shown above the page until no key is held, and the keys reach our own page.
   */
  #keyPressedIn(event: XEvent) {
    const { wid, keycode, buttons, time } = event;
    const region = this.#regions.get(wid);
    if (region && !region.hasKeys) {
      this.#x.RaiseWindow(region.lid);
      this.#x.MapWindow(region.lid);
      this.#awaitRelease(region);
    }
    const key = region?.hasKeys ? this.#keys.get(`${keycode} ${heldModifiers(buttons)}`) : undefined;
    const act = region && key && (() => this.#act(region, key));
    const isUrgent = ACT_AT_ONCE.includes(key);
    this.#held.press(event, isUrgent ? undefined : act);
    if (isUrgent) act?.();
    // Always necessary, because the whole keyboard may wait for this.
    this.#x.AllowEvents(REPLAY_KEYBOARD, time);
  }

  /**
   * Hides the invisible window when no key is held any more. The release is reported only to our window's browser, so
   * the keyboard is checked repeatedly.
   */
  #awaitRelease(region: Region) {
    setTimeout(() => {
      this.#x.QueryKeymap((_, held) => {
        if (held?.some((byte) => byte !== 0)) this.#awaitRelease(region);
        else if (this.#regions.has(region.frame)) this.#x.UnmapWindow(region.lid);
      });
    }, REPEATED_WITHIN_MS);
  }

  #act(region: Region, key: WindowKey) {
    if (!this.#regions.has(region.frame)) return;
    if (key === "textBox") this.takeKeys(region.ours); // also where our page has no text box
    this.#listeners.keyPressed(region, key);
  }

  /** Gives the focus to a page without a click: at once, or as soon as the page can have it. */
  turnTo(region: Region) {
    region.awaitsKeys = true;
    if (!canTakeKeys(region)) return;
    this.#x.GetInputFocus((_, found) => {
      const lieInOurs = this.#regionsIn(region.ours);
      // The focus is not taken from other programs. A window that has only just opened gets it a moment later.
      const isInOurs = found && [region.ours, ...lieInOurs.map(({ page }) => page)].includes(found.focus);
      if (isInOurs && region.awaitsKeys && canTakeKeys(region)) this.giveKeys(region);
    });
  }

  giveKeys(region: Region) {
    if (!region.page || !region.isMapped) return;
    for (const other of this.#regionsIn(region.ours)) {
      other.awaitsKeys = false;
      this.#setKeys(other, other === region);
    }
    this.#x.SetInputFocus(region.page, TO_PARENT);
  }

  #regionsIn(window: XWindow): Region[] {
    return [...this.#regions.values()].filter(({ ours }) => ours === window);
  }

  #setKeys(region: Region, hasKeys: boolean) {
    if (region.hasKeys === hasKeys) return;
    region.hasKeys = hasKeys;
    this.#followKeys(region);
    this.#activate(region);
    if (hasKeys) this.#listeners.entered(region);
  }

  #followFocus({ type, wid, detail, mode }: XEvent) {
    if (this.#regions.has(wid)) return;
    if ((type !== EVENT.focusIn && type !== EVENT.focusOut) || detail === INSIDE || HELD.includes(mode)) return;
    if (type === EVENT.focusIn) this.#left.delete(wid);
    else this.#left.add(wid);
    for (const region of this.#regionsIn(wid)) this.#activate(region);
  }

  /**
   * Some window managers focus our window at each click, also when a page inside it has the focus. The page would lose it
   * for a moment, and close the list in which the person is about to click.
   */
  #activate(region: Region) {
    const isActive = region.hasKeys && !region.isHidden && !this.#left.has(region.ours);
    if (region.isActive === isActive) return;
    region.isActive = isActive;
    this.#listeners.activated(region, isActive);
  }

  /** Gives the focus back to our own page. */
  takeKeys(ours: XWindow) {
    for (const region of this.#regionsIn(ours)) {
      region.awaitsKeys &&= region.isBarred;
      this.#takeKeysOf(region);
    }
  }

  #takeKeysOf(region: Region) {
    if (!region.hasKeys) return;
    this.#setKeys(region, false);
    this.#x.GetInputFocus((_, found) => {
      // The focus is not taken from other programs.
      if (found?.focus === region.page) this.#x.SetInputFocus(region.ours, TO_PARENT);
      // One of our own keys may still be held. Until its release the display would give us all others too.
      this.#x.UngrabKeyboard(NOTHING);
    });
  }

  #handOn(focused: XWindow) {
    // The frame only gets the focus when its page has closed itself. With the frame it would be lost to all windows.
    const left = this.#regions.get(focused);
    if (left) this.#x.SetInputFocus(left.ours, TO_PARENT);
    const inside = this.#regionsIn(focused);
    const next =
      inside.find((region) => region.awaitsKeys && canTakeKeys(region)) ?? inside.find((region) => region.hasKeys);
    if (next) this.giveKeys(next);
  }

  /** Another page in the same window keeps the focus, or gets it as soon as it is visible. */
  close(region: Region) {
    this.#takeKeysOf(region);
    this.#regions.delete(region.frame);
    this.#x.DestroyWindow(region.frame);
  }
}
