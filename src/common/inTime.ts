/** Longer than a slow server takes, and shorter than people are willing to wait. */
const LONGEST_WAIT_MS = 20_000;

/** The answer, or undefined after the time limit: the engine may never answer. */
export function inTime<Answer>(answer: Promise<Answer>, limitMs = LONGEST_WAIT_MS): Promise<Answer | undefined> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => resolve(undefined), limitMs);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
