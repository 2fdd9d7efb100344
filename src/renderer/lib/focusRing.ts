/** Once keys have been used, the browser draws a ring around what has the focus, although it was only clicked. */
export function keepRingsAsTheyWere(): void {
  let clicked: Element | undefined;
  function drawNone(): void {
    const element = document.activeElement;
    if (!(element instanceof HTMLElement) || element !== clicked) return;
    element.blur();
    element.focus({ focusVisible: false, preventScroll: true });
  }

  addEventListener("focusin", ({ target }) => {
    clicked = target instanceof Element && !target.matches(":focus-visible") ? target : undefined;
  });
  // A window that comes back gives the focus again. Its own event comes before those of elements, which do not bubble.
  addEventListener("focus", drawNone);
  // Whoever steps back does not move on by keys. A window that goes into the tray by it may never lose the focus.
  addEventListener("keydown", ({ key }) => key === "Escape" && drawNone());
}
