import type { ConversationRecord, TemplateConversation } from "../../bridge/conversation.ts";

const DIFFERENT_MARKS = 101;
/** The mark given last to each id in the present second. */
let given = { second: Number.NaN, date: "", marks: new Map<string, number>() };

export function createTemplateConversation(record: ConversationRecord): TemplateConversation {
  const { conversationId, externalType, modifyTime, isStickied, unreadCount, isBlocked } = record;
  const chanaged = createTemplateConvChanaged(conversationId);
  return { conversationId, externalType, modifyTime, isStickied, unreadCount, isBlocked, chanaged };
}

/** A mark for a conversation or a message that differs from the one before, also within one second. */
export function createTemplateConvChanaged(id: string): string {
  const second = Math.floor(Date.now() / 1000);
  if (second !== given.second) given = { second, date: new Date(second * 1000).toUTCString(), marks: new Map() };
  const mark = ((given.marks.get(id) ?? 0) + 1) % DIFFERENT_MARKS;
  given.marks.set(id, mark);
  return `t:${given.date}&id:${id}&rd:${mark}`;
}
