import type { Directive } from "vue";

/** Where a person goes on by keyboard when the element appears: `v-focus`, or `v-focus="condition"`. */
export const vFocus: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value = true }) {
    if (value) element.focus();
  },
};
