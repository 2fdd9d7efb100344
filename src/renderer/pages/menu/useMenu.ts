import { computed, ref, shallowRef } from "vue";
import type { MenuEntry, MenuItemEntry } from "../../../bridge/menu.ts";

/** A list of items. The first is the menu itself; the others are submenus of earlier ones. */
export interface Menu {
  entries: MenuEntry[];
  opener?: { menu: number; entry: number };
}

interface Mark {
  menu: number;
  entry: number | undefined;
}

interface Outcome {
  chosen(id: number): void;
  /** The menu was closed without a choice. */
  left(): void;
}

/**
 * How long the pointer has to stay on an item before its submenu opens, because it may cross others on the way to a
 * submenu.
 */
const HOVER_MS = 120;

/** Highlighted items and open submenus, controlled by pointer and keys. */
export function useMenu({ chosen, left }: Outcome) {
  const menus = shallowRef<Menu[]>([]);
  const mark = ref<Mark>({ menu: 0, entry: undefined });
  /** The number of the innermost open menu. */
  const innermost = ref(0);
  let hovering: ReturnType<typeof setTimeout> | undefined;

  const open = computed(() => {
    const chain: number[] = [];
    for (let at: number | undefined = innermost.value; at !== undefined; at = menus.value[at]?.opener?.menu)
      chain.push(at);
    return chain;
  });

  function start(entries: MenuEntry[]): void {
    menus.value = flatten(entries);
    goTo(0, undefined);
  }

  function goTo(menu: number, entry: number | undefined): void {
    clearTimeout(hovering);
    mark.value = { menu, entry };
    innermost.value = menu;
  }

  const itemAt = ({ menu, entry }: Mark): MenuItemEntry | undefined => {
    const found = entry === undefined ? undefined : menus.value[menu]?.entries[entry];
    return found?.kind === "item" && found.enabled ? found : undefined;
  };

  const submenuOf = ({ menu, entry }: Mark): number | undefined => {
    const found = menus.value.findIndex(({ opener }) => opener?.menu === menu && opener.entry === entry);
    return found > 0 ? found : undefined;
  };

  const isMarked = (menu: number, entry: number): boolean => {
    if (!itemAt({ menu, entry })) return false;
    if (mark.value.menu === menu) return mark.value.entry === entry;
    return open.value.some(
      (inner) => menus.value[inner]?.opener?.menu === menu && menus.value[inner].opener.entry === entry,
    );
  };

  function hover(menu: number, entry: number): void {
    clearTimeout(hovering);
    mark.value = { menu, entry };
    const wanted = (itemAt(mark.value) && submenuOf(mark.value)) ?? menu;
    hovering = setTimeout(() => {
      innermost.value = wanted;
    }, HOVER_MS);
  }

  /** The pointer has left a menu. Open submenus stay. */
  function rest(): void {
    goTo(innermost.value, undefined);
  }

  function choose(at: Mark): void {
    const item = itemAt(at);
    if (!item) return;
    const submenu = submenuOf(at);
    if (submenu === undefined) chosen(item.id);
    else goTo(submenu, undefined);
  }

  /** Highlights the next item that can be chosen and fits, starting again at the other end. */
  function step(by: 1 | -1, fits: (item: MenuItemEntry) => boolean = () => true, from = mark.value.entry): void {
    const { menu } = mark.value;
    const count = menus.value[menu]?.entries.length ?? 0;
    const first = from ?? (by > 0 ? -1 : count);
    for (let steps = 1; steps <= count; steps++) {
      const entry = (first + by * steps + count * 2) % count;
      const item = itemAt({ menu, entry });
      if (item && fits(item)) {
        goTo(menu, entry);
        return;
      }
    }
  }

  function enter(): void {
    if (submenuOf(mark.value) === undefined || !itemAt(mark.value)) return;
    choose(mark.value);
    step(1);
  }

  function back(): boolean {
    const opener = menus.value[mark.value.menu]?.opener;
    if (opener) goTo(opener.menu, opener.entry);
    return opener !== undefined;
  }

  const keys: Record<string, () => unknown> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    Home: () => step(1, undefined, -1),
    End: () => step(-1, undefined, menus.value[mark.value.menu]?.entries.length),
    ArrowRight: enter,
    ArrowLeft: back,
    Escape: () => back() || left(),
    Enter: () => (submenuOf(mark.value) === undefined ? choose(mark.value) : enter()),
  };
  keys[" "] = keys.Enter!;

  function press(key: string): void {
    if (Object.hasOwn(keys, key)) keys[key]!();
    else if ([...key].length === 1) step(1, ({ label }) => label.toLowerCase().startsWith(key.toLowerCase()));
  }

  return { menus, open, start, isMarked, hover, rest, choose, press };
}

function flatten(entries: MenuEntry[]): Menu[] {
  const menus: Menu[] = [{ entries }];
  for (const [menu, { entries }] of menus.entries()) {
    for (const [entry, item] of entries.entries()) {
      if (item.kind === "item" && item.submenu) menus.push({ entries: item.submenu, opener: { menu, entry } });
    }
  }
  return menus;
}
