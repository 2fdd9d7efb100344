import type { Bounds, Display } from "../bridge/geometry.ts";

/** This much of a window has to be seen, or the person cannot get hold of it. */
const VISIBLE_PART = 10;

type Given = { [Field in keyof Bounds]?: unknown };

/** Whole numbers only; what is no number is left out. */
export function boundsWrap(bounds: Given): Partial<Bounds> {
  const whole = Object.entries(bounds)
    .filter((entry): entry is [string, number] => typeof entry[1] === "number")
    .map(([field, value]) => [field, Math.round(value) + 0]);
  return Object.fromEntries(whole);
}

/** Moves the bounds into the work area. What is larger keeps its left and upper edges inside. */
export function clampIntoWorkArea(bounds: Bounds, { workArea }: Display): Bounds {
  const within = (start: number, length: number, from: number, room: number) =>
    Math.max(from, Math.min(start, from + room - length));
  return {
    ...bounds,
    x: within(bounds.x, bounds.width, workArea.x, workArea.width),
    y: within(bounds.y, bounds.height, workArea.y, workArea.height),
  };
}

/** Brings saved bounds back into view when their display has gone or shrunk. */
export function getVisibleBounds(saved: Given, matching: (bounds: Bounds) => Display): Partial<Bounds> {
  const known = boundsWrap(saved);
  if (known.x === undefined || known.y === undefined) return known;
  const bounds = { width: 0, height: 0, ...known } as Bounds;
  const display = matching(bounds);
  const isSeen = (start: number, length: number, from: number, room: number) =>
    start + VISIBLE_PART <= from + room && start + length - VISIBLE_PART >= from;
  const { x, y, width, height } = display.bounds;
  if (isSeen(bounds.x, bounds.width, x, width) && isSeen(bounds.y, bounds.height, y, height)) return known;
  return { ...known, ...clampIntoWorkArea(bounds, display) };
}
