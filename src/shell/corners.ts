import type { Bounds, Size } from "../bridge/geometry.ts";

export type Rectangle = [x: number, y: number, width: number, height: number];

/**
 * Constants of the display's shape extension: `SET` replaces the old shape, `BOUNDING` is the visible part of a window,
 * and `INPUT` the part that takes clicks.
 */
export const SET = 0;
export const BOUNDING = 0;
export const INPUT = 2;

/**
 * The rectangles that make up an area with round corners. The display only knows rectangles, so each row of a corner is
 * one.
 */
export function rounded({ x, y, width, height }: Bounds, radius: number): Rectangle[] {
  const steps = Array.from({ length: Math.round(radius) }, (_, row) => {
    const inset = Math.round(radius - Math.sqrt(radius ** 2 - (radius - row - 0.5) ** 2));
    return { row, inset, width: width - 2 * inset };
  });
  return [
    [x, y + steps.length, width, height - 2 * steps.length],
    ...steps.flatMap(({ row, inset, width }): Rectangle[] => [
      [x + inset, y + row, width, 1],
      [x + inset, y + height - 1 - row, width, 1],
    ]),
  ];
}

/** The rectangles that remain of an area when the holes are cut out. */
export function without({ width, height }: Size, holes: Rectangle[]): Rectangle[] {
  const inside = (at: number, end: number) => Math.min(Math.max(at, 0), end);
  const edges = holes.flatMap(([, y, , high]) => [inside(y, height), inside(y + high, height)]);
  const rows = [...new Set([0, ...edges, height])].sort((a, b) => a - b);
  return rows.slice(0, -1).flatMap((top, at) => {
    const high = (rows[at + 1] ?? height) - top;
    const cut = holes
      .filter(([, y, , holeHigh]) => y <= top && y + holeHigh > top)
      .map(([x, , wide]) => [inside(x, width), inside(x + wide, width)] as const)
      .sort(([a], [b]) => a - b);
    const left: Rectangle[] = [];
    let from = 0;
    for (const [start, end] of [...cut, [width, width] as const]) {
      if (start > from) left.push([from, top, start - from, high]);
      from = Math.max(from, end);
    }
    return left;
  });
}
