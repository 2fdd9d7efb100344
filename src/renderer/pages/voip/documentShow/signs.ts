/** Outlines on the grid of 24 units. */
export const COLUMN = "M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2zM9 3v18";
/**
 * Lens and handle are the same as in LARGER, so a change to this outline has to be made in both.
 */
export const SMALLER = "M19 11a8 8 0 1 1-16 0 8 8 0 0 1 16 0zM21 21l-4.35-4.35M8 11h6";
export const LARGER = "M19 11a8 8 0 1 1-16 0 8 8 0 0 1 16 0zM21 21l-4.35-4.35M11 8v6M8 11h6";
export const PEN =
  "M21.174 6.812a1 1 0 0 0-3.986-3.987L3.842 16.174a2 2 0 0 0-.5.83l-1.321 4.352a.5.5 0 0 0 .623.622l4.353-1.32a2 2 0 0 0 .83-.497zM15 5l4 4";
/**
 * A circle of radius 10 around (12, 12) with a square from 9 to 15 in its middle.
 */
export const STOP = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0zM9 9h6v6H9z";
export const PEOPLE =
  "M16 21v-2a4 4 0 0 0-4-4H6a4 4 0 0 0-4 4v2M13 7a4 4 0 1 1-8 0 4 4 0 0 1 8 0zM22 21v-2a4 4 0 0 0-3-3.87M16 3.13a4 4 0 0 1 0 7.75";
