import type { PageMessage } from "../../../bridge/pageMessage.ts";

/** The width of a text in half characters: a Chinese character counts as two. */
export function getTextLen(text: string): number {
  return Array.from({ length: text.length }, (_, at) => widthAt(text, at)).reduce((total, width) => total + width, 0);
}

function widthAt(text: string, at: number): number {
  return text.charCodeAt(at) > 255 ? 2 : 1;
}

/** The beginning of a text up to this width. The last character may exceed it by one. */
export function slice(text: string, width: number): string {
  let shown = "";
  for (const character of text) {
    if (getTextLen(shown) >= width) break;
    shown += character;
  }
  return shown;
}

/** The plain text of an application's message with links and line breaks. */
export function getAtagContent(text: string, withAddress = true): string {
  // In two steps, because a single pattern could take minutes for a text that was made for this purpose.
  const anchor = /<a\b([^<>]*)>(.*?)<\/a>/g;
  return text
    .replace(anchor, (whole, attributes: string, content) => {
      const address = /href=[\s"']([^"]*?)["'\s]/.exec(attributes)?.[1];
      if (address === undefined) return whole;
      return withAddress && address ? `${content}[${address}]` : content;
    })
    .replace(/<br\s*\/?>/g, "\n");
}

/** For sentences that may begin with an inserted word. */
export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/**
 * The text of several messages for other programs, with senders and times. Messages that are limited in this network
 * are left out.
 */
export function buildDragBlueContentForRealClipboard(messages: (Partial<PageMessage> & { from?: string })[]): string {
  return messages
    .filter(({ isNetworkLimited, originalStr }) => originalStr && !isNetworkLimited)
    .map(({ from, sendUser, senderName = "", sendTimeStr = "", originalStr }) => {
      return `${from || sendUser?.name || senderName} ${sendTimeStr}\n${originalStr}\n\n`;
    })
    .join("");
}
