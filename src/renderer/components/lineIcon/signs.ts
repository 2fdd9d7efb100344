/** For favourites. */
export const STAR =
  "M11.525 2.295a.53.53 0 0 1 .95 0l2.31 4.679a2.12 2.12 0 0 0 1.595 1.16l5.166.756a.53.53 0 0 1 .294.904l-3.736 3.638a2.12 2.12 0 0 0-.611 1.878l.882 5.14a.53.53 0 0 1-.771.56l-4.618-2.428a2.12 2.12 0 0 0-1.973 0L6.396 21.01a.53.53 0 0 1-.77-.56l.881-5.139a2.12 2.12 0 0 0-.611-1.879L2.16 9.795a.53.53 0 0 1 .294-.906l5.165-.755a2.12 2.12 0 0 0 1.597-1.16z";

/** For companies and names that were verified. */
export const VERIFIED = "M9 12l2 2 4-4M21 12a9 9 0 1 1-18 0 9 9 0 0 1 18 0";

/**
 * Runs from (9,18) through (15,12) to (9,6), so the angle points right.
 */
export const FORTH = "m9 18 6-6-6-6";
/**
 * Mirrors `FORTH` about x = 12: the ends lie at x = 15 and the tip at x = 9.
 */
export const BACK = "m15 18-6-6 6-6";
/**
 * Here the tip is at the bottom, (12,15), between ends at y = 9.
 */
export const DOWN = "m6 9 6 6 6-6";
/** Closes, clears or removes. */
export const CROSS = "M18 6 6 18M6 6l12 12";

/** Opens a window of its own. */
export const OWN_WINDOW = "M21 13v6a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h6M21 3l-9 9M15 3h6v6";
/**
 * One outline, drawn around the receiver back to its start.
 */
export const PHONE =
  "M13.832 16.568a1 1 0 0 0 1.213-.303l.355-.465A2 2 0 0 1 17 15h3a2 2 0 0 1 2 2v3a2 2 0 0 1-2 2A18 18 0 0 1 2 4a2 2 0 0 1 2-2h3a2 2 0 0 1 2 2v3a2 2 0 0 1-.8 1.6l-.468.351a1 1 0 0 0-.292 1.233 14 14 0 0 0 6.392 6.384";
/**
 * Two subpaths: the lens, left open at x = 16 where the body's right edge runs, and the closed,
 * rounded body.
 */
export const CAMERA =
  "m16 13 5.223 3.482a.5.5 0 0 0 .777-.416V7.87a.5.5 0 0 0-.752-.432L16 10.5M4 6h10a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2z";
