import { hasPressedSince } from "../../lib/keyboard.ts";

/** The row that was clicked last, in any list. */
let last: { row: string; click: MouseEvent } | undefined;

/**
 * Whether this is the second click of a double click whose first one has replaced the rows. It is not meant for the row
 * that is at this place now.
 */
export function isStray(click: MouseEvent, row: string): boolean {
  const isSecond = click.detail > 1 && last !== undefined && !hasPressedSince(last.click);
  if (!isSecond) last = { row, click };
  return isSecond && row !== last?.row;
}
