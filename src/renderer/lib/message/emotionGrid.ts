/** The picker shows each table as one picture: what is meant follows from the place in it alone. */
export const COLUMNS = 15;
export const CELL = { width: 31.6, height: 33 };
export const GRID_WIDTH = 472;
/** The faces after these are only received. */
export const OFFERED_FACES = 109;

export function emotionAt(x: number, y: number): number {
  return Math.floor(y / CELL.height) * COLUMNS + Math.floor(x / CELL.width);
}

export function placeOf(index: number): { left: number; top: number } {
  return { left: (index % COLUMNS) * CELL.width, top: Math.floor(index / COLUMNS) * CELL.height };
}
