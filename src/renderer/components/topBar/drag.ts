import type { Directive } from "vue";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { ownWindow, toggleLarge } from "./ownWindow.ts";

const NO_HANDLE = "button, a, input, textarea, select, [contenteditable]";
/** Further than a hand slips during a click. */
const PULLED_AFTER_PX = 8;

/**
 * `v-drag="true"` makes an element a handle that moves the window and has the application menu,
 * `v-drag="false"` spares a part of it.
 */
export const drag: Directive<HTMLElement, boolean> = {
  mounted(element, { value }) {
    element.dataset.drag = String(value);
    if (!value) return;
    const isOnHandle = ({ target }: Event) => (target as Element).closest(`[data-drag], ${NO_HANDLE}`) === element;
    element.addEventListener("pointerdown", (event) => {
      if (event.button !== 0 || !isOnHandle(event)) return;
      if (ownWindow.isLarge) oncePulled(event, () => pullOutOfLarge(event));
      else ipcSend("followPointer", { x: event.clientX, y: event.clientY });
    });
    element.addEventListener("mousedown", (event) => {
      if (isOnHandle(event)) event.preventDefault(); // the caret stays where somebody writes
    });
    element.addEventListener("contextmenu", (event) => {
      if (!isOnHandle(event) || event.defaultPrevented) return;
      event.preventDefault();
      ipcSend("popupAppMenu");
    });
  },
};

function oncePulled(start: PointerEvent, act: () => void): void {
  const notice = ({ buttons, screenX, screenY }: PointerEvent) => {
    const isHeld = buttons === 1;
    if (isHeld && Math.hypot(screenX - start.screenX, screenY - start.screenY) < PULLED_AFTER_PX) return;
    end();
    if (isHeld) act();
  };
  const end = () => {
    removeEventListener("pointermove", notice);
    removeEventListener("pointerup", end);
  };
  addEventListener("pointermove", notice);
  addEventListener("pointerup", end);
}

/** The window gets its own size back, and is held at the same share of its width. */
function pullOutOfLarge({ clientX, clientY: y }: PointerEvent): void {
  const share = clientX / innerWidth;
  addEventListener("resize", () => ipcSend("followPointer", { x: Math.round(share * innerWidth), y }), { once: true });
  toggleLarge();
}
