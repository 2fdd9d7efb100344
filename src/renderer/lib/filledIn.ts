import { ref } from "vue";
import { askBeforeClosing } from "./closing.ts";

type Field = HTMLInputElement | HTMLTextAreaElement;
const isField = (target: EventTarget | null): target is Field =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/**
 * Whether somebody has written something into the fields of a form. `typing` is for `v-on` of whatever stands around
 * them. Words that only look for something are no loss.
 */
export function useFilledIn() {
  /** What stood there before. */
  const before = new Map<Field, string>();
  const isFilledIn = ref(false);

  return {
    isFilledIn,
    typing: {
      beforeinput({ target }: Event): void {
        if (isField(target) && !before.has(target) && !target.closest("[role=search]"))
          before.set(target, target.value);
      },
      input(): void {
        isFilledIn.value = [...before].some(([field, text]) => field.isConnected && field.value !== text);
      },
    },
  };
}

/** For a window that is one form. It closes by itself once that is sent, or given up by a button. */
export function useFormWindow() {
  const { isFilledIn, typing } = useFilledIn();
  return { typing, ...askBeforeClosing(() => isFilledIn.value) };
}
