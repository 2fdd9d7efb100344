import type { Directive } from "vue";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { ownWindow, toggleLarge } from "./ownWindow.ts";

const NO_HANDLE = "button, a, input, textarea, select, [contenteditable]";
/** A pointer that moves further with a pressed button drags the window. */
const PULLED_AFTER_PX = 8;

/**
 * `v-drag="true"`: the element moves the window and opens the application menu by a right click. `v-drag="false"`: a
 * part of it does not.
 */
export const drag: Directive<HTMLElement, boolean> = {
  mounted(element, { value }) {
    element.dataset.drag = String(value);
    if (!value) return;
    const isOnHandle = ({ target }: Event) => (target as Element).closest(`[data-drag], ${NO_HANDLE}`) === element;
    let presses: MouseEvent[] = [];
    element.addEventListener("pointerdown", (event) => {
      if (event.button !== 0 || !isOnHandle(event)) return;
      presses = [...presses.slice(-1), event];
      if (ownWindow.isLarge) oncePulled(event, () => pullOutOfLarge(event));
      else ipcSend("followPointer", { x: event.clientX, y: event.clientY });
    });
    // The window follows the pointer, so to the browser two quick pulls are clicks at one place.
    element.addEventListener(
      "dblclick",
      (event) => presses.some((press) => distance(press, event) > PULLED_AFTER_PX) && event.stopImmediatePropagation(),
      true,
    );
    element.addEventListener("mousedown", (event) => {
      if (isOnHandle(event)) event.preventDefault(); // keeps the caret where it is
    });
    element.addEventListener("contextmenu", (event) => {
      if (!isOnHandle(event) || event.defaultPrevented) return;
      event.preventDefault();
      ipcSend("popupAppMenu");
    });
  },
};

/** On the screen: the window itself may move meanwhile. */
const distance = (a: MouseEvent, b: MouseEvent) => Math.hypot(a.screenX - b.screenX, a.screenY - b.screenY);

function oncePulled(start: PointerEvent, act: () => void): void {
  const notice = (event: PointerEvent) => {
    const isHeld = event.buttons === 1;
    if (isHeld && distance(event, start) < PULLED_AFTER_PX) return;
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

/** Dragging a maximised window restores it, below the same part of its title bar. */
function pullOutOfLarge({ clientX, clientY: y }: PointerEvent): void {
  const share = clientX / innerWidth;
  addEventListener("resize", () => ipcSend("followPointer", { x: Math.round(share * innerWidth), y }), { once: true });
  toggleLarge();
}
