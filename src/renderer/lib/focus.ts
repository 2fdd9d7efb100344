import type { Directive } from "vue";

/** Focuses the element when it appears: `v-focus`, or `v-focus="condition"`. */
export const vFocus: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value = true }) {
    if (value) element.focus();
  },
};

/**
 * For `blur` and `focusout`: whether the person has gone on to something else in the page. Who only looks into another
 * window comes back to the field. So nothing half-written is stored or taken over then.
 */
export function hasLeft({ currentTarget, relatedTarget }: FocusEvent): boolean {
  return document.hasFocus() && !belongsTo(currentTarget as Element, relatedTarget);
}

/**
 * For `focus` and `focusin`: whether the person has come from another part of the page. A window, tab or dialog also
 * returns the focus to where it was. What opens by that would lie over what is clicked next.
 */
export function hasCome({ currentTarget, relatedTarget }: FocusEvent): boolean {
  return (
    relatedTarget instanceof Element &&
    relatedTarget.checkVisibility() &&
    !belongsTo(currentTarget as Element, relatedTarget)
  );
}

/** Whoever is asked something by a dialog over the page, or looks at a card there, comes back to the part below it. */
export function belongsTo(part: Element, target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false;
  const above = target.closest("dialog, [popover]");
  return part.contains(target) || (above !== null && !above.contains(part));
}
