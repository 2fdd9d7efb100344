const segmenter = new Intl.Segmenter();
/** No character is longer: a long text need not be looked through for its last one. */
const LONGEST = 64;

/** In units of the text. A family of emoji is one character, though it is made of many. */
export function lastCharacterLength(text: string): number {
  const end = text.slice(-LONGEST);
  return Array.from(segmenter.segment(end)).at(-1)?.segment.length ?? 0;
}

export function firstCharacterLength(text: string): number {
  const [first] = segmenter.segment(text.slice(0, LONGEST));
  return first?.segment.length ?? 0;
}
