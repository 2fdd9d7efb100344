import { onBeforeUnmount } from "vue";
import { isComposingOrJustDid, isForInputMethod } from "./keyboard.ts";

/** The Enter key that ends a word of an input method may arrive this long after the end of the word. */
const WRITES_OUT_FOR_MS = 120;

/** Listeners for an element around input fields: Enter in one of the fields submits. */
export function useEnterKey(submit: () => void) {
  return {
    keydown(event: KeyboardEvent): void {
      if (event.key !== "Enter" || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      if (!event.repeat && !isForInputMethod(event) && !isComposingOrJustDid(event, WRITES_OUT_FOR_MS)) submit();
    },
  };
}

/** For a page with one main action: Enter starts it unless the focused element uses the key itself. */
export function useEnterAnywhere(submit: () => void): void {
  function hear(event: KeyboardEvent): void {
    if (event.key !== "Enter") return;
    // The key is still held from the previous page, and must not press the focused button.
    if (event.repeat) event.preventDefault();
    else if (event.target === document.body) submit();
  }
  addEventListener("keydown", hear);
  onBeforeUnmount(() => removeEventListener("keydown", hear));
}
