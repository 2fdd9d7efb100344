export type Queue = <Result>(task: () => Promise<Result>) => Promise<Result>;

/**
 * Returns a function that runs tasks, at most `places` at the same time. The others wait in order. A task that fails
 * rejects its own promise and does not affect the others.
 */
export function createQueue(places: number): Queue {
  const waiting: (() => void)[] = [];
  let free = places;

  return async function run<Result>(task: () => Promise<Result>): Promise<Result> {
    if (free > 0) free--;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await task();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else free++;
    }
  };
}
