import type { Bounds } from "../bridge/geometry.ts";

type Rectangle = [x: number, y: number, width: number, height: number];

/** As the display's shape extension counts: replace what is there, of the part that is seen or that takes clicks. */
export const SET = 0;
export const BOUNDING = 0;
export const INPUT = 2;

/** The display knows only straight edges: a round corner is a small staircase. */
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
