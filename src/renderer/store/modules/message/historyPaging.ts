/*
 * Loads the shared history backwards, page by page. A page is fetched from before the first listed
 * message, processed for the viewer, put in front of the list and then passed on for completion.
 */
import type { ConversationId } from "../../../../bridge/ids.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { getConversationMessages, PAGE_SIZE } from "../../../lib/messageAccess/messages.ts";
import { processMessages } from "../../../lib/messageAccess/processing.ts";
import { currentViewer } from "../../viewer.ts";
import type { completingActions } from "./completing.ts";
import type { HistoryState, historyMutations } from "./history.ts";

const source = MessageSource.shareHistoryMsg;

/** Earlier messages of a conversation, to be shown to new members. */
export function historyPagingActions(
  state: HistoryState,
  { SET_SHARE_HISTORY_MESSAGES }: ReturnType<typeof historyMutations>,
  { completeMessages }: ReturnType<typeof completingActions>,
) {
  /** Adds the messages before the first one that is listed, or the newest. Answers whether there were any. */
  async function loadHistoryMessages(conversationId: ConversationId, count: number = PAGE_SIZE): Promise<boolean> {
    const viewer = currentViewer();
    const firstMessageId = state.shareHistoryMessages[0]?.messageId;
    const records = await getConversationMessages(conversationId, { firstMessageId, count });
    const page = await processMessages(records ?? [], viewer, { source });
    // False also covers a change of user during the awaits, which is why the viewer is taken at
    // the start: one person's messages must not end up in another's list.
    if (page.length === 0 || viewer.user.userId !== currentViewer().user.userId) return false;

    // Read again after the awaits, as the list may have changed meanwhile. Messages listed by now
    // are dropped: with 5 and 6 listed, a page of 4 and 5 adds only 4.
    const listed = state.shareHistoryMessages;
    const added = page.filter(({ messageId }) => !listed.some((old) => old.messageId === messageId));
    SET_SHARE_HISTORY_MESSAGES({ conversationMessages: [...added, ...listed] });
    completeMessages(added, source);
    return true;
  }

  return { loadHistoryMessages };
}
