export const MOST_LETTERS = 4000;

/** Of one message. White space at the end of a text does not count, and a face counts as one letter. */
export function isTooLong(texts: readonly string[], faces: number): boolean {
  return texts.reduce((count, text) => count + text.trimEnd().length, faces) > MOST_LETTERS;
}
