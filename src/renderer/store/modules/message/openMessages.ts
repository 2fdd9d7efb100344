import { ref, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { clearForwardMsgsBriefFromCache } from "../../../lib/messageAccess/briefs.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { processMessages, strangersIn, textsOf } from "../../../lib/messageAccess/processing.ts";
import { userPool } from "../../../lib/userPool.ts";
import { currentViewer } from "../../viewer.ts";
import { messageMutations } from "./messageList.ts";
import type { MessageState } from "./state.ts";
import { createTurns } from "./turns.ts";

/** What is unread in a conversation. */
export interface News {
  count: number;
  firstId?: MessageId;
  /** Messages that call for this person, the oldest first. */
  mentionIds: readonly MessageId[];
  hasReceipt: boolean;
}

const NO_NEWS: News = { count: 0, mentionIds: [], hasReceipt: false };

function newsIn({ unreadCount, firstUnreadId, mentionIds, hasRecieptMessage }: ConversationRecord): News {
  if (unreadCount === 0) return NO_NEWS;
  return { count: unreadCount, firstId: firstUnreadId, mentionIds, hasReceipt: hasRecieptMessage };
}

export type OpenMessages = ReturnType<typeof openMessages>;

/** The messages of the open conversation, and how far they reach. */
export function openMessages(state: MessageState, onListed: (messages: PageMessage[]) => void) {
  const list = messageMutations();
  const turns = createTurns();
  /** What somebody sees counts as read at once: what was new in it is known only at the moment when they come. */
  const news = shallowRef<News>(NO_NEWS);
  /** The list ends before the conversation does. */
  const haveMoreNew = ref(false);
  /** What has come while somebody read older messages. It is not listed yet. */
  const newMessageIds = shallowRef<readonly MessageId[]>([]);
  /** Of these the latest, or what was listed at once: whoever draws the list knows whether it is in sight. */
  const arrivedIds = shallowRef<readonly MessageId[]>([]);
  /** Somebody has just written: whoever draws the list shows its end. */
  const scrollToBottomAuto = ref(false);

  function setMoreNew(isMore: boolean): void {
    haveMoreNew.value = isMore;
    if (!isMore) newMessageIds.value = [];
  }

  function noteNews(): void {
    const conversation = state.currentConversationId && conversation_cache.peekConv(state.currentConversationId);
    news.value = conversation ? newsIn(conversation) : NO_NEWS;
  }

  function change(): void {
    noteNews();
    turns.end();
    list.CLEAR_CURR_MESSAGES();
    clearForwardMsgsBriefFromCache();
    setMoreNew(false);
    scrollToBottomAuto.value = false;
  }

  // Also when somebody signs out.
  watch(() => state.currentConversationId, change, { flush: "sync" });

  /**
   * Gives `commit` the messages ready to be shown, when it is their turn. The answer is false when there are none to be
   * had, and nothing when the conversation has been left meanwhile.
   */
  function take(
    read: () => Promise<PageMessage[] | undefined>,
    commit: (messages: PageMessage[]) => void,
  ): Promise<boolean | undefined> {
    return turns.take(
      async () => {
        const records = await read();
        return records && processMessages(records, currentViewer());
      },
      (messages) => {
        if (!messages) return false;
        commit(messages);
        nameStrangers(messages);
        onListed(messages.flatMap(({ uniqid = "" }) => message_cache.getMessage(uniqid) ?? []));
        return true;
      },
    );
  }

  /** For what needs nothing but its turn. */
  function inTurn(act: () => void): void {
    turns.take(async () => {}, act);
  }

  /** Texts are shown before the names of all whom they mention are known. */
  async function nameStrangers(messages: PageMessage[]): Promise<void> {
    const mentioning = messages.filter((message) => strangersIn(message).length > 0);
    if (mentioning.length === 0) return;
    await userPool.getsByUserIdArr(mentioning.flatMap(strangersIn));
    const conversation = conversation_cache.getConv(mentioning[0]!.conversationId);
    // Some may have been revoked since.
    const known = mentioning.flatMap(({ uniqid = "" }) => message_cache.getMessage(uniqid) ?? []);
    const updates = known.map(async (message) => ({
      uniqid: message.uniqid ?? "",
      kvs: await textsOf(message, conversation, currentViewer()),
    }));
    list.UPDATE_MSG_KVS(await Promise.all(updates));
  }

  return {
    ...list,
    begin: turns.begin,
    take,
    inTurn,
    news,
    noteNews,
    haveMoreNew,
    newMessageIds,
    arrivedIds,
    setMoreNew,
    scrollToBottomAuto,
  };
}
