import type { ConversationRecord, TemplateConversation } from "../../bridge/conversation.ts";

const DIFFERENT_MARKS = 101;
let markCount = 0;

export function createTemplateConversation(record: ConversationRecord): TemplateConversation {
  const { conversationId, externalType, modifyTime, isStickied, unreadCount, isBlocked } = record;
  const chanaged = createTemplateConvChanaged(conversationId);
  return { conversationId, externalType, modifyTime, isStickied, unreadCount, isBlocked, chanaged };
}

/** A mark for a conversation or a message that differs from the one before, also within one second. */
export function createTemplateConvChanaged(id: string): string {
  markCount = (markCount + 1) % DIFFERENT_MARKS;
  return `t:${new Date().toUTCString()}&id:${id}&rd:${markCount}`;
}
