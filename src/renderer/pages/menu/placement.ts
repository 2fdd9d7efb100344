import type { Bounds, Point, Size } from "../../../bridge/geometry.ts";

/** The measured size of a menu or submenu. */
export interface Measured extends Size {
  /** For a submenu: the number of the menu that opens it, and the position of the item there. */
  opener?: { menu: number; top: number };
}

/** How much a submenu overlaps the menu that opens it. */
const OVERLAP = 2;
/** Lines up the first item with the item that opens the submenu. */
const PADDING = 4;

/** To the right and below the point, or on the other side if there is no room. */
export function placeMenus(menus: Measured[], at: Point, area: Bounds): Bounds[] {
  const places: Bounds[] = [];
  for (const { width, height, opener } of menus) {
    const from = opener && places[opener.menu];
    const [right, left] = from ? [from.x + from.width - OVERLAP, from.x + OVERLAP] : [at.x, at.x];
    const x = right + width <= area.x + area.width ? right : left - width;
    const below = from ? from.y + opener.top - PADDING : at.y;
    const y = from || below + height <= area.y + area.height ? below : below - height;
    places.push({
      x: within(x, width, area.x, area.width),
      y: within(y, height, area.y, area.height),
      width,
      height,
    });
  }
  return places;
}

function within(start: number, length: number, from: number, room: number): number {
  return Math.max(from, Math.min(start, from + room - length));
}
