export type Queue = <Result>(task: () => Promise<Result>) => Promise<Result>;

/**
 * Runs so many tasks at a time. The others wait in the order in which they came. Whether a task fails is told to whoever
 * has given it, and changes nothing for the next.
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
