import type { Directive } from "vue";

/**
 * Shows an element above all others while the value is true. The window ignores Escape while such an element is open,
 * which would otherwise close the window.
 */
export const vPopup: Directive<HTMLElement, boolean> = (element, { value }) => {
  element.popover = "manual";
  element.togglePopover(value);
};
