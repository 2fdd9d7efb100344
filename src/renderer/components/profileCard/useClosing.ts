import { onScopeDispose } from "vue";

/** A card goes some time after nobody looks at it any more. The first reason to go counts, until somebody looks again. */
export function useClosing(close: () => void) {
  let closing: ReturnType<typeof setTimeout> | undefined;

  function keep(): void {
    clearTimeout(closing);
    closing = undefined;
  }

  function closeIn(delayMs: number): void {
    if (delayMs === 0) {
      keep();
      close();
      return;
    }
    closing ??= setTimeout(() => {
      closing = undefined;
      close();
    }, delayMs);
  }

  onScopeDispose(keep);
  return { keep, closeIn };
}
