/**
 * For work that only has to be done after the last of many calls. The first `atOnce` calls are not held up. When more
 * follow within `everyMs`, the work is done once in that time, for as long as they go on.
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
