import type { Bounds, Point, Size } from "../../../bridge/geometry.ts";

/** A handle for resizing, by its direction from the middle: -1 is left or top, 1 is right or bottom. */
export type Handle = Point;

/** The last one wins where several overlap. */
export const HANDLES: Handle[] = [-1, 0, 1]
  .flatMap((y) => [-1, 0, 1].map((x) => ({ x, y })))
  .filter(({ x, y }) => x || y);
const REACH = 6;

export const placeOfHandle = ({ x, y }: Handle, { width, height, ...corner }: Bounds): Point => ({
  x: corner.x + ((x + 1) / 2) * width,
  y: corner.y + ((y + 1) / 2) * height,
});

export function cursorOf({ x, y }: Handle): string {
  if (x === 0) return "ns-resize";
  if (y === 0) return "ew-resize";
  return x === y ? "nwse-resize" : "nesw-resize";
}

export function handleAt(point: Point, selection: Bounds): Handle | undefined {
  return HANDLES.findLast((handle) => {
    const { x, y } = placeOfHandle(handle, selection);
    return Math.abs(point.x - x) <= REACH && Math.abs(point.y - y) <= REACH;
  });
}

export function holds({ x, y, width, height }: Bounds, point: Point): boolean {
  return point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height;
}

/** The rectangle between two corners, in any order. */
export function between(a: Point, b: Point): Bounds {
  return { x: Math.min(a.x, b.x), y: Math.min(a.y, b.y), width: Math.abs(a.x - b.x), height: Math.abs(a.y - b.y) };
}

const within = (value: number, most: number) => Math.max(0, Math.min(value, most));

/** Moves the selection, but not beyond the screen. */
export function moved({ x, y, width, height }: Bounds, by: Point, screen: Size): Bounds {
  const corner = { x: within(x + by.x, screen.width - width), y: within(y + by.y, screen.height - height) };
  return { ...corner, width, height };
}

/** Resizes the selection. It turns over when it is pulled beyond the opposite edge. */
export function resized({ x, y, width, height }: Bounds, handle: Handle, by: Point, screen: Size): Bounds {
  const pulled = (edge: number, isHeld: boolean, by: number, most: number) => (isHeld ? within(edge + by, most) : edge);
  return between(
    { x: pulled(x, handle.x < 0, by.x, screen.width), y: pulled(y, handle.y < 0, by.y, screen.height) },
    {
      x: pulled(x + width, handle.x > 0, by.x, screen.width),
      y: pulled(y + height, handle.y > 0, by.y, screen.height),
    },
  );
}

export const TOOLBAR: Size = { width: 438, height: 40 };
const GAP = 6;
const OPTIONS_HEIGHT = 48;

/** Below the selection and aligned with its right edge, if there is room. */
export function placeToolbar({ x, y, width, height }: Bounds, border: number, screen: Size): Point {
  const [right, bottom] = [x + width, y + height];
  return {
    x: right < TOOLBAR.width ? x : right - TOOLBAR.width,
    y: bottom + TOOLBAR.height > screen.height ? bottom - TOOLBAR.height - 2 * border : bottom + border + GAP,
  };
}

/** Below the toolbar if there is room, otherwise above. */
export function placeOptions({ y }: Point, screen: Size): { y: number; isBelow: boolean } {
  const isBelow = y + 2 * TOOLBAR.height <= screen.height;
  return { y: isBelow ? y + TOOLBAR.height : y - OPTIONS_HEIGHT, isBelow };
}
