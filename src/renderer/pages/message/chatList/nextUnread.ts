import type { ConversationId } from "../../../../bridge/ids.ts";
import type { ConversationEntry, ConversationList } from "../../../store/modules/message/state.ts";

/** The unread conversation that follows in the list. Nobody is led to muted ones. */
export function nextUnread(
  entries: ConversationList,
  after: ConversationId | undefined,
): ConversationEntry | undefined {
  const from = entries.findIndex(({ conversationId }) => conversationId === after) + 1;
  return entries.slice(from).find(({ isBlocked, unreadCount }) => !isBlocked && unreadCount > 0);
}
