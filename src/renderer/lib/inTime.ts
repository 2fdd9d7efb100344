/** Longer than a slow server needs, shorter than people wait. */
const LONGEST_WAIT_MS = 20_000;

/** The engine may never answer; whoever waits for it has to get going again. Nothing when the time is up. */
export function inTime<Answer>(answer: Promise<Answer>): Promise<Answer | undefined> {
  const late = new Promise<undefined>((resolve) => setTimeout(resolve, LONGEST_WAIT_MS));
  return Promise.race([answer, late]);
}
