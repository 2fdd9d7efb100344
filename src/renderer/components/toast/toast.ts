import { reactive } from "vue";
import type { ToastOptions } from "../../lib/appHelper.ts";

const SHORTEST_MS = 3000;
/** The display time for each letter, long enough to copy a code by hand. */
const MS_A_LETTER = 200;

export const readingTimeOf = (text: string): number => text.length * MS_A_LETTER;

let count = 0;
export const toasts = reactive(new Map<number, ToastOptions>());

export function $toast(options: ToastOptions): void {
  // The same text again is shown longer instead of twice.
  for (const [earlier, { tips }] of toasts) if (tips === options.tips) toasts.delete(earlier);
  const number = ++count;
  toasts.set(number, options);
  setTimeout(() => toasts.delete(number), Math.max(SHORTEST_MS, readingTimeOf(options.tips)));
}
