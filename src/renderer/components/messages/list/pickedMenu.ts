import { takeKeysForMenu } from "../../../lib/keysForMenu.ts";
import type { Scene } from "../menu/messageMenu.ts";
import { openSelectionMenu } from "../menu/openMenu.ts";
import type { usePicking } from "./picking.ts";

interface PickedMenu extends Pick<ReturnType<typeof usePicking>, "picked" | "pointed"> {
  view: () => HTMLElement | null;
  scene: Scene;
  /** Moves to a row that is not drawn yet. */
  leadTo: (rowId: string) => Promise<unknown>;
  /** Copies the picked messages. */
  copy: () => unknown;
}

/** Opens menus in a list of messages. With a key, the menu is that of the picked messages, wherever the pointer is. */
export function usePickedMenu({ view, picked, pointed, scene, leadTo, copy }: PickedMenu) {
  const lastCard = () => [...picked.value].map(cardIn).findLast((card) => card !== undefined);

  /** Moves back to the picked message first if it is no longer drawn after scrolling. */
  async function openByKey(): Promise<void> {
    const keys = takeKeysForMenu();
    try {
      if (!lastCard()) await leadTo([...picked.value].at(-1)!);
      const card = lastCard();
      card?.scrollIntoView({ block: "nearest" });
      card?.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
    } finally {
      keys.end();
    }
  }

  return function menuWanted(event: MouseEvent): void {
    const isByKey = event.target === view() && event.button !== 2;
    if (isByKey && picked.value.size > 0) {
      event.preventDefault();
      openByKey();
      return;
    }
    pointed(event);
    const card = event.target instanceof Element && cardAt(event.target);
    if (card && picked.value.size > 1) openSelectionMenu(event, card, scene, copy);
    else if (card && !card.contains(event.target as Element)) {
      event.preventDefault();
      card.dispatchEvent(new MouseEvent("contextmenu", event));
    }
  };

  /** Histories colour the whole row of a picked message, so its menu opens there too. Buttons have menus of their own. */
  function cardAt(target: Element): Element | undefined {
    const row = target.closest("button, a") ? undefined : target.closest("article");
    return target.closest("[data-card]") ?? (row && picked.value.has(row.id) ? cardIn(row.id) : undefined);
  }
}

/** Nothing while the row is too far from the visible part to be drawn. */
const cardIn = (rowId: string) => document.getElementById(rowId)?.querySelector("[data-card]") ?? undefined;
