/** ASCII, and scripts without capital letters such as Chinese. For these `toLowerCase` is enough. */
const HAS_PLAIN_CAPITALS = /^[\p{ASCII}\u2e80-\ua63f\uac00-\ud7a3]*$/u;

const FULL_WIDTH = /[０-９Ａ-Ｚａ-ｚ]/g;
const FULL_WIDTH_OFFSET = 0xfee0;

/** Turns the wide letters and digits of Chinese input methods into the usual ones. Punctuation stays as it is. */
export const halfWidth = (text: string): string =>
  text.replace(FULL_WIDTH, (sign) => String.fromCharCode(sign.charCodeAt(0) - FULL_WIDTH_OFFSET));

/**
 * A form of a text for comparisons that ignore capital letters. "İ", "I" and "ı" become the same, as do "ß" and "SS",
 * "ς" and "Σ", "Ａ" and "a". An accent counts the same as a part of its letter and as a character behind it.
 */
export function caseless(text: string): string {
  if (HAS_PLAIN_CAPITALS.test(text)) return text.toLowerCase();
  return halfWidth(text).toUpperCase().toLowerCase().normalize("NFC").replaceAll("i\u0307", "i").replaceAll("ς", "σ");
}
