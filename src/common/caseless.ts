/** ASCII, and signs without capitals such as the Chinese ones. */
const HAS_PLAIN_CAPITALS = /^[\p{ASCII}\u2e80-\ua63f\uac00-\ud7a3]*$/u;

/**
 * For comparing names and words: texts that differ in their capitals alone become the same. "İ", "I" and "ı" are one
 * letter then, so are "ß" and "SS", "ς" and "Σ", and an accent may stand in its letter or behind it.
 */
export function caseless(text: string): string {
  if (HAS_PLAIN_CAPITALS.test(text)) return text.toLowerCase();
  return text.toUpperCase().toLowerCase().normalize("NFC").replaceAll("i\u0307", "i").replaceAll("ς", "σ");
}
