/** Notes what a form contains now. The answer says whether it still does, so that stored values do not undo typed ones. */
export function untouched(read: () => unknown): () => boolean {
  const before = JSON.stringify(read());
  return () => JSON.stringify(read()) === before;
}
