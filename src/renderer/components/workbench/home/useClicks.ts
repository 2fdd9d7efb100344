import { onScopeDispose } from "vue";

/** How long a single click waits for a second one. */
const WAIT_MS = 200;

/** Distinguishes single and double clicks. Keys always count as single clicks. */
export function useClicks<Target>(acts: { once: (target: Target) => void; twice: (target: Target) => void }) {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const stopWaiting = () => clearTimeout(waiting);
  onScopeDispose(stopWaiting);
  return {
    clicked(target: Target, { detail }: MouseEvent): void {
      stopWaiting();
      if (detail === 0) acts.once(target);
      else waiting = setTimeout(() => acts.once(target), WAIT_MS);
    },
    clickedTwice(target: Target): void {
      stopWaiting();
      acts.twice(target);
    },
  };
}
