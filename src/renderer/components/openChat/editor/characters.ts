const segmenter = new Intl.Segmenter();
/** No character is longer: a long text need not be looked through for its last one. */
const LONGEST = 64;

export const charactersOf = (text: string): string[] => Array.from(segmenter.segment(text), ({ segment }) => segment);

/** In units of the text. A family of emoji is one character, though it is made of many. */
export function lastCharacterLength(text: string): number {
  return charactersOf(text.slice(-LONGEST)).at(-1)?.length ?? 0;
}

export function firstCharacterLength(text: string): number {
  const [first] = segmenter.segment(text.slice(0, LONGEST));
  return first?.segment.length ?? 0;
}
