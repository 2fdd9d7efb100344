/** A key that is held is released and pressed again in the same moment. */
export const REPEATED_WITHIN_MS = 20;

/** A key that may close a window acts when it is let go: before, the next window would get the rest of it. */
export class HeldKey {
  #held: { keycode: number; act: () => void } | undefined;
  #released: NodeJS.Timeout | undefined;

  /** Any key that comes down, with what it does if it does something. */
  press(keycode: number, act?: () => void) {
    clearTimeout(this.#released);
    this.#held = act && { keycode, act };
  }

  /** Ctrl may have been let go first. */
  release(keycode: number) {
    clearTimeout(this.#released);
    if (this.#held?.keycode === keycode) this.#released = setTimeout(this.#held.act, REPEATED_WITHIN_MS);
  }
}
