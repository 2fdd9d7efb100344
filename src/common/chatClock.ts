/** Conversations show one time all over the world, whatever the machine's own. In seconds ahead of the universal one. */
export const EAST = 8 * 60 * 60;
