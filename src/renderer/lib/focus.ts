import type { Directive } from "vue";

/** Focuses the element when it appears: `v-focus`, or `v-focus="condition"`. */
export const vFocus: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value = true }) {
    if (value) element.focus();
  },
};

/**
 * For `blur` and `focusout`: whether the person has gone on to something else in the page. Who only looks into another
 * window, or is asked something by a dialog over the page, comes back to the field. So nothing half-written is stored
 * or taken over then.
 */
export function hasLeft({ currentTarget, relatedTarget }: FocusEvent): boolean {
  if (!document.hasFocus()) return false;
  const part = currentTarget as Element;
  if (!(relatedTarget instanceof Element)) return true;
  const above = relatedTarget.closest("dialog, [popover]");
  return !part.contains(relatedTarget) && (!above || above.contains(part));
}
