import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../bridge/ids.ts";
import type { DataOf } from "../../../bridge/native.ts";
import type { PageMessage, SearchTags } from "../../../bridge/pageMessage.ts";
import { isGroupConversation, isSingleConversation } from "../../lib/conversation/rules.ts";
import { t } from "../../lib/translator.ts";

/** `id` is the only one of its kind in a page. */
export type FoundRow =
  | { type: "title"; id: string; title: string }
  | { type: "conversation"; id: string; conversation: ConversationInRow }
  /** Above the hits of a conversation. `isBelowTitle`: the first one. */
  | {
      type: "group";
      id: string;
      conversation: ConversationInRow;
      count: number;
      isOpen: boolean;
      isBelowTitle: boolean;
    }
  | { type: "hit"; id: string; conversation: ConversationInRow; message: PageMessage };

/** What the tabs beside the rows show. */
export interface HistorySelection {
  conversationId: ConversationId;
  hit?: MessageId;
  /** Words to be marked. */
  tags: SearchTags;
}

/** `folded`: conversations whose hits are out of sight. */
export function rowsOf(
  found: DataOf<"conversation/searchUserAndConver">,
  folded: ReadonlySet<ConversationId>,
): FoundRow[] {
  const { conversations = [], applicationConversationList: apps = [], messageConversations = [] } = found;
  const section = (id: string, title: string, rows: FoundRow[]): FoundRow[] =>
    rows.length > 0 ? [{ type: "title", id, title }, ...rows] : [];
  const groups = messageConversations.flatMap((conversation, at): FoundRow[] => {
    const hits = found.conversationToMessageList?.[at] ?? [];
    const { conversationId: id } = conversation;
    const isOpen = !folded.has(id);
    const head = { type: "group", id: `hits-${id}`, conversation, count: hits.length, isOpen, isBelowTitle: at === 0 };
    return [
      head as FoundRow,
      ...(isOpen ? hits : []).map(
        (message): FoundRow => ({ type: "hit", id: `hit-${message.messageId}`, conversation, message }),
      ),
    ];
  });
  return [
    ...section("title-people", t("联系人"), conversations.filter(isSingleConversation).map(conversationRow)),
    ...section("title-groups", t("群聊"), conversations.filter(isGroupConversation).map(conversationRow)),
    ...section("title-apps", t("应用"), apps.map(conversationRow)),
    ...section("title-hits", t("聊天记录"), groups),
  ];
}

export const conversationRow = (conversation: ConversationInRow): FoundRow => ({
  type: "conversation",
  id: `conversation-${conversation.conversationId}`,
  conversation,
});
