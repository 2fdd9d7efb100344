const COLUMNS = 6;
const ROW_HEIGHT = 78;
const VISIBLE_HEIGHT = 224;

/** A sticker's picture is worth fetching once the upper edge of its row is seen. */
export function isRowInView(index: number, scrollTop: number): boolean {
  const top = Math.floor(index / COLUMNS) * ROW_HEIGHT;
  return top >= scrollTop && top <= scrollTop + VISIBLE_HEIGHT;
}
