import { onScopeDispose } from "vue";
import { usePageVisibility } from "./topLayer.ts";

interface Step {
  isDue(): boolean;
  take(): void;
}

const steps: Step[] = [];

/** Calls `take` when Escape is pressed anywhere in the page, unless the focused element uses the key itself. */
export function useEscapeAnywhere(take: () => void): void {
  const step = { isDue: usePageVisibility(), take };
  steps.push(step);
  onScopeDispose(() => steps.splice(steps.indexOf(step), 1));
}

/** Ends what was begun last. False when there is nothing to end. */
export function stepBack(): boolean {
  const step = steps.findLast(({ isDue }) => isDue());
  step?.take();
  return step !== undefined;
}
