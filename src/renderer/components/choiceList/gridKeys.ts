/**
 * Finds the next cell from measured positions alone, so that moving up and down works without a
 * fixed number of columns.
 */
type Place = Pick<DOMRect, "left" | "top">;

/** The cell to which an arrow key leads from `at` (-1: none). Rows may have different lengths. */
export function cellAfter(key: string, at: number, cells: readonly Place[]): number | undefined {
  const steps: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -1, ArrowDown: 1 };
  const step = steps[key];
  const own = cells[at];
  if (step === undefined) return { Home: 0, End: cells.length - 1 }[key];
  if (!own) return 0;
  if (key === "ArrowLeft" || key === "ArrowRight") return cells[at + step] ? at + step : at;
  // Needs cells sorted by row: going down takes the first cell below, going up the last one above,
  // which both lie in the neighbouring row.
  const row = cells.filter(({ top }) => (top - own.top) * step > 0).at(step > 0 ? 0 : -1)?.top;
  if (row === undefined) return at;
  const distance = ({ left, top }: Place) => (top === row ? Math.abs(left - own.left) : Number.POSITIVE_INFINITY);
  return cells.reduce(
    (best, cell, place) => (distance(cell) < distance(cells[best]!) ? place : best),
    cells.findIndex(({ top }) => top === row),
  );
}
