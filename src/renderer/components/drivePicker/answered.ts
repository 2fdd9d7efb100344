const SILENT_AFTER_MS = 10_000;

/** Nothing when the engine refuses, or says nothing for long: whoever waits can then ask again. */
export function answered<Answer extends { code: number }>(answer: Promise<Answer>): Promise<Answer | undefined> {
  const good = answer.then((result) => (result.code === 0 ? result : undefined));
  return Promise.race([good, new Promise<undefined>((late) => setTimeout(late, SILENT_AFTER_MS))]);
}
