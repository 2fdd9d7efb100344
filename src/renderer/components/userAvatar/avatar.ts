const COLOURS = 8;

/** A person without a picture keeps one colour for life: it follows from the id alone. */
export function avatarColour(id: string): string {
  const sum = [...id].reduce((total, letter) => total + letter.codePointAt(0)!, 0);
  return `var(--k-avatar-${(sum % COLOURS) + 1})`;
}

/** The last two characters of a Chinese name, the initials of any other. */
export function avatarLetters(name: string, isSmall: boolean): string {
  const words = name.trim().split(/\s+/);
  const letters = /\p{Script=Han}/u.test(name)
    ? [...name.trim()].slice(-2)
    : [words[0], words.length > 1 ? words.at(-1) : ""].map((word = "") => [...word][0]?.toUpperCase() ?? "");
  return letters.slice(isSmall ? -1 : 0).join("");
}
