import { type ComputedRef, computed } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";

type Field = keyof ConversationRecord;

/** Fields that change with every message, but do not affect the rows. */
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
  "firstUnreadId",
  "missedCount",
  "firstMissedId",
  "mentionIds",
  "receiptIds",
  "draftContent",
  "draftContents",
  "draftText",
]);

/**
 * The conversation for its rows. The object only changes when a field does that the rows show, because each new object
 * has all of them drawn again.
 */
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
