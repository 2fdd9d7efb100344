/** Everybody in a call or a meeting sees and hears all others. */
export const MOST_IN_CALL = 16;
