import { onScopeDispose } from "vue";

/**
 * After a click among the messages, letters and what is pasted are still meant for the text box. All other keys belong to
 * the messages: they scroll, copy and open them.
 */
export function useStrayKeys(isInSight: () => boolean, focus: () => void): void {
  function pressed(event: KeyboardEvent): void {
    if (event.defaultPrevented || !writes(event) || !isInSight()) return;
    const { target } = event;
    const isFree = target === document.body || (target instanceof Element && target.closest("[role=log]") !== null);
    // The browser gives the letter to whatever has the focus by then.
    if (isFree && !(target as Element).matches("input, textarea, [contenteditable]")) focus();
  }
  addEventListener("keydown", pressed);
  onScopeDispose(() => removeEventListener("keydown", pressed));
}

function writes({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  if (altKey || metaKey) return false;
  return ctrlKey ? key.toLowerCase() === "v" : key.length === 1 && key !== " ";
}
