import type { ConversationId } from "../../../../bridge/ids.ts";
import type { ConversationEntry, ConversationList } from "../../../store/modules/message/state.ts";

/** The next unread conversation in the list. Muted ones are left out. */
export function nextUnread(
  entries: ConversationList,
  after: ConversationId | undefined,
): ConversationEntry | undefined {
  const from = entries.findIndex(({ conversationId }) => conversationId === after) + 1;
  return entries.slice(from).find(({ isBlocked, unreadCount }) => !isBlocked && unreadCount > 0);
}
