/*
 * Serves a menu over the bus as a flat list of entries in which an entry's id is its index. `set`
 * rebuilds the list and signals a new revision; the desktop then asks for layouts and properties
 * by id, and reports clicks by id, which lead back to the item's `click`.
 */
import type { Variant } from "dbus-native";
import type { MenuItem } from "../bridge/menu.ts";
import type { DesktopBus } from "./desktopBus.ts";

export type TrayMenuItem = MenuItem<() => void>;

const MENU = "com.canonical.dbusmenu";
const ROOT = 0;
/**
 * Counting down from -1 never reaches 0, so `layoutOf` goes through the whole tree.
 */
const ALL_LEVELS = -1;

type Properties = Record<string, Variant>;
type Layout = [id: number, properties: Properties, children: Variant<Layout>[]];

interface Entry {
  item: TrayMenuItem;
  children: number[];
}

export interface TrayMenu {
  set(items: TrayMenuItem[]): void;
}

/** Offers the menu of the tray's icon. The desktop draws it and reports which item was chosen. */
export async function offerTrayMenu(bus: DesktopBus, path: string): Promise<TrayMenu> {
  const { Variant } = await import("dbus-native");
  // The root has no item of its own but must hold index 0, so that the first real item gets id 1.
  let entries: Entry[] = [{ item: {}, children: [] }];
  let revision = 0;

  /** Adds items and returns their ids. */
  function add(items: TrayMenuItem[]): number[] {
    return items.map((item) => {
      // `push` returns the new length, so the id is one less. The entry is added before its
      // submenu, which puts a parent ahead of its children: A with submenu B, followed by C, gives
      // A 1, B 2 and C 3.
      const id = entries.push({ item, children: [] }) - 1;
      entries[id]!.children = add(item.submenu ?? []);
      return id;
    });
  }

  function propertiesOf(id: number): Properties {
    const { item, children } = entries[id]!;
    if (item.type === "separator") return { type: new Variant("s", "separator") };
    return {
      // a single underscore would underline the next letter
      label: new Variant("s", (item.label ?? "").replaceAll("_", "__")),
      enabled: new Variant("b", item.enabled ?? true),
      ...((children.length > 0 || id === ROOT) && { "children-display": new Variant("s", "submenu") }),
    };
  }

  function layoutOf(id: number, levels: number): Layout {
    // With 0 levels left the children are dropped, but `propertiesOf` still marks the entry as a
    // submenu. One level gives the direct children without theirs.
    const children = levels === 0 ? [] : entries[id]!.children;
    const layouts = children.map((child) => new Variant("(ia{sv}av)", layoutOf(child, levels - 1)));
    return [id, propertiesOf(id), layouts];
  }

  function happened(id: number, event: string): void {
    // An id that no longer exists and an item without `click` are both passed over silently, as
    // are other events.
    if (event === "clicked") entries[id]?.item.click?.();
  }

  // `propertiesOf` would throw for an unknown id, so such ids are left out of the answer.
  const known = (ids: number[]) => ids.filter((id) => entries[id]);

  bus.offer(path, MENU, {
    properties: {
      Version: ["u", () => 3],
      Status: ["s", () => "normal"],
      TextDirection: ["s", () => "ltr"],
      IconThemePath: ["as", () => []],
    },
    methods: {
      GetLayout: [
        "iias",
        "u(ia{sv}av)",
        (id: number, levels: number) => [revision, layoutOf(entries[id] ? id : ROOT, levels ?? ALL_LEVELS)],
      ],
      GetGroupProperties: [
        "aias",
        "a(ia{sv})",
        (ids: number[]) => known(ids.length > 0 ? ids : [...entries.keys()]).map((id) => [id, propertiesOf(id)]),
      ],
      GetProperty: ["is", "v", (id: number, name: string) => entries[id] && propertiesOf(id)[name]],
      Event: ["isvu", "", happened],
      EventGroup: [
        "a(isvu)",
        "ai",
        (events: [id: number, event: string][]) => {
          for (const [id, event] of events) happened(id, event);
          return [];
        },
      ],
      AboutToShow: ["i", "b", () => false],
      AboutToShowGroup: ["ai", "aiai", () => [[], []]],
    },
  });

  return {
    set(items) {
      // `add` appends to this variable, so the new list must be in place first. Ids are given out
      // afresh here and belong to the current revision only.
      entries = [{ item: {}, children: [] }];
      entries[ROOT]!.children = add(items);
      revision++;
      // Sent last, so that a desktop which asks at once gets the new entries and revision. Naming
      // the root declares the whole tree changed.
      bus.signal(path, MENU, "LayoutUpdated", "ui", [revision, ROOT]);
    },
  };
}
