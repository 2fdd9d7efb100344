/**
 * A window that comes back gives the focus again to what had it. Once keys have been used, the browser then draws a ring
 * around that, although it was only clicked.
 */
export function keepRingsAsTheyWere(): void {
  let clicked: Element | undefined;
  addEventListener("focusin", ({ target }) => {
    clicked = target instanceof Element && !target.matches(":focus-visible") ? target : undefined;
  });
  // That of the window itself: those of elements do not bubble. It comes before theirs.
  addEventListener("focus", () => {
    const element = document.activeElement;
    if (!(element instanceof HTMLElement) || element !== clicked) return;
    element.blur();
    element.focus({ focusVisible: false, preventScroll: true });
  });
}
