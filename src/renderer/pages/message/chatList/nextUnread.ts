import type { ConversationId } from "../../../../bridge/ids.ts";
import { countOf } from "../../../lib/conversation/unread.ts";
import type { ConversationEntry, ConversationList } from "../../../store/modules/message/state.ts";

/** The next unread conversation in the list. Muted ones are left out, unless somebody has called there. */
export function nextUnread(
  entries: ConversationList,
  after: ConversationId | undefined,
): ConversationEntry | undefined {
  const from = entries.findIndex(({ conversationId }) => conversationId === after) + 1;
  return entries.slice(from).find((entry) => countOf(entry) > 0);
}
