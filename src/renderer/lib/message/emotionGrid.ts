/** The picker shows each table as one picture: what was meant follows from the place alone. */
export const GRID_WIDTH = 472;
export const COLUMNS = 15;
export const CELL = { width: 31.6, height: 33 };
/** The faces after these are only received. */
export const OFFERED_FACES = 109;
