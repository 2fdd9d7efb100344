import { error } from "../../../lib/log.ts";

/** A countdown that is paused while its page is left. Both fields are 0 when none runs. */
export interface PausedCount {
  /** When it was paused, in milliseconds. */
  time: number;
  /** How many seconds were left. */
  count: number;
}

const keyFor = (isPhone: boolean) => (isPhone ? "verifyPhonePausedPayload" : "verifyMailPausedPayload");

/** The time until another code can be requested: one countdown for phones, one for mail. */
export const pausedCounts = {
  saveVerifyPausedPayload({ isPhone, payload }: { isPhone: boolean; payload: PausedCount }): void {
    try {
      sessionStorage.setItem(keyFor(isPhone), JSON.stringify(payload));
    } catch {
      // The countdown starts again.
    }
  },

  loadVerifyPausedPayload(isPhone: boolean): PausedCount | undefined {
    const text = sessionStorage.getItem(keyFor(isPhone));
    if (!text) return undefined;
    try {
      return JSON.parse(text);
    } catch (cause) {
      error(`loadVerifyPausedPayload ${cause}`);
      return undefined;
    }
  },

  destroyedVerifyPausedPayload(isPhone = true): void {
    pausedCounts.saveVerifyPausedPayload({ isPhone, payload: { time: 0, count: 0 } });
  },
};
