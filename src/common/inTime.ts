/** Longer than a slow server needs, shorter than people wait. */
const LONGEST_WAIT_MS = 20_000;

/** The engine may never answer; whoever waits for it has to get going again. Nothing when the time is up. */
export function inTime<Answer>(answer: Promise<Answer>, limitMs = LONGEST_WAIT_MS): Promise<Answer | undefined> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => resolve(undefined), limitMs);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
