import type { PageForwardedMessage } from "../../../bridge/pageMessage.ts";
import { getMessagesByIds } from "./messages.ts";

/**
 * The message with the complete contents of its record, and of records inside it. Nothing when they are not available
 * any more.
 */
export async function withWholeRecords<Message extends PageForwardedMessage>(
  message: Message,
): Promise<Message | undefined> {
  const { forwardMessage } = message;
  if (!forwardMessage) return message;
  if (forwardMessage.leftOut) {
    const { wholeIn, collectionId } = forwardMessage.leftOut;
    const [found] = await getMessagesByIds([wholeIn], { isBrief: false, collectionId });
    return found?.forwardMessage && { ...message, forwardMessage: found.forwardMessage };
  }
  const messages = await Promise.all(forwardMessage.messages.map(withWholeRecords));
  const isWhole = (one: PageForwardedMessage | undefined): one is PageForwardedMessage => one !== undefined;
  return messages.every(isWhole) ? { ...message, forwardMessage: { ...forwardMessage, messages } } : undefined;
}
