import type { Directive } from "vue";

/** Where a person goes on by keyboard when the element appears: `v-focus`, or `v-focus="condition"`. */
export const vFocus: Directive<HTMLElement, boolean | undefined> = {
  mounted(element, { value = true }) {
    if (!value) return;
    element.focus();
    // A key that is still held was meant for what stood here before.
    element.addEventListener("keydown", (event) => event.repeat && event.key === "Enter" && event.preventDefault());
  },
};
