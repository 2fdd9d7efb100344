/** For a key that is held down, the display reports a release and a press with nearly the same time. */
const SAME_MOMENT_MS = 10;
/** The press of a held key is reported this soon after its release. */
export const REPEATED_WITHIN_MS = 20;
/** Quick typists press the next key this soon, maybe before the last one is released. */
const GOES_ON_WITHIN_MS = 500;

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
  /** `time` is that of its last event. */
  #held: (KeyEvent & { act: () => void; isReleased: boolean }) | undefined;
  #released: NodeJS.Timeout | undefined;

  /** To be called for each key that is pressed, with its action if it has one. */
  press({ keycode, time }: KeyEvent, act?: () => void) {
    clearTimeout(this.#released);
    const last = this.#held;
    this.#held = act && { keycode, time, act, isReleased: false };
    // The release is not reported if the window has gone meanwhile. Then the action must not come much later.
    if (!last || time - last.time > GOES_ON_WITHIN_MS) return;
    const isRepeated = keycode === last.keycode && (!last.isReleased || time - last.time < SAME_MOMENT_MS);
    if (!isRepeated) last.act();
  }

  /** The key alone decides, because Ctrl may be released first. */
  release({ keycode, time }: KeyEvent) {
    const held = this.#held;
    if (held?.keycode !== keycode) return;
    clearTimeout(this.#released);
    Object.assign(held, { time, isReleased: true });
    this.#released = setTimeout(() => {
      this.#held = undefined;
      held.act();
    }, REPEATED_WITHIN_MS);
  }
}
