import type { ConversationRecord, TemplateConversation } from "../../bridge/conversation.ts";

const DIFFERENT_MARKS = 101;
/** The last mark of each id within the current second. */
let given = { second: Number.NaN, date: "", marks: new Map<string, number>() };

export function createTemplateConversation(record: ConversationRecord): TemplateConversation {
  const { conversationId, externalType, modifyTime, isStickied, isBlocked } = record;
  const unreadCount = isSeenToEnd(record) ? 0 : record.unreadCount;
  const mentionCount = record.mentionIds?.length ?? 0;
  const chanaged = createTemplateConvChanaged(conversationId);
  return { conversationId, externalType, modifyTime, isStickied, unreadCount, mentionCount, isBlocked, chanaged };
}

/** The engine can only count anew what was read without a connection once that is back. */
const isSeenToEnd = ({ seenTo, lastMessageId, markUnRead }: ConversationRecord) =>
  seenTo !== undefined && seenTo === lastMessageId && !markUnRead;

/** A mark that differs from the last one of this id, also within one second. */
export function createTemplateConvChanaged(id: string): string {
  const second = Math.floor(Date.now() / 1000);
  if (second !== given.second) given = { second, date: new Date(second * 1000).toUTCString(), marks: new Map() };
  const mark = ((given.marks.get(id) ?? 0) + 1) % DIFFERENT_MARKS;
  given.marks.set(id, mark);
  return `t:${given.date}&id:${id}&rd:${mark}`;
}
