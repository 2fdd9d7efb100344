import { onScopeDispose } from "vue";

/** After it no second click is waited for. */
const WAIT_MS = 200;

/** Tells a click from the first half of a double one. A key never presses twice. */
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
