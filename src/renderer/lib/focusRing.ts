/** Also when the element has the focus already. */
export function focusWithoutRing(element: HTMLElement): void {
  element.blur();
  element.focus({ focusVisible: false, preventScroll: true });
}

/** Once a key was used, the browser draws a focus ring even around elements that were clicked. This prevents it. */
export function keepRingsAsTheyWere(): void {
  let clicked: Element | undefined;
  function drawNone(): void {
    const element = document.activeElement;
    if (element instanceof HTMLElement && element === clicked) focusWithoutRing(element);
  }

  addEventListener("focusin", ({ target }) => {
    clicked = target instanceof Element && !target.matches(":focus-visible") ? target : undefined;
  });
  // A window that comes to the front focuses its element again. The window's own event comes first.
  addEventListener("focus", drawNone);
  // Escape is no step from element to element. Also, a window that Escape hides may never lose the focus.
  addEventListener("keydown", ({ key }) => key === "Escape" && drawNone());
}
