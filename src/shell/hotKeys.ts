import { isDeepStrictEqual } from "node:util";
import type { XClient, XDisplay } from "x11";
import { createQueue } from "../common/queue.ts";
import { heldModifiers, type Keyboard, LOCKS, readChord, readKeyboard } from "./keyboard.ts";
import { hideRepeatedReleases } from "./keyRepeats.ts";
import { EVENT, GO_ON } from "./x11Codes.ts";
import { ask, connectToDisplay } from "./xConnection.ts";

interface Place {
  keycode: number;
  modifiers: number;
}

/** Hot keys that work in every program. */
export class HotKeys {
  readonly #display: XDisplay;
  readonly #x: XClient;
  readonly #root: number;
  #keyboard: Keyboard;
  /**
   * All hot keys that were bound, also those that cannot be used in the current keyboard layout. They are tried again
   * when the layout changes.
   */
  readonly #bound = new Set<string>();
  readonly #places = new Map<string, Place>();
  readonly #inTurn = createQueue(1);

  static async connect(pressed: (accelerator: string) => void): Promise<HotKeys> {
    const display = await connectToDisplay();
    const keyboardChanged = await hideRepeatedReleases(display.client);
    return new HotKeys(display, await readKeyboard(display), keyboardChanged, pressed);
  }

  private constructor(
    display: XDisplay,
    keyboard: Keyboard,
    keyboardChanged: number,
    pressed: (accelerator: string) => void,
  ) {
    this.#display = display;
    this.#x = display.client;
    this.#root = display.screen[0]?.root ?? 0;
    this.#keyboard = keyboard;
    let heldKey: number | undefined;
    this.#x.on("event", ({ type, keycode, buttons }) => {
      if (type === EVENT.keyRelease) {
        if (keycode === heldKey) heldKey = undefined;
      } else if (type === EVENT.keyPress) {
        const isRepeated = keycode === heldKey;
        heldKey = keycode;
        const accelerator = isRepeated
          ? undefined
          : this.#acceleratorAt({ keycode, modifiers: heldModifiers(buttons) });
        if (accelerator) pressed(accelerator);
      } else if (type === keyboardChanged) {
        this.#inTurn(() => this.#followKeyboard());
      }
    });
  }

  /** Answers false if another program uses these keys or if the keyboard does not have them. */
  bind(accelerator: string): Promise<boolean> {
    return this.#inTurn(async () => {
      const isFree = await this.#take(accelerator);
      if (isFree) this.#bound.add(accelerator);
      return isFree;
    });
  }

  /** Resolves when all presses that came before the release have been reported. */
  release(accelerator: string): Promise<void> {
    return this.#inTurn(async () => {
      this.#bound.delete(accelerator);
      await this.#letGo(accelerator);
    });
  }

  #acceleratorAt({ keycode, modifiers }: Place): string | undefined {
    return [...this.#places].find(([, at]) => at.keycode === keycode && at.modifiers === modifiers)?.[0];
  }

  #placeOf(accelerator: string): Place | undefined {
    const { key, modifiers } = readChord(accelerator);
    const keycode = this.#keyboard.codeOf(key);
    return keycode === undefined ? undefined : { keycode, modifiers };
  }

  async #take(accelerator: string): Promise<boolean> {
    const place = this.#placeOf(accelerator);
    // The display would accept the same keys a second time from the same program.
    if (!place || this.#acceleratorAt(place)) return false;
    const { keycode, modifiers } = place;
    this.#places.set(accelerator, place);
    const grab = (lock: number) =>
      ask<void>((reply) => this.#x.GrabKey(this.#root, 0, modifiers + lock, keycode, GO_ON, GO_ON, reply));
    const isTaken = (await Promise.allSettled(LOCKS.map(grab))).some(({ status }) => status === "rejected");
    if (isTaken) await this.#letGo(accelerator);
    return !isTaken;
  }

  async #letGo(accelerator: string): Promise<void> {
    const place = this.#places.get(accelerator);
    if (!place) return;
    for (const lock of LOCKS) this.#x.UngrabKey(this.#root, place.keycode, place.modifiers + lock);
    await ask((reply) => this.#x.QueryPointer(this.#root, reply)); // its answer comes after all events before it
    this.#places.delete(accelerator);
  }

  /**
   * Binds the keys anew after the keyboard has changed, because letters may be on other keys now. Keys that have not
   * moved stay bound without interruption: the display also reports this event when a person merely uses a second
   * keyboard.
   */
  async #followKeyboard(): Promise<void> {
    this.#keyboard = await readKeyboard(this.#display);
    const hasMoved = (accelerator: string) =>
      !isDeepStrictEqual(this.#placeOf(accelerator), this.#places.get(accelerator));
    const moved = [...this.#bound].filter(hasMoved);
    for (const accelerator of moved) await this.#letGo(accelerator);
    for (const accelerator of moved) await this.#take(accelerator);
  }
}
