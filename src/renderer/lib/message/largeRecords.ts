import type { PageForwardedMessage, PageMessage } from "../../../bridge/pageMessage.ts";
import { getMessagesByIds } from "../messageTool/messages.ts";

type Messages = PageForwardedMessage[];
type PageToPage = { wanted: string } | { id: string; messages: string };

/** The host brings smaller ones as quickly. */
const SMALL = 200;
const FOUND_WITHIN_MS = 1000;

/**
 * A window is opened by the host, on whose road a megabyte takes a tenth of a second. The messages of large records go
 * from page to page: whichever opens the window keeps them until it opens another one.
 */
const pages = new BroadcastChannel("large-records");
let kept: { id: string; messages: Messages } | undefined;
/** What this page has asked for. */
let asked: { id: string; messages: Promise<Messages | undefined> } | undefined;

export function withMessagesWaiting(record: Partial<PageMessage>): Partial<PageMessage> {
  const { forwardMessage } = record;
  if (!forwardMessage || forwardMessage.messages.length <= SMALL) return record;
  kept = { id: crypto.randomUUID(), messages: forwardMessage.messages };
  pages.onmessage = answer;
  return { ...record, forwardMessage: { ...forwardMessage, messages: [], messagesWait: kept.id } };
}

function answer({ data }: MessageEvent<PageToPage>): void {
  if (!("wanted" in data) || data.wanted !== kept?.id) return;
  pages.postMessage({ id: kept.id, messages: JSON.stringify(kept.messages) });
}

/** The engine has them too, should the other page have gone meanwhile. */
export async function withItsMessages(record: Partial<PageMessage>): Promise<Partial<PageMessage>> {
  const { forwardMessage, messageId } = record;
  const id = forwardMessage?.messagesWait;
  if (!id) return record;
  if (asked?.id !== id) asked = { id, messages: askPages(id) };
  const messages = await asked.messages;
  if (messages) return { ...record, forwardMessage: { ...forwardMessage, messages } };
  const [found] = messageId ? await getMessagesByIds([messageId]) : [];
  return found ?? record;
}

function askPages(id: string): Promise<Messages | undefined> {
  return new Promise((resolve) => {
    const end = (messages?: Messages) => {
      pages.removeEventListener("message", hear);
      resolve(messages);
    };
    const hear = ({ data }: MessageEvent<PageToPage>) => {
      if ("messages" in data && data.id === id) end(JSON.parse(data.messages));
    };
    pages.addEventListener("message", hear);
    pages.postMessage({ wanted: id });
    setTimeout(end, FOUND_WITHIN_MS);
  });
}
