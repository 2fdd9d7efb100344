export const MOST_LETTERS = 4000;

/**
 * Whether the texts of a message are too long together. Spaces at the end of a text are not counted, and an emoticon
 * counts as one letter.
 */
export function isTooLong(texts: readonly string[], faces: number): boolean {
  return texts.reduce((count, text) => count + text.trimEnd().length, faces) > MOST_LETTERS;
}
