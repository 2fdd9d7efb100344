import type { Bounds, Display, Point, Size } from "../bridge/geometry.ts";

type Placed = Pick<Display, "bounds">;

/** The display at this point, or the nearest one. If several are equally near, the first. */
export function displayNearest<One extends Placed>(displays: One[], point: Point): One {
  const distance = ({ bounds }: One) => {
    const dx = Math.max(bounds.x - point.x, 0, point.x - (bounds.x + bounds.width - 1));
    const dy = Math.max(bounds.y - point.y, 0, point.y - (bounds.y + bounds.height - 1));
    return dx * dx + dy * dy;
  };
  return best(displays, (display) => -distance(display));
}

/** The display that shows the largest part of the bounds, or the one nearest to their middle. */
export function displayMatching<One extends Placed>(displays: One[], bounds: Bounds): One {
  const shared = ({ bounds: own }: One) => {
    const width = Math.min(own.x + own.width, bounds.x + bounds.width) - Math.max(own.x, bounds.x);
    const height = Math.min(own.y + own.height, bounds.y + bounds.height) - Math.max(own.y, bounds.y);
    return Math.max(width, 0) * Math.max(height, 0);
  };
  const matching = best(displays, shared);
  if (shared(matching) > 0) return matching;
  return displayNearest(displays, { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 });
}

/** The same positions and sizes in another unit. */
export function scaled<Sizes extends object>(sizes: Sizes, factor: number): Sizes {
  const entries = Object.entries(sizes).map(([name, length]) => [name, Math.round(length * factor)]);
  return Object.fromEntries(entries) as Sizes;
}

function best<One>(displays: One[], score: (display: One) => number): One {
  const [first, ...others] = displays;
  if (!first) throw new Error("There is no display");
  return others.reduce((found, display) => (score(display) > score(found) ? display : found), first);
}

/** The position for a window of this size in the middle of the display at that point, or of the primary display. */
export function centred({ width, height }: Size, displays: Display[], at?: Point): Point {
  const [primary] = displays;
  if (!primary) return { x: 0, y: 0 };
  const { workArea } = at ? displayNearest(displays, at) : primary;
  return {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + (workArea.height - height) / 2),
  };
}
