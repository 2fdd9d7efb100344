export interface Grid {
  rows: number;
  columns: number;
  /** The side of a square cell. */
  side: number;
}

/**
 * A grid with the fewest cells for this number of members, as large as the area allows. A single member is centred and
 * does not fill it.
 */
export function gridFor(count: number, area: { width: number; height: number }): Grid {
  const columns = Math.max(1, Math.ceil(Math.sqrt(count)));
  const rows = Math.max(1, Math.ceil(count / columns));
  return { rows, columns, side: Math.max(0, Math.min(area.width / Math.max(2, columns), area.height / rows)) };
}
