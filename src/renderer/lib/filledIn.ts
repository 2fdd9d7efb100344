import { ref } from "vue";
import { askBeforeClosing } from "./closing.ts";

type Field = HTMLInputElement | HTMLTextAreaElement;
const isField = (target: EventTarget | null): target is Field =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/**
 * Whether somebody has written into the fields of a form. `typing` has the listeners for an element around the fields.
 * Search fields do not count.
 */
export function useFilledIn() {
  /** The earlier text of each field. */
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

/**
 * For a window that consists of one form. Sending the form, or a button that gives it up, closes the window without a
 * question.
 */
export function useFormWindow() {
  const { isFilledIn, typing } = useFilledIn();
  return { typing, ...askBeforeClosing(() => isFilledIn.value) };
}
