/** Characters that reverse the direction of text: with them "gpj.exe" can look like "exe.jpg". */
const TURNS = /[\u202a-\u202e\u2066-\u2069]+/g;
const BREAKS = /[\p{Cc}\p{Zl}\p{Zp}]+/gu;

/**
 * Cleans the name of a person, group or file, so that it fits into one line of text. Empty if nothing visible is left.
 */
export function plainName(name: string): string {
  const plain = name.replace(TURNS, "").replace(BREAKS, " ").trim();
  return /[^\p{Z}\p{C}]/u.test(plain) ? plain : "";
}
