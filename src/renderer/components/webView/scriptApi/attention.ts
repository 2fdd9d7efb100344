/** Enough for applications that ask for several things at once, before any click. */
const MOST = 10;

/**
 * Whether a page may show one more thing to the person. A click or a key in the page starts the count anew, so that a
 * page cannot block the client by itself.
 */
export function limitAttention(): (uses: number) => boolean {
  let since = 0;
  let left = MOST;
  return (uses) => {
    if (uses !== since) [since, left] = [uses, MOST];
    left -= 1;
    return left >= 0;
  };
}
