/** Limits how often something may happen. Some pages send messages without end, which would keep the host busy. */
export function atMost(count: number, withinMs: number): () => boolean {
  let left = count;
  let since = 0;
  return () => {
    const now = performance.now();
    if (now - since > withinMs) [left, since] = [count, now];
    left -= 1;
    return left >= 0;
  };
}
