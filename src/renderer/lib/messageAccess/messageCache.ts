import type { PageMessage, TemplateMessage } from "../../../bridge/pageMessage.ts";
import { createTemplateMessage, getMsgUniqid } from "../message/records.ts";

const messages = new Map<string, PageMessage>();

/** The full records of the open conversation. Its list holds only small entries, so that a change redraws one row. */
export const message_cache = {
  /** A new record is stored without copying, so that later changes to it count. A known one is merged. */
  setMessage(message: PageMessage): void {
    if (!message?.conversationId || !message.messageId || "chanaged" in message) {
      console.error("[messageCache] no full record:", message?.uniqid);
      return;
    }
    message.uniqid ||= getMsgUniqid(message);
    const known = messages.get(message.uniqid);
    messages.set(message.uniqid, known && known !== message ? { ...known, ...message } : message);
  },

  /** A copy, so that views cannot change the record. */
  getMessage(uniqid: string): PageMessage | undefined {
    const message = messages.get(uniqid);
    return message && { ...message };
  },

  updateMessageKvs(uniqid: string, fields: Partial<PageMessage>): PageMessage | undefined {
    const message = messages.get(uniqid);
    return message && { ...Object.assign(message, fields) };
  },

  hasMessage: (uniqid: string): boolean => messages.has(uniqid),
  deleteMessage: (uniqid: string): void => void messages.delete(uniqid),
  getAllcurrentMessages: (): PageMessage[] => [...messages.values()],
  reset: (): void => messages.clear(),
};

/** The new list entry of the changed message, or nothing when the message is not known. */
export function updateMessageKvs(uniqid: string, fields: Partial<PageMessage>): TemplateMessage | undefined {
  const message = message_cache.updateMessageKvs(uniqid, fields);
  return message && createTemplateMessage(message);
}

/** Adds the message at the end. If it is listed already, its row is redrawn. */
export function pushNewMessageToState(list: TemplateMessage[], message: PageMessage): void {
  message_cache.setMessage(message);
  const entry = createTemplateMessage(message_cache.getMessage(getMsgUniqid(message)) ?? message);
  const at = list.findIndex(({ messageId }) => messageId === message.messageId);
  list.splice(at < 0 ? list.length : at, 1, entry);
}
