import { topDialog } from "./topLayer.ts";

/** A hand that clicks moves the pointer no further. */
const RESTING_PX = 4;
const CONTROLS = "a, button, [role=option], [role=treeitem]";

interface Press {
  down: MouseEvent;
  target: Element;
  /** What the target was a part of. */
  control: Element | null;
  place: DOMRect;
  hasPointerMoved: boolean;
}

/**
 * Gives a click to what was pressed, even if that has moved away under the resting pointer since: rows and messages do
 * so whenever something arrives. The browser gives such a click to what surrounds them, or to nothing.
 *
 * It gives none either if the pressed part of a row has been drawn anew, as when a list comes to rest after it was
 * scrolled quickly. Such a click is one on the row.
 *
 * It does the same when a busy window manager passes a click on late and the pointer has gone on by then: the display
 * reports the release at its new place, without a movement before. Such a release belongs where the press was.
 */
export function followPressed(): void {
  let press: Press | undefined;
  const hear = <Name extends "mousedown" | "mousemove" | "mouseup" | "wheel">(
    name: Name,
    hearer: (event: WindowEventMap[Name]) => void,
  ) => addEventListener(name, hearer, { capture: true, passive: true });

  hear("mousedown", (down) => {
    const { target } = down;
    if (!(target instanceof Element)) press = undefined;
    else {
      const [place, control] = [target.getBoundingClientRect(), target.closest(CONTROLS)];
      press = { down, target, control, place, hasPointerMoved: false };
    }
  });
  hear("mousemove", (event) => {
    if (press && distance(press.down, event) > 0) press.hasPointerMoved = true;
  });
  // Whoever turns the wheel meanwhile moves it on purpose.
  hear("wheel", () => {
    press = undefined;
  });
  hear("mouseup", (up) => {
    const pressed = press && (press.target.isConnected ? press.target : press.control);
    if (press && pressed && isClick(press, up) && isMissed(press, up) && canBeClicked(pressed)) {
      clickInstead(pressed, press.down);
    }
    press = undefined;
  });
}

const distance = (one: MouseEvent, other: MouseEvent): number =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);

/** The browser counts no click (`detail`) after something was dragged, but it does after text was selected. */
const isClick = ({ down, hasPointerMoved }: Press, up: MouseEvent): boolean =>
  down.button === 0 && up.button === 0 && (!hasPointerMoved || (up.detail > 0 && distance(down, up) <= RESTING_PX));

/** The browser clicks only what is still under the pointer. */
const isMissed = ({ target, place, hasPointerMoved }: Press, up: MouseEvent): boolean =>
  !holds(target.getBoundingClientRect(), up) && (!hasPointerMoved || holds(place, up));

const holds = ({ left, right, top, bottom }: DOMRect, { clientX: x, clientY: y }: MouseEvent): boolean =>
  x >= left && x < right && y >= top && y < bottom;

/** The browser checks this only for its own clicks. */
function canBeClicked(element: Element): boolean {
  const dialog = topDialog();
  const isBlocked = element.closest(":disabled, [inert]") || (dialog && !dialog.contains(element));
  return !isBlocked && element.checkVisibility({ visibilityProperty: true });
}

/** The browser's own click comes right after the release, if at all. It is dropped, so that nothing is clicked twice. */
function clickInstead(target: Element, down: MouseEvent): void {
  const drop = (event: MouseEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("click", drop, { capture: true });
  setTimeout(() => {
    removeEventListener("click", drop, { capture: true });
    target.dispatchEvent(new PointerEvent("click", down));
  });
}
