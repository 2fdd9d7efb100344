import { type ComputedRef, computed } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";

type Field = keyof ConversationRecord;

/** These change with every message, and no row shows them. */
const PASSING = new Set<Field>([
  "modifyTime",
  "unreadCount",
  "markUnRead",
  "lastMessage",
  "lastMessageId",
  "lastMessageSendTime",
  "lastMessageStatus",
  "lastMessageText",
  "importantUsers",
  "vipInfos",
  "hasAtMe",
  "hasAtAll",
  "hasRecieptMessage",
  "draftContent",
  "draftContents",
  "draftText",
]);

/** The conversation as its rows need it. A new record has all of them drawn again: a new message alone makes none. */
export function useSurroundings(conversation: () => ConversationRecord): ComputedRef<ConversationRecord> {
  return computed((before) => {
    const now = conversation();
    if (!before) return now;
    const isSame = (field: Field) =>
      PASSING.has(field) ||
      before[field] === now[field] ||
      JSON.stringify(before[field]) === JSON.stringify(now[field]);
    return (Object.keys({ ...before, ...now }) as Field[]).every(isSame) ? before : now;
  });
}
