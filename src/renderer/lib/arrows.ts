/*
 * Keeps exactly one button of an area at tabIndex 0 and the others at -1, and moves the focus by
 * keys. A key press only focuses another button; the stop follows when that focus is reported to
 * the returned handler. An observer repairs the stop when buttons come or go.
 */
import { onScopeDispose, type ShallowRef, watch } from "vue";

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

/**
 * Makes a group of buttons one stop of the Tab key: it leads to the button used last, and arrows lead to the others.
 */
export function useArrows(area: Readonly<ShallowRef<HTMLElement | null>>) {
  const buttons = () => [...(area.value?.querySelectorAll("button") ?? [])];
  let stop: HTMLButtonElement | undefined;

  function stopAt(wanted: HTMLButtonElement | undefined): void {
    const all = buttons();
    // If the button used last has been removed, the first one takes over, so Tab can still enter
    // the group.
    stop = wanted && all.includes(wanted) ? wanted : all[0];
    for (const button of all) {
      const tabIndex = button === stop ? 0 : -1;
      if (button.tabIndex !== tabIndex) button.tabIndex = tabIndex;
    }
  }

  const changes = new MutationObserver(() => stopAt(stop));
  watch(
    area,
    (element) => {
      changes.disconnect();
      // Attributes are not observed, so setting tabIndex does not trigger the observer again.
      if (element) changes.observe(element, { childList: true, subtree: true });
      stopAt(stop);
    },
    { flush: "post" },
  );
  onScopeDispose(() => changes.disconnect());

  return {
    focused({ target }: FocusEvent): void {
      if (target instanceof HTMLButtonElement) stopAt(target);
    },

    pressed(event: KeyboardEvent): void {
      if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
      const next = buttonAfter(event.key, buttons());
      // Without a target the key keeps its usual effect, such as scrolling.
      if (!next) return;
      event.preventDefault();
      next.focus();
    },
  };
}

function buttonAfter(key: string, buttons: HTMLElement[]): HTMLElement | undefined {
  const at = buttons.indexOf(document.activeElement as HTMLElement);
  if (at < 0) return undefined;
  switch (key) {
    case "Home":
      return buttons[0];
    case "End":
      return buttons.at(-1);
    case "ArrowLeft":
    case "ArrowRight":
      // There is no wrapping: -1 and the length both give undefined.
      return buttons[at + STEPS[key]!];
    case "ArrowDown":
      return nearest(buttons[at]!, buttons.slice(at + 1));
    case "ArrowUp":
      // Reversed, so that the row directly above is met first.
      return nearest(buttons[at]!, buttons.slice(0, at).reverse());
  }
  return undefined;
}

/** The element in the next row whose middle is nearest. */
function nearest(from: HTMLElement, others: HTMLElement[]): HTMLElement | undefined {
  const here = middleOf(from);
  let best: { button: HTMLElement; x: number; y: number } | undefined;
  for (const button of others) {
    const { x, y } = middleOf(button);
    if (y === here.y) continue;
    // The search ends at the second row it meets, which relies on the buttons being in row order.
    // From x 150, a row with 50, 160 and 270 gives 160.
    if (best && best.y !== y) break;
    if (!best || Math.abs(x - here.x) < Math.abs(best.x - here.x)) best = { button, x, y };
  }
  return best?.button;
}

function middleOf(button: HTMLElement) {
  const { left, top, width, height } = button.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
