/** For a key that is held down, the display reports a release and a press with nearly the same time. */
const SAME_MOMENT_MS = 10;
/** The press of a held key is reported this soon after its release. */
export const REPEATED_WITHIN_MS = 20;

interface KeyEvent {
  keycode: number;
  /** The display's time in milliseconds. Unlike ours it does not depend on how busy we are. */
  time: number;
}

/**
 * Runs the action of a key when the key is released. If it closed a window already when pressed, the next window would
 * receive the rest of the keystroke.
 */
export class HeldKey {
  #held: { keycode: number; act: () => void } | undefined;
  #releasedAt = Number.POSITIVE_INFINITY;
  #released: NodeJS.Timeout | undefined;

  /** To be called for each key that is pressed, with its action if it has one. */
  press({ keycode, time }: KeyEvent, act?: () => void) {
    clearTimeout(this.#released);
    const isRepeated = keycode === this.#held?.keycode && time - this.#releasedAt < SAME_MOMENT_MS;
    this.#releasedAt = Number.POSITIVE_INFINITY;
    if (isRepeated) return;
    this.#act(); // quick typists press the next key before the last one is released, or right after it
    this.#held = act && { keycode, act };
  }

  /** The key alone decides, because Ctrl may be released first. */
  release({ keycode, time }: KeyEvent) {
    if (this.#held?.keycode !== keycode) return;
    clearTimeout(this.#released);
    this.#releasedAt = time;
    this.#released = setTimeout(() => this.#act(), REPEATED_WITHIN_MS);
  }

  #act() {
    const held = this.#held;
    this.#held = undefined;
    held?.act();
  }
}
