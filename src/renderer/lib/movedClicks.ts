import { topDialog } from "./topLayer.ts";

/** A hand that clicks moves the pointer no further. */
const RESTING_PX = 4;

interface Press {
  target: Element;
  place: DOMRect;
  event: MouseEvent;
  hasPointerMoved: boolean;
}

/**
 * Gives a click to what was pressed, even if that has moved away under the resting pointer since: rows and messages do
 * so whenever something arrives. The browser gives such a click to what surrounds them, or to nothing.
 *
 * It does the same when a busy window manager passes a click on late and the pointer has gone on by then: the display
 * reports the release at its new place, without a movement before. Such a release belongs where the press was.
 */
export function followPressed(): void {
  let press: Press | undefined;
  addEventListener(
    "mousedown",
    (event) => {
      const { target } = event;
      if (!(target instanceof Element)) press = undefined;
      else press = { target, place: target.getBoundingClientRect(), event, hasPointerMoved: false };
    },
    { capture: true },
  );
  addEventListener(
    "mousemove",
    ({ clientX, clientY }) => {
      if (press && (clientX !== press.event.clientX || clientY !== press.event.clientY)) press.hasPointerMoved = true;
    },
    { capture: true },
  );
  // Whoever turns the wheel meanwhile moves it on purpose.
  addEventListener("wheel", () => {
    press = undefined;
  });
  addEventListener(
    "mouseup",
    (event) => {
      const up = press && !press.hasPointerMoved && event.button === 0 ? press.event : event;
      const isElsewhere = press && (hasMovedAway(press, up) || (up !== event && !holds(press.place, event)));
      if (press && isElsewhere && isClick(press.event, up) && canBeClicked(press.target))
        clickInstead(press.target, up);
      press = undefined;
    },
    { capture: true },
  );
}

/** The browser counts no click after something was dragged, but it does after text was selected. */
const isClick = (down: MouseEvent, up: MouseEvent): boolean =>
  up.button === 0 &&
  down.button === 0 &&
  up.detail > 0 &&
  Math.hypot(up.clientX - down.clientX, up.clientY - down.clientY) <= RESTING_PX;

const hasMovedAway = ({ target, place }: Press, up: MouseEvent): boolean =>
  holds(place, up) && !holds(target.getBoundingClientRect(), up);

const holds = ({ left, right, top, bottom }: DOMRect, { clientX: x, clientY: y }: MouseEvent): boolean =>
  x >= left && x < right && y >= top && y < bottom;

/** The browser checks this only for its own clicks. */
function canBeClicked(element: Element): boolean {
  const dialog = topDialog();
  const isBlocked = element.closest(":disabled, [inert]") || (dialog && !dialog.contains(element));
  return !isBlocked && element.checkVisibility({ visibilityProperty: true });
}

/** The browser's own click comes right after `up`, if at all. It is dropped, so that nothing is clicked twice. */
function clickInstead(target: Element, up: MouseEvent): void {
  const drop = (event: MouseEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("click", drop, { capture: true });
  setTimeout(() => {
    removeEventListener("click", drop, { capture: true });
    target.dispatchEvent(new PointerEvent("click", up));
  });
}
