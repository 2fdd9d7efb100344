const holds = ({ left, right, top, bottom }: DOMRect, { clientX: x, clientY: y }: MouseEvent): boolean =>
  x >= left && x < right && y >= top && y < bottom;

/**
 * Gives a click to what was pressed, even if that has moved away under the resting pointer since: rows and messages do
 * so whenever something arrives. The browser would give such a click to what surrounds them, or to nothing.
 */
export function followPressed(): void {
  let pressed: { target: Element; place: DOMRect } | undefined;
  addEventListener(
    "mousedown",
    ({ target }) => {
      pressed = target instanceof Element ? { target, place: target.getBoundingClientRect() } : undefined;
    },
    { capture: true },
  );
  // Whoever turns the wheel meanwhile moves it on purpose.
  addEventListener("wheel", () => {
    pressed = undefined;
  });
  addEventListener(
    "mouseup",
    (event) => {
      if (!pressed || event.button !== 0) return;
      const { target, place } = pressed;
      const hasMoved = holds(place, event) && !holds(target.getBoundingClientRect(), event);
      if (!hasMoved || !target.checkVisibility()) return;
      const click = new PointerEvent("click", event);
      // After the browser's own click.
      setTimeout(() => target.dispatchEvent(click));
    },
    { capture: true },
  );
}
