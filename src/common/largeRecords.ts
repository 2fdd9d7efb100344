import type { MessageId } from "../bridge/ids.ts";

/** More than a row shows, and as many as fill the window of a record. */
const FIRST = 20;
const LARGE = 100;

/** What stands for the messages that are left out. */
export interface LeftOut {
  /** The message that holds them all. */
  wholeIn: MessageId;
  /** When the last of them was said. */
  until: number;
  /** Of a favourite, which may have outlived that message. */
  collectionId?: string;
}

interface WithRecord {
  messageId: MessageId;
  forwardMessage?: { messages: { time?: number }[]; leftOut?: LeftOut };
}

/** Of a record of thousands only the first messages: a megabyte takes a tenth of a second on the way to a page. */
export function withFirstOfRecord<Message extends object>(message: Message & Partial<WithRecord>): Message {
  const { messageId, forwardMessage } = message;
  const { messages = [] } = forwardMessage ?? {};
  // Its window shows the oldest first.
  const isInOrder = messages.every(({ time = 0 }, at) => time >= (messages[at - 1]?.time ?? 0));
  if (!messageId || messages.length <= LARGE || !isInOrder) return message;
  const leftOut: LeftOut = { wholeIn: messageId, until: messages.at(-1)?.time ?? 0 };
  return { ...message, forwardMessage: { ...forwardMessage, messages: messages.slice(0, FIRST), leftOut } };
}
