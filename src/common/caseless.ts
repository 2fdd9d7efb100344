/** ASCII, and scripts without capital letters such as Chinese. For these `toLowerCase` is enough. */
const HAS_PLAIN_CAPITALS = /^[\p{ASCII}\u2e80-\ua63f\uac00-\ud7a3]*$/u;

/**
 * A form of a text for comparisons that ignore capital letters. "İ", "I" and "ı" become the same, as do "ß" and "SS",
 * "ς" and "Σ". An accent counts the same as a part of its letter and as a character behind it.
 */
export function caseless(text: string): string {
  if (HAS_PLAIN_CAPITALS.test(text)) return text.toLowerCase();
  return text.toUpperCase().toLowerCase().normalize("NFC").replaceAll("i\u0307", "i").replaceAll("ς", "σ");
}
