const COLUMNS = 6;
const ROW_HEIGHT = 78;
const VISIBLE_HEIGHT = 224;

/** Whether the top of a row is in sight, so that its pictures are fetched. */
export function isRowInView(index: number, scrollTop: number): boolean {
  const top = Math.floor(index / COLUMNS) * ROW_HEIGHT;
  return top >= scrollTop && top <= scrollTop + VISIBLE_HEIGHT;
}
