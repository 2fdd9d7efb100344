import type { Directive } from "vue";

/**
 * Lifts an element above everything for as long as the value holds. The window leaves Escape to whatever is open up
 * there; else that key would close the window.
 */
export const vPopup: Directive<HTMLElement, boolean> = (element, { value }) => {
  element.popover = "manual";
  element.togglePopover(value);
};
