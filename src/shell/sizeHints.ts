import type { Size } from "../bridge/geometry.ts";
import { LARGEST_SIDE } from "./x11Codes.ts";

/** With a position of the person or of the program, the window manager leaves the window where it appears. */
const HINTS = { personsPosition: 1, programsPosition: 4, minimum: 16, maximum: 32 };
const OUR_HINTS = Object.values(HINTS).reduce((all, hint) => all | hint);

/** What a window tells its window manager of its size and place, with our limits. Undefined if it says so already. */
export function withOurLimits(written: number[], minimum?: Size, maximum?: Size): number[] | undefined {
  const hints = Array.from({ length: 18 }, (_, at) => written[at] ?? 0);
  const wanted = [...hints];
  wanted[0] = (hints[0] ?? 0) | OUR_HINTS;
  [wanted[5], wanted[6]] = [minimum?.width ?? 1, minimum?.height ?? 1];
  [wanted[7], wanted[8]] = [maximum?.width ?? LARGEST_SIDE, maximum?.height ?? LARGEST_SIDE];
  return wanted.every((value, at) => value === hints[at]) ? undefined : wanted;
}
