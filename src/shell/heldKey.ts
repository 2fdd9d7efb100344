/**
 * For a key that is held down, the display reports a release and a press at nearly the same time. A release that is
 * followed by a press within this time does not count.
 */
export const REPEATED_WITHIN_MS = 20;

/**
 * Runs the action of a key when the key is released. If it closed a window already when pressed, the next window would
 * receive the rest of the keystroke.
 */
export class HeldKey {
  #held: { keycode: number; act: () => void } | undefined;
  #released: NodeJS.Timeout | undefined;

  /** To be called for each key that is pressed, with its action if it has one. */
  press(keycode: number, act?: () => void) {
    clearTimeout(this.#released);
    this.#held = act && { keycode, act };
  }

  /** The key alone decides, because Ctrl may be released first. */
  release(keycode: number) {
    clearTimeout(this.#released);
    if (this.#held?.keycode === keycode) this.#released = setTimeout(this.#held.act, REPEATED_WITHIN_MS);
  }
}
