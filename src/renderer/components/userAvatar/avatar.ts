/** The size in pixels. "whole" fills the parent. */
export type AvatarSize = 20 | 24 | 36 | 40 | 64 | 72 | 120 | "whole";

const COLOURS = 8;

/** The colour for a person without a picture. It depends only on the id, so it never changes. */
export function avatarColour(id: string): string {
  const sum = [...id].reduce((total, letter) => total + letter.codePointAt(0)!, 0);
  return `var(--k-avatar-${(sum % COLOURS) + 1})`;
}

/** The last characters of a Chinese name, or the initials of others. */
export function avatarLetters(name: string, isSmall: boolean): string {
  const whole = name.trim();
  if (/\p{Script=Han}/u.test(whole)) return [...whole].slice(isSmall ? -1 : -2).join("");
  const initials = whole.split(/\s+/).map(([letter = ""]) => letter.toUpperCase());
  return isSmall || initials.length === 1 ? initials[0]! : `${initials[0]}${initials.at(-1)}`;
}
