import type { ObjectDirective } from "vue";
import { shortenMiddle } from "./shortenMiddle.ts";

interface Shortened {
  text: string;
  /** The number of lines for the text. */
  row?: number;
}

export const textMiddleEllipsis: ObjectDirective<HTMLElement, Shortened> = {
  mounted: (element, { value }) => show(element, value),
  updated: (element, { value, oldValue }) => {
    if (value.text !== oldValue?.text) show(element, value);
  },
};

function show(element: HTMLElement, { text, row = 1 }: Shortened): void {
  const line = document.createElement("span");
  line.style.cssText = "display: inline-block; white-space: nowrap; visibility: hidden";
  element.replaceChildren(line);
  const widthOf = (text: string) => {
    line.textContent = text;
    return line.getBoundingClientRect().width;
  };
  widthOf(text); // some elements are only as wide as their content
  const shown = shortenMiddle(text, row, element.getBoundingClientRect().width, widthOf);
  element.textContent = shown;
  element.title = shown === text ? "" : text;
}
