import type { Directive } from "vue";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { ownWindow } from "./ownWindow.ts";

const NO_HANDLE = "button, a, input, textarea, select, [contenteditable]";

/** `v-drag="true"` makes an element a handle that moves the window, `v-drag="false"` spares a part of it. */
export const drag: Directive<HTMLElement, boolean> = {
  mounted(element, { value }) {
    element.dataset.drag = String(value);
    if (!value) return;
    element.addEventListener("pointerdown", ({ button, target, clientX: x, clientY: y }) => {
      const nearest = (target as Element).closest(`[data-drag], ${NO_HANDLE}`);
      if (button === 0 && nearest === element && !ownWindow.isLarge) ipcSend("followPointer", { x, y });
    });
  },
};
