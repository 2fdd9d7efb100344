import type { MessageId } from "../bridge/ids.ts";

/** Enough to fill a row and the first view of the window for a record. */
const FIRST = 20;
const LARGE = 100;

/** Describes the messages that were left out. */
export interface LeftOut {
  /** The message that contains all of them. */
  wholeIn: MessageId;
  /** Time of the last one. */
  until: number;
  /** The favourite that contains them: its message may have been deleted. */
  collectionId?: string;
}

interface WithRecord {
  messageId: MessageId;
  forwardMessage?: { messages: { time?: number }[]; leftOut?: LeftOut };
}

/** Shortens a large record to its first messages: passing a megabyte to a page takes a tenth of a second. */
export function withFirstOfRecord<Message extends object>(message: Message & Partial<WithRecord>): Message {
  const { messageId, forwardMessage } = message;
  const { messages = [] } = forwardMessage ?? {};
  // Its window begins with the oldest message.
  const isInOrder = messages.every(({ time = 0 }, at) => time >= (messages[at - 1]?.time ?? 0));
  if (!messageId || messages.length <= LARGE || !isInOrder) return message;
  const leftOut: LeftOut = { wholeIn: messageId, until: messages.at(-1)?.time ?? 0 };
  return { ...message, forwardMessage: { ...forwardMessage, messages: messages.slice(0, FIRST), leftOut } };
}
