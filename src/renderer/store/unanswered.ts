/** What web pages have asked this window for. The pages may live on in another one. */
const failures = new Set<() => void>();

/** Gives what ends the wait. */
export function awaitAnswer(fail: () => void): () => void {
  failures.add(fail);
  return () => failures.delete(fail);
}

/** The window closes, and no answer will come from it. */
export function failUnanswered(): void {
  for (const fail of failures) fail();
  failures.clear();
}
