import type { Directive } from "vue";

/** Focuses the element when it appears: `v-focus`, or `v-focus="condition"`. */
export const vFocus: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value = true }) {
    if (value) element.focus();
  },
};
