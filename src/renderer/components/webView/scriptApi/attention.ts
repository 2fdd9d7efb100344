/** Many applications ask for several things at once, and before anybody has clicked. */
const MOST = 10;

/**
 * Whether a page may put one more thing before the person. Whoever clicks or types in the page lets it do so again:
 * one that went on by itself would bar the client for good.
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
