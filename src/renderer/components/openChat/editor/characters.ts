const segmenter = new Intl.Segmenter();
/** The longest possible character, so that only the end of a long text has to be searched for its last one. */
const LONGEST = 64;

export const charactersOf = (text: string): string[] => Array.from(segmenter.segment(text), ({ segment }) => segment);

/** The length in UTF-16 units. An emoji can consist of many of them. */
export function lastCharacterLength(text: string): number {
  return charactersOf(text.slice(-LONGEST)).at(-1)?.length ?? 0;
}

export function firstCharacterLength(text: string): number {
  const [first] = segmenter.segment(text.slice(0, LONGEST));
  return first?.segment.length ?? 0;
}
