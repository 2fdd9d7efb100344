/**
 * Reduces how often some work is done, for work that need only follow the last of many calls. The first `atOnce` calls
 * do it immediately. Further calls within `everyMs` are combined into one.
 */
export function paced(work: () => void, { everyMs, atOnce }: { everyMs: number; atOnce: number }): () => void {
  let left = atOnce;
  let isDue = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function endOfTurn(): void {
    const wasDue = isDue;
    isDue = false;
    left = wasDue ? 0 : atOnce;
    timer = wasDue ? setTimeout(endOfTurn, everyMs) : undefined;
    if (wasDue) work();
  }

  return () => {
    timer ??= setTimeout(endOfTurn, everyMs);
    isDue = left === 0;
    if (isDue) return;
    left -= 1;
    work();
  };
}
