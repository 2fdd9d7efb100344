/** The picker shows each table as one picture, so the clicked face is found by the position. */
export const COLUMNS = 15;
export const CELL = { width: 31.6, height: 33 };
export const GRID_WIDTH = 472;
/** The faces after these can only be received. */
export const OFFERED_FACES = 109;

export function emotionAt(x: number, y: number): number {
  return Math.floor(y / CELL.height) * COLUMNS + Math.floor(x / CELL.width);
}

export function placeOf(index: number): { left: number; top: number } {
  return { left: (index % COLUMNS) * CELL.width, top: Math.floor(index / COLUMNS) * CELL.height };
}
