import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import { placeLeft, setConversationVisibleMsg } from "../../../lib/conversation/places.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { isLocalNotice } from "../../../lib/message/notices.ts";
import { getConversationMessages, getMessagesByIds, PAGE_SIZE } from "../../../lib/messageAccess/messages.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { MessageState } from "./state.ts";

const ROW_HEIGHT = 58;
const FEWEST = 10;
const MOST_UNREAD = 40;
const READ_ONES_ABOVE = 5;
const TALL = 800;

/**
 * Loads parts of the open conversation. Actions answer false when the engine refuses, and nothing when the conversation
 * has been left meanwhile.
 */
export function pagingActions(state: MessageState, messages: OpenMessages) {
  let height = 0;

  /** Loads the open conversation where it was left, else its newest messages. */
  async function selectConversation(heightForMessages: number): Promise<boolean | undefined> {
    const id = state.currentConversationId;
    if (!id) return undefined;
    height = heightForMessages;
    messages.begin();
    const unreadCount = unreadIn(id);
    const place = placeLeft(id, unreadCount);
    const isShown = place ? await loadMsgItemCurrMessageById(place) : false;
    return isShown === false ? showNewest(unreadCount) : isShown;
  }

  /** Loads the newest messages, wherever somebody reads. */
  async function showNewest(unreadCount = 0): Promise<boolean | undefined> {
    const id = state.currentConversationId;
    if (!id) return undefined;
    const count = firstPageSize(height, unreadCount);
    return messages.take(
      () => getConversationMessages(id, { count }),
      (page) => {
        messages.SET_CONVERSATIONMESSAGE(page);
        messages.haveMoreNew.value = false;
        setConversationVisibleMsg(id, undefined);
      },
    );
  }

  /** Loads a message with those around it. */
  async function loadMsgItemCurrMessageById(messageId: MessageId): Promise<boolean | undefined> {
    const id = state.currentConversationId;
    if (!id) return undefined;
    const count = height >= TALL ? 20 : 10;
    let isMore = false;
    return messages.take(
      async () => {
        const [before, [message], after] = await Promise.all([
          getConversationMessages(id, { firstMessageId: messageId, count }),
          getMessagesByIds([messageId]),
          getConversationMessages(id, { firstMessageId: messageId, count, isNew: true }),
        ]);
        if (!before || !after || message?.conversationId !== id) return undefined;
        isMore = after.length === count;
        return [...before, message, ...after];
      },
      (page) => {
        messages.SET_CONVERSATIONMESSAGE(page);
        messages.haveMoreNew.value = isMore;
      },
    );
  }

  /** Adds the next page above or below, and answers how many messages it has brought. */
  async function loadConversationMessage(direction: "top" | "bottom"): Promise<number | false | undefined> {
    const id = state.currentConversationId;
    if (!id) return undefined;
    const isNew = direction === "bottom";
    let count = 0;
    const isRead = await messages.take(
      async () => {
        const entries = messages.currMessages.value;
        const isKnownToEngine = (entry: { messageId: MessageId }) => !isLocalNotice(entry);
        const anchor = isNew ? entries.findLast(isKnownToEngine) : entries.find(isKnownToEngine);
        const page = await getConversationMessages(id, { firstMessageId: anchor?.messageId, isNew });
        count = page?.length ?? 0;
        return page;
      },
      (page) => {
        messages.ADD_MESSAGES(page, direction);
        if (isNew) messages.haveMoreNew.value = count === PAGE_SIZE;
      },
    );
    return isRead && count;
  }

  /** Shortens the list to its newest messages. Only for a view that is at the end. */
  function keepNewest(count: number): void {
    const older = messages.currMessages.value.slice(0, -count);
    messages.DEL_MESSAGES(older.map(({ messageId }) => messageId));
  }

  /** Notes where somebody reads: the first message in sight, or nothing at the end of the conversation. */
  function rememberPlace(messageId: MessageId | undefined, bottom?: number): void {
    if (state.currentConversationId) setConversationVisibleMsg(state.currentConversationId, messageId, bottom);
  }

  return {
    selectConversation,
    showNewest,
    loadMsgItemCurrMessageById,
    loadConversationMessage,
    keepNewest,
    rememberPlace,
  };
}

/** A conversation that was marked as unread by hand has a number, but nothing new. */
function unreadIn(id: ConversationId): number {
  const { firstUnreadId, unreadCount = 0 } = conversation_cache.peekConv(id) ?? {};
  return firstUnreadId ? unreadCount : 0;
}

/** Enough messages to fill the view and to begin above the unread ones. */
function firstPageSize(height: number, unreadCount: number): number {
  const fitting = Math.ceil(height / ROW_HEIGHT) || FEWEST;
  const unread = Math.min(unreadCount, MOST_UNREAD);
  return unread >= fitting ? unread + READ_ONES_ABOVE : fitting;
}
