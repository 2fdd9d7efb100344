import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage, SearchTags } from "../../../../bridge/pageMessage.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { getConversationMessages, PAGE_SIZE } from "../../../lib/messageTool/messages.ts";
import { processMessages } from "../../../lib/messageTool/processing.ts";
import { currentViewer } from "../../viewer.ts";
import type { completingActions } from "./completing.ts";
import type { HistoryState, historyMutations } from "./history.ts";

interface PageWanted {
  conversation: ConversationRecord;
  source: (typeof MessageSource)["historyMsg" | "sideHistoryMsg" | "shareHistoryMsg"];
  /** Where the page joins the list. */
  direction: "top" | "bottom";
  /** The page begins beside it. Without it the newest are meant. */
  firstMessageId?: MessageId;
  isNew?: boolean;
  /** Out of the hits of the last search. */
  isSearchLoad?: boolean;
  loadNumber?: number;
  hisSearchTag?: SearchTags;
}

/** Pages for the lists beside the open conversation. */
export function historyPagingActions(
  state: HistoryState,
  { SET_HISTORY_CONVERSATION_DATA, SET_SHARE_HISTORY_MESSAGES }: ReturnType<typeof historyMutations>,
  { completeMessages }: ReturnType<typeof completingActions>,
) {
  /** Whether a page has come. */
  async function loadHistoryMessages(wanted: PageWanted): Promise<boolean> {
    const { conversation, source, direction, isSearchLoad } = wanted;
    const viewer = currentViewer();
    const { records, tag } = await read(wanted);
    const page = await processMessages(records, viewer, { source, tag });
    if (page.length === 0 || viewer.user.userId !== currentViewer().user.userId) return false;

    const listed = listOf(wanted);
    const added = page.filter(({ messageId }) => !listed.some((old) => old.messageId === messageId));
    const list = direction === "bottom" ? [...listed, ...added] : [...added, ...listed];
    if (source === MessageSource.shareHistoryMsg) SET_SHARE_HISTORY_MESSAGES({ conversationMessages: list });
    else {
      const isSideHistory = source === MessageSource.sideHistoryMsg;
      SET_HISTORY_CONVERSATION_DATA({
        conversation,
        isSideHistory,
        [isSearchLoad ? "searchMessages" : "messages"]: list,
      });
    }
    completeMessages(added, source);
    return true;
  }

  async function read(wanted: PageWanted): Promise<{ records: PageMessage[]; tag?: SearchTags }> {
    const { conversation, firstMessageId, isNew, loadNumber: count = PAGE_SIZE } = wanted;
    if (!wanted.isSearchLoad) {
      const records = await getConversationMessages(conversation.conversationId, { firstMessageId, count, isNew });
      return { records: records ?? [], tag: wanted.hisSearchTag };
    }
    const { messages = [], tag } = state.searchedMessages[conversation.conversationId] ?? {};
    const next = messages.findIndex(({ messageId }) => messageId === firstMessageId) + 1;
    return { records: next > 0 ? messages.slice(next, next + count) : [], tag };
  }

  function listOf({ conversation, source, isSearchLoad }: PageWanted): PageMessage[] {
    if (source === MessageSource.shareHistoryMsg) return state.shareHistoryMessages;
    const map = source === MessageSource.sideHistoryMsg ? state.sideHistoryMessagesMap : state.historyMessagesMap;
    return map[conversation.conversationId]?.[isSearchLoad ? "searchMessages" : "messages"] ?? [];
  }

  return { loadHistoryMessages };
}
