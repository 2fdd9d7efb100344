import { computed } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { getMessagesByIds } from "../../../lib/messageTool/messages.ts";
import { findPicture } from "../../../lib/messageTool/pictures.ts";
import { processMessages } from "../../../lib/messageTool/processing.ts";
import { currentViewer } from "../../viewer.ts";
import { followMessages } from "./arrivals.ts";
import { composingMutations } from "./composing.ts";
import { deliveringActions } from "./delivering.ts";
import { draftActions } from "./drafts.ts";
import { historyMutations } from "./history.ts";
import type { ListMutations } from "./lists.ts";
import { openMessages } from "./openMessages.ts";
import { pagingActions } from "./paging.ts";
import { readStateActions } from "./readState.ts";
import { selectingActions } from "./selecting.ts";
import { sendingActions } from "./sending.ts";
import type { MessageState } from "./state.ts";
import { transferMutations } from "./transfers.ts";
import { updateActions } from "./updates.ts";

/**
 * The messages of the open conversation. None of this is part of the state that new windows are given: they have no
 * full records to draw the rows from.
 */
export function messageActions(state: MessageState, { entryOf }: Pick<ListMutations, "entryOf">) {
  const messages = openMessages(state, entryOf);
  const paging = pagingActions(state, messages);
  const sending = sendingActions(state, messages, paging);
  const drafts = draftActions();
  const { handleUpdatePush, ...updates } = updateActions(state, messages);
  const histories = historyMutations(state);
  const transfers = transferMutations(state);
  const arrivals = followMessages(state, messages, paging);

  /** What a card shows. It is fetched when the card comes into sight, and again when the file is gone. */
  async function imageCheckAndDownload(asked: {
    message: PageMessage;
    source?: MessageSource;
    isUnreadable?: boolean;
  }) {
    const { message, source, isUnreadable } = asked;
    const { uniqid, messageId, conversationId } = message;
    const kvs = await findPicture(message, isUnreadable);
    updates.beforeUpdateMsgKvs({ uniqid, messageId, conversationId, source, kvs });
    return kvs.imageLocalPath ?? "";
  }

  return {
    currMessages: messages.currMessages,
    unreadWhenOpened: computed(() => messages.unreadWhenOpened.value),
    haveMoreNew: computed(() => messages.haveMoreNew.value),
    newMessageIds: computed(() => messages.newMessageIds.value),
    scrollToBottomAuto: computed(() => messages.scrollToBottomAuto.value),
    setScrollToBottomAuto(isWanted: boolean): void {
      messages.scrollToBottomAuto.value = isWanted;
    },
    ...updates,
    ...histories,
    ...transfers,
    imageCheckAndDownload,
    getMessages: async (ids: MessageId[]): Promise<PageMessage[]> =>
      processMessages(await getMessagesByIds(ids), currentViewer()),
    ...paging,
    ...readStateActions(state, messages, updates),
    ...selectingActions(state, messages),
    ...sending,
    ...drafts,
    ...composingMutations(),
    ...deliveringActions(sending, drafts),
    ...arrivals,
    handleMessagePush(push: AnyPush): void {
      arrivals.handleMessagePush(push);
      handleUpdatePush(push);
      if (push.eventName === "conversation/batchMessagesDidDelete") {
        histories.CLEAR_HISTORY_HISTORY_CONVERSATION(push.eventData);
      }
    },
  };
}
