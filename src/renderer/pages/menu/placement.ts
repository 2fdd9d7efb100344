import type { Bounds, Point, Size } from "../../../bridge/geometry.ts";

/** A menu or submenu as it was measured. */
export interface Measured extends Size {
  /** For a submenu: which menu before it opens it, and how far down in that the item begins. */
  opener?: { menu: number; top: number };
}

/** A submenu lies this much over the edge of the menu that opens it. */
const OVERLAP = 2;
/** Its first item is level with the item that opens it. */
const PADDING = 4;

/** Right of and below the point, or on its other side, or wherever it is wholly in view. */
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
