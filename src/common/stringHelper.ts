const EMPTY: unknown[] = [undefined, null, "", 0, false];

/** Spaces and "0" do not count as empty. */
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

/** Width of a text, in units of a Latin letter. Chinese characters count as two. */
export function charLength(text: string): number {
  let width = 0;
  for (let at = 0; at < text.length; at++) {
    width += text.charCodeAt(at) > 127 || text[at] === "^" ? 2 : 1;
  }
  return width;
}

/** Shortens a text to a width by replacing its middle with dots. */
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

/** Whether a cut at this place would divide a character that consists of two code units. */
function splitsLetter(text: string, at: number): boolean {
  return /^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(Math.max(at - 1, 0), at + 1));
}

const characters = new Intl.Segmenter();

/** Shortens a text to a length without dividing a character. An emoji may consist of a dozen code units. */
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
