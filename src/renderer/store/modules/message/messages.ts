/*
 * Builds the message part of the store by wiring smaller factories together around one `state` and
 * one `messages` object. Pages of the open conversation are read through `messages.take`, which
 * prepares them, commits them in turn and then hands the listed ones to `completing`. The
 * factories are called in order of dependency, and the same instances are passed on and spread
 * into the result.
 */
import { computed } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { getMessagesByIds } from "../../../lib/messageAccess/messages.ts";
import { processMessages, type ShownIn } from "../../../lib/messageAccess/processing.ts";
import { currentViewer } from "../../viewer.ts";
import { chatPushes } from "./chatPushes.ts";
import { completingActions } from "./completing.ts";
import { composingMutations } from "./composing.ts";
import { deliveringActions } from "./delivering.ts";
import { downloadActions } from "./downloading.ts";
import { draftActions } from "./drafts.ts";
import { favouriteActions } from "./favourites.ts";
import { ipcGetConversationFilesByMatchConditions } from "./fileLists.ts";
import { historyMutations } from "./history.ts";
import { historyPagingActions } from "./historyPaging.ts";
import type { ListMutations } from "./lists.ts";
import { openMessages } from "./openMessages.ts";
import { ownLines } from "./ownLines.ts";
import { pagingActions } from "./paging.ts";
import { readStateActions } from "./readState.ts";
import { selectingActions } from "./selecting.ts";
import { sendingActions } from "./sending.ts";
import type { MessageState } from "./state.ts";
import { transferActions } from "./transfers.ts";
import { updateActions } from "./updates.ts";

/**
 * Actions for the messages of the open conversation. New windows do not get this state, because they have no full
 * records to draw the rows from.
 */
export function messageActions(state: MessageState, lists: ListMutations) {
  // `completing` is declared further down and needs `updates` and `downloads`, which need
  // `messages`. The arrow function breaks this circle: it runs only after a commit in `take`, when
  // `completing` is set. Passing `completing.completeMessages` directly would throw here.
  const messages = openMessages(state, (listed) => completing.completeMessages(listed));
  // Create this once: it keeps the view's height from `selectConversation`. With 870 and nothing
  // unread, `showNewest` asks for 870 / 58 = 15 messages; a second instance would still have
  // height 0 and ask for 10.
  const paging = pagingActions(state, messages);
  const lines = ownLines(state, messages, paging);
  const drafts = draftActions();
  const histories = historyMutations(state);
  const updates = updateActions(state, messages);
  const transfers = transferActions(state, updates);
  const downloads = downloadActions(updates, transfers);
  const completing = completingActions(updates, downloads);
  const delivering = deliveringActions(lines, drafts);

  // Later spreads win if names collide. `take`, `begin` and `inTurn` stay internal.
  return {
    currMessages: messages.currMessages,
    DEL_MESSAGES: messages.DEL_MESSAGES,
    haveMoreNew: computed(() => messages.haveMoreNew.value),
    arrivedIds: computed(() => messages.arrivedIds.value),
    scrollToBottomAuto: computed(() => messages.scrollToBottomAuto.value),
    // The computed value above is read-only, so callers write here. Changing the conversation
    // resets it to false.
    setScrollToBottomAuto(isWanted: boolean): void {
      messages.scrollToBottomAuto.value = isWanted;
    },
    ...updates,
    ...histories,
    ...transfers,
    ...downloads,
    ...completing,
    ...favouriteActions(state),
    ipcGetConversationFilesByMatchConditions,
    ...historyPagingActions(state, histories, completing),
    // Bypasses `take`, so the list stays unchanged and the answer arrives even after the
    // conversation is left.
    getMessages: async (ids: MessageId[], place?: ShownIn): Promise<PageMessage[]> =>
      processMessages(await getMessagesByIds(ids), currentViewer(), place),
    ...paging,
    ...readStateActions(state, messages, updates, lists),
    ...selectingActions(state, messages),
    ...sendingActions(messages),
    ...lines,
    ...drafts,
    ...composingMutations(),
    ...delivering,
    ...chatPushes(state, messages, paging, delivering),
  };
}
