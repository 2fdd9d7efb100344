// Answers to an invitation.
export const ACCEPTED = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M16 9l-5.5 5.5L8 12";
/**
 * The same circle as in ACCEPTED, with radius 10 around 12,12. The dot of the question mark is a
 * stroke only .01 long, so it needs line caps to be seen.
 */
export const UNDECIDED = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M9 9.500a3 2.500 0 0 1 6 0c0 2-2 2-3 3.500M12 17h.01";
export const REFUSED = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M15 9l-6 6M9 9l6 6";
export const TIME = "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M12 6v6l4 2";
/**
 * Three circles of radius 1, centred at x 12, 19 and 5.
 */
export const MORE =
  "M13 12a1 1 0 1 1-2 0 1 1 0 0 1 2 0M20 12a1 1 0 1 1-2 0 1 1 0 0 1 2 0M6 12a1 1 0 1 1-2 0 1 1 0 0 1 2 0";
export const DAY = "M8 2v3M16 2v3M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2ZM3 9h18";
export const ARROW = "M5 12h14M12 5l7 7-7 7";
export const BOOK =
  "M16 18h6M16 2v3M19 15v6M21 11.500V5a2 2 0 0 0-2-2H5a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h8.300M3 9h18M8 2v3";
export const NEXT = "M9 18l6-6-6-6";
