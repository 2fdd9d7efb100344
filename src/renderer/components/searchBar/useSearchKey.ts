import { onScopeDispose } from "vue";
import { isForInputMethod } from "../../lib/keyboard.ts";
import { isMac } from "../../lib/platform.ts";

/** For each search field of this window, whether it can be seen. */
const fields = new Set<() => boolean>();

export const isSearchFieldInSight = (): boolean => [...fields].some((isInSight) => isInSight());

export function isSearchKey(event: KeyboardEvent): boolean {
  const { code, ctrlKey, metaKey, altKey, shiftKey } = event;
  const isAsked = code === "KeyF" && (isMac() ? metaKey : ctrlKey) && !altKey && !shiftKey;
  return isAsked && !isForInputMethod(event);
}

/** Focuses the first visible search field when the key for searching is pressed. */
export function useSearchKey(isInSight: () => boolean, setFocus: () => void): void {
  function pressed(event: KeyboardEvent): void {
    if (!isSearchKey(event) || !isInSight()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    setFocus();
  }
  addEventListener("keydown", pressed, { capture: true });
  fields.add(isInSight);
  onScopeDispose(() => {
    removeEventListener("keydown", pressed, { capture: true });
    fields.delete(isInSight);
  });
}
