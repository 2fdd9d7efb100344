const EMPTY: unknown[] = [undefined, null, "", 0, false];

/** A text of blanks and the text "0" are not empty. */
function isEmpty(value: unknown): boolean {
  return EMPTY.includes(value) || (Array.isArray(value) && value.length === 0);
}

export { isEmpty as isNaN };

export function isChar(text: string): boolean {
  return /[a-z]/i.test(text);
}

export function isChinese(text: string): boolean {
  return /^[\u4e00-\u9fa5]*$/.test(text);
}

export function hasChinese(text: string): boolean {
  return /[\u4e00-\u9fff]/.test(text);
}

/** Width on the screen in half letters: a Chinese one takes two. */
export function charLength(text: string): number {
  let width = 0;
  for (let at = 0; at < text.length; at++) {
    width += text.charCodeAt(at) > 127 || text[at] === "^" ? 2 : 1;
  }
  return width;
}

/** Cuts as much out of the middle as makes room for the dots. */
export function autoCorp(text: string, width: number): string {
  const excess = charLength(text) - Math.trunc(width);
  if (!text || width <= 0 || excess < 0) return text;

  let start = Math.trunc(text.length / 2);
  let end = start + 1;
  let isEnough = false;
  while (!isEnough && (start > 0 || end < text.length)) {
    isEnough = charLength(text.slice(start, end)) >= excess;
    start = Math.max(start - 1, 0);
    end++;
  }
  if (splitsLetter(text, start)) start--;
  if (splitsLetter(text, end)) end++;
  return `${text.slice(0, start)}...${text.slice(end)}`;
}

/** An emoji takes two places of a text. */
function splitsLetter(text: string, at: number): boolean {
  return /^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(Math.max(at - 1, 0), at + 1));
}

const characters = new Intl.Segmenter();

/** As many whole characters as fit: an emoji may take a dozen places. */
export function cutTo(text: string, length: number): string {
  if (text.length <= length) return text;
  const first = [...characters.segment(text)].find(({ index, segment }) => index + segment.length > length);
  return text.slice(0, first?.index);
}

export function toCodePhone(text: string): string {
  return text.replace(/^(\d{3})\d{4}(?=\d)/, "$1****");
}

export function isPhoneNum(text: string): boolean {
  return /^0?1[3-9]\d{9}$/.test(text);
}
