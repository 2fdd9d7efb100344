import { isDeepStrictEqual } from "node:util";
import type { XClient, XDisplay } from "x11";
import { createQueue } from "../common/queue.ts";
import { heldModifiers, type Keyboard, LOCKS, readChord, readKeyboard } from "./keyboard.ts";
import { ask, connectToDisplay } from "./xConnection.ts";

interface Place {
  keycode: number;
  modifiers: number;
}

const EVENT = { keyPress: 2, keyRelease: 3, mappingChanged: 34 };
const GO_ON = 1;

/** Keys that reach us from every program. */
export class HotKeys {
  readonly #display: XDisplay;
  readonly #x: XClient;
  readonly #root: number;
  #keyboard: Keyboard;
  /** Those of another layout may be taken: then they wait for the next one. */
  readonly #bound = new Set<string>();
  readonly #places = new Map<string, Place>();
  readonly #inTurn = createQueue(1);

  static async connect(pressed: (accelerator: string) => void): Promise<HotKeys> {
    const display = await connectToDisplay();
    return new HotKeys(display, await readKeyboard(display), pressed);
  }

  private constructor(display: XDisplay, keyboard: Keyboard, pressed: (accelerator: string) => void) {
    this.#display = display;
    this.#x = display.client;
    this.#root = display.screen[0]?.root ?? 0;
    this.#keyboard = keyboard;
    let released = { keycode: 0, time: 0 };
    this.#x.on("event", ({ type, keycode, buttons, time }) => {
      if (type === EVENT.keyRelease) {
        released = { keycode, time };
      } else if (type === EVENT.keyPress) {
        // A key that is held goes up and down at the same moment, again and again.
        const isHeld = released.keycode === keycode && released.time === time;
        const accelerator = isHeld ? undefined : this.#acceleratorAt({ keycode, modifiers: heldModifiers(buttons) });
        if (accelerator) pressed(accelerator);
      } else if (type === EVENT.mappingChanged) {
        this.#inTurn(() => this.#followKeyboard());
      }
    });
  }

  /** False when another program has these keys, or the keyboard lacks them. */
  bind(accelerator: string): Promise<boolean> {
    return this.#inTurn(async () => {
      const isFree = await this.#take(accelerator);
      if (isFree) this.#bound.add(accelerator);
      return isFree;
    });
  }

  /** Done once every press has been told that still came here. */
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
    // The display gives the same keys twice to the same program.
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
    await ask((reply) => this.#x.QueryPointer(this.#root, reply)); // answered after the last press
    this.#places.delete(accelerator);
  }

  /**
   * Letters may lie elsewhere in another layout. The display tells the same when somebody turns to a second keyboard:
   * keys that stay where they are must not be let go even for a moment.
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
