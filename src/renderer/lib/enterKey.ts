import { onBeforeUnmount } from "vue";
import { isComposingOrJustDid, isForInputMethod } from "./keyboard.ts";

/** The Enter that writes out a word in the making may arrive after the composition's end. */
const WRITES_OUT_FOR_MS = 120;

/** For `v-on` of whatever stands around the fields: Enter in one of them submits. */
export function useEnterKey(submit: () => void) {
  return {
    keydown(event: KeyboardEvent): void {
      if (event.key !== "Enter" || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      if (!event.repeat && !isForInputMethod(event) && !isComposingOrJustDid(event, WRITES_OUT_FOR_MS)) submit();
    },
  };
}

/** For a page with one thing to do: Enter does it wherever the focus is not on something of its own. */
export function useEnterAnywhere(submit: () => void): void {
  function hear(event: KeyboardEvent): void {
    if (event.key !== "Enter") return;
    // Held since the page before, where it was meant: the focused button would press itself.
    if (event.repeat) event.preventDefault();
    else if (event.target === document.body) submit();
  }
  addEventListener("keydown", hear);
  onBeforeUnmount(() => removeEventListener("keydown", hear));
}
