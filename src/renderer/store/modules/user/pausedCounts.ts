import { error } from "../../../lib/log.ts";

/** A countdown that waits while its page is left. Both are 0 when none runs. */
export interface PausedCount {
  /** When it was paused, in milliseconds. */
  time: number;
  /** The seconds it still had. */
  count: number;
}

const keyFor = (isPhone: boolean) => (isPhone ? "verifyPhonePausedPayload" : "verifyMailPausedPayload");

/** Before another code can be asked for. One for phones, one for mail. */
export const pausedCounts = {
  saveVerifyPausedPayload({ isPhone, payload }: { isPhone: boolean; payload: PausedCount }): void {
    try {
      sessionStorage.setItem(keyFor(isPhone), JSON.stringify(payload));
    } catch {
      // The countdown begins anew then.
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
