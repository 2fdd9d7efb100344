/** Longer than somebody who writes pauses between two words. */
export const WRITING_PAUSE_MS = 500;
