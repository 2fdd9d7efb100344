/**
 * SVG path data for signs on cards, where both remote signs draw a tick or a cross into the same
 * screen.
 */
export const CHAIN =
  "M10 13a5 5 0 0 0 7.540.540l3-3a5 5 0 0 0-7.070-7.070l-1.720 1.710M14 11a5 5 0 0 0-7.540-.540l-3 3a5 5 0 0 0 7.070 7.070l1.710-1.710";
const SCREEN = "M4 3h16a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2zM12 17v4M8 21h8";
/** Remote help that has taken place. */
export const REMOTE = `${SCREEN}M9 10l 2 2 4-4`;
export const REMOTE_FAILED = `${SCREEN}M9.5 7.5l5 5m0-5-5 5`;
