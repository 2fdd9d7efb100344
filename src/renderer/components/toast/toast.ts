import { reactive } from "vue";
import type { ToastOptions } from "../../lib/appHelper.ts";

const SHOWN_FOR_MS = 3000;

let count = 0;
export const toasts = reactive(new Map<number, ToastOptions>());

export function $toast(options: ToastOptions): void {
  const number = ++count;
  toasts.set(number, options);
  setTimeout(() => toasts.delete(number), SHOWN_FOR_MS);
}
