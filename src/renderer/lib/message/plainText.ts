import type { PageMessage } from "../../../bridge/pageMessage.ts";

/** Width on the screen in half letters: a Chinese one takes two. */
export function getTextLen(text: string): number {
  return Array.from({ length: text.length }, (_, at) => widthAt(text, at)).reduce((total, width) => total + width, 0);
}

function widthAt(text: string, at: number): number {
  return text.charCodeAt(at) > 255 ? 2 : 1;
}

/** The beginning of a text that fills the given width; its last character may stand out by one. */
export function slice(text: string, width: number): string {
  let shown = "";
  for (const character of text) {
    if (getTextLen(shown) >= width) break;
    shown += character;
  }
  return shown;
}

/** What applications write with links and line breaks, as plain text. */
export function getAtagContent(text: string, withAddress = true): string {
  // In two steps: one pattern for both would take minutes over a text that somebody has made for it.
  const anchor = /<a\b([^<>]*)>(.*?)<\/a>/g;
  return text
    .replace(anchor, (whole, attributes: string, content) => {
      const address = /href=[\s"']([^"]*?)["'\s]/.exec(attributes)?.[1];
      if (address === undefined) return whole;
      return withAddress && address ? `${content}[${address}]` : content;
    })
    .replace(/<br\s*\/?>/g, "\n");
}

/** For sentences that may begin with a word that stands elsewhere too. */
export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Several messages for other programs: who said each, and when. What this network may not see stays out. */
export function buildDragBlueContentForRealClipboard(messages: (Partial<PageMessage> & { from?: string })[]): string {
  return messages
    .filter(({ isNetworkLimited, originalStr }) => originalStr && !isNetworkLimited)
    .map(({ from, sendUser, senderName = "", sendTimeStr = "", originalStr }) => {
      return `${from || sendUser?.name || senderName} ${sendTimeStr}\n${originalStr}\n\n`;
    })
    .join("");
}
