/** The row that was clicked last, in any list. */
let last: string | undefined;

/**
 * Whether this is the second click of a double click whose first one has replaced the rows. It is not meant for the row
 * that is at this place now.
 */
export function isStray({ detail }: MouseEvent, row: string): boolean {
  const isFollowing = detail > 1;
  if (!isFollowing) last = row;
  return isFollowing && row !== last;
}
