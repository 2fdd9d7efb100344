/*
 * Computes a bounding box from the outermost edges of the given rectangles.
 */
import type { Bounds } from "../bridge/geometry.ts";

/** The smallest rectangle that contains all of these. */
export function union(places: Bounds[]): Bounds {
  // The list needs at least one entry: without any, `Math.min` gives Infinity and the width
  // becomes -Infinity.
  const x = Math.min(...places.map((place) => place.x));
  const y = Math.min(...places.map((place) => place.y));
  return {
    x,
    y,
    width: Math.max(...places.map((place) => place.x + place.width)) - x,
    height: Math.max(...places.map((place) => place.y + place.height)) - y,
  };
}
