/** Whether one more may pass. Some pages would say a thing without end, and whoever hears it would do nothing else. */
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
