import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../bridge/ids.ts";
import type { PageMessage, SearchTags } from "../../../bridge/pageMessage.ts";
import { isGroupConversation, isSingleConversation } from "../../lib/conversation/rules.ts";
import { t, tc } from "../../lib/translator.ts";
import type { Found, HitGroup } from "./useFinding.ts";

/** `id` is unique in the page. */
export type FoundRow =
  | { type: "title"; id: string; title: string }
  | { type: "conversation"; id: string; conversation: ConversationInRow }
  /** The row of a conversation above its hits. `isBelowTitle`: the first one below a title. */
  | {
      type: "group";
      id: string;
      conversation: ConversationInRow;
      count: number | undefined;
      isOpen: boolean;
      isBelowTitle: boolean;
    }
  | { type: "hit"; id: string; conversation: ConversationInRow; message: PageMessage }
  /** Loads further rows when it comes into sight: hits of this group, conversations, or groups of hits. */
  | { type: "more"; id: string; of: HitGroup | "places" | "groups" };

/** The conversation for the tabs beside the results. */
export interface HistorySelection {
  conversationId: ConversationId;
  hit?: MessageId;
  /** Words to highlight. */
  tags: SearchTags;
}

/** `folded`: conversations whose hits are hidden. */
export function rowsOf(found: Found, folded: ReadonlySet<ConversationId>): FoundRow[] {
  const { conversations = [], applicationConversationList: apps = [], hasMorePlaces, groups, others } = found;
  const section = (id: string, title: string, rows: FoundRow[]): FoundRow[] =>
    rows.length > 0 ? [{ type: "title", id, title }, ...rows] : [];
  const hitRows = groups.flatMap((group, at): FoundRow[] => {
    const { conversation, hits, count } = group;
    const { conversationId: id } = conversation;
    const isOpen = !folded.has(id);
    const head: FoundRow = { type: "group", id: `hits-${id}`, conversation, count, isOpen, isBelowTitle: at === 0 };
    if (!isOpen) return [head];
    return [
      head,
      ...hits.map((message): FoundRow => ({ type: "hit", id: `hit-${message.messageId}`, conversation, message })),
      ...(count && count > hits.length ? [{ type: "more", id: `more-${id}`, of: group } as const] : []),
    ];
  });
  if (others.size > 0) hitRows.push({ type: "more", id: "more", of: "groups" });
  return [
    ...section("title-people", t("联系人"), conversations.filter(isSingleConversation).map(conversationRow)),
    ...section("title-groups", tc("群聊", 2), conversations.filter(isGroupConversation).map(conversationRow)),
    ...section("title-apps", t("应用"), apps.map(conversationRow)),
    ...(hasMorePlaces ? [{ type: "more", id: "more-places", of: "places" } as const] : []),
    ...section("title-hits", t("聊天记录"), hitRows),
  ];
}

export const conversationRow = (conversation: ConversationInRow): FoundRow => ({
  type: "conversation",
  id: `conversation-${conversation.conversationId}`,
  conversation,
});
