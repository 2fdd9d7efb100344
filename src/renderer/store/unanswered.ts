/**
 * Requests of web pages that were sent from this window. The pages can move to another window and still wait for an
 * answer.
 */
const failures = new Set<() => void>();

/** Returns a function that has to be called when the answer has come. */
export function awaitAnswer(fail: () => void): () => void {
  failures.add(fail);
  return () => failures.delete(fail);
}

/** Fails all requests when the window closes, because nobody will answer them. */
export function failUnanswered(): void {
  for (const fail of failures) fail();
  failures.clear();
}
