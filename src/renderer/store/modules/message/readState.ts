import { computed, shallowRef, watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../../bridge/people.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import { APP_FOLDER } from "../../../../common/conversationKind.ts";
import { ipcClearConversationUnreadCountByConversationId } from "../../../lib/conversation/requests.ts";
import { isHiddenAppConversation } from "../../../lib/conversation/rules.ts";
import { needClearAllRedPoint } from "../../../lib/conversation/unread.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { getMsgUniqid } from "../../../lib/message/records.ts";
import { hasUnRead, hasUnTake, shouldConfirm } from "../../../lib/message/state.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { userPool } from "../../../lib/userPool.ts";
import type { ListMutations } from "./lists.ts";
import type { MessageEntry } from "./messageList.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { MessageState } from "./state.ts";
import type { UpdateActions } from "./updates.ts";

type MessageKey = Pick<PageMessage, "conversationId" | "messageId" | "uniqid">;

/** Whether anything in the conversation is still to be found, or marked at its row. */
function hasNews(conversation: Readonly<ConversationRecord>): boolean {
  const { unreadCount, missedCount = 0, mentionIds = [], receiptIds = [] } = conversation;
  const isCalled = mentionIds.length > 0 || receiptIds.length > 0;
  return unreadCount > 0 || missedCount > 0 || isCalled || needClearAllRedPoint(conversation);
}

/** A conversation whose end is in sight: what comes into it is about to be seen, and needs no number and no mark. */
export interface Watched {
  conversationId: ConversationId;
  /** The newest message that was seen. */
  seenTo: MessageId;
}

/** Marks messages of the open conversation as read, heard or confirmed. */
export function readStateActions(
  state: MessageState,
  { currMessages }: Pick<OpenMessages, "currMessages">,
  { updateMsgKvsBroadcast }: Pick<UpdateActions, "updateMsgKvsBroadcast">,
  { beforeUpdateConvKvs }: Pick<ListMutations, "beforeUpdateConvKvs">,
) {
  const watched = shallowRef<Watched>();
  /** Messages of the open conversation of which the engine knows that they were seen. */
  let toldIds = new Set<MessageId>();
  watch(
    () => state.currentConversationId,
    () => {
      toldIds = new Set();
    },
    { flush: "sync" },
  );

  /** The open conversation, unless it was marked as unread by hand: that stays until it is chosen again. */
  function openRecord(): Readonly<ConversationRecord> | undefined {
    const conversation = state.currentConversationId && conversation_cache.peekConv(state.currentConversationId);
    return conversation && !conversation.markUnRead ? conversation : undefined;
  }

  /** Called again and again with whatever has been in sight for long enough. */
  function noteSeen(entries: readonly MessageEntry[]): void {
    const conversation = openRecord();
    if (!conversation) return;
    const { conversationId } = conversation;
    const folder = isHiddenAppConversation(conversation) && conversation_cache.peekConv(APP_FOLDER);
    if (folder && folder.unreadCount > 0) ipcClearConversationUnreadCountByConversationId(APP_FOLDER);
    const seenIds = entries.flatMap(({ messageId }) => (toldIds.has(messageId) ? [] : messageId));
    if (seenIds.length === 0 || !hasNews(conversation)) return;
    for (const id of seenIds) toldIds.add(id);
    request("conversation/clearConversationUnreadCount", { conversationId, seenIds });
  }

  /** The person does not want to be led to what they have missed up to this message. */
  function giveUpTo(conversationId: ConversationId, messageId: MessageId): void {
    request("conversation/clearConversationUnreadCount", { conversationId, givenUpTo: messageId });
  }

  /** Whether the end of the open conversation is in sight. It is watched once its newest message was seen. */
  function noteWatched(isEndInSight: boolean, newestSeen?: MessageId): void {
    const conversationId = isEndInSight ? openRecord()?.conversationId : undefined;
    const before = watched.value;
    const seenTo = newestSeen ?? (before?.conversationId === conversationId ? before?.seenTo : undefined);
    if (conversationId === before?.conversationId && seenTo === before?.seenTo) return;
    watched.value = conversationId && seenTo ? { conversationId, seenTo } : undefined;
    if (before && before.conversationId !== watched.value?.conversationId) keepSeen(before);
  }

  /** Its row gets no number again, also when the engine cannot note yet what was seen. */
  function keepSeen({ conversationId, seenTo }: Watched): void {
    if (!conversation_cache.peekConv(conversationId)?.unreadCount) return;
    beforeUpdateConvKvs({ conversationId, kvs: { seenTo } });
  }

  /** A conversation that was marked as unread by hand keeps the mark when it is opened. */
  function clearSelectConvUnreadCount(): void {
    const conversation = state.currentConversationId && conversation_cache.peekConv(state.currentConversationId);
    if (!conversation) return;
    const { conversationId, unreadCount, markUnRead } = conversation;
    if (unreadCount > 0 && !markUnRead) ipcClearConversationUnreadCountByConversationId(conversationId);
    if (needClearAllRedPoint(conversation)) request("conversation/clearConfirmInviteMessageCount", { conversationId });
    const folder = isHiddenAppConversation(conversation) && conversation_cache.peekConv(APP_FOLDER);
    if (folder && folder.unreadCount > 0) ipcClearConversationUnreadCountByConversationId(APP_FOLDER);
  }

  /** Confirms messages that were seen, each once, to senders who have asked for it. */
  async function confirmMessage(entries: readonly MessageEntry[]): Promise<void> {
    const isMarkedUnread = ({ conversationId }: MessageEntry) =>
      conversation_cache.peekConv(conversationId)?.markUnRead;
    const waiting = entries.filter(({ uniqid }) => shouldConfirm(message_cache.getMessage(uniqid)));
    if (waiting.length === 0 || isMarkedUnread(waiting[0]!)) return;
    const mark = (hasConfirm: boolean) => {
      for (const { uniqid } of waiting) message_cache.updateMessageKvs(uniqid, { hasConfirm });
    };
    mark(true);
    const { code } = await request("message/confirmMessage", { messageIds: waiting.map(({ messageId }) => messageId) });
    if (code !== 0) mark(false);
  }

  /**
   * Called when a voice message is played or a missed call was seen. The conversation's row follows by the engine's
   * push.
   */
  async function refreshRedPointStatus({ message }: { message: MessageKey }): Promise<void> {
    const { conversationId, messageId, uniqid = getMsgUniqid(message) } = message;
    updateMsgKvsBroadcast({ uniqid, messageId, conversationId, kvs: { hasRead: 1 } });
    await request("conversation/sendReadState", { messageId });
  }

  /** Opening a conversation marks its missed calls as seen. */
  function clearRedPointInConv(id: ConversationId): void {
    for (const { conversationId, uniqid } of currMessages.value) {
      const message = conversationId === id ? message_cache.getMessage(uniqid) : undefined;
      if (message && hasUnTake(message) && hasUnRead(message)) refreshRedPointStatus({ message });
    }
  }

  async function getIsReadReceiptMode(): Promise<void> {
    state.isReadReceiptMode = Boolean(await getSwitch(FeatureSwitchKey.isReadReceiptMode));
  }

  return {
    watched: computed(() => watched.value),
    noteSeen,
    giveUpTo,
    noteWatched,
    clearSelectConvUnreadCount,
    confirmMessage,
    refreshRedPointStatus,
    clearRedPointInConv,
    getIsReadReceiptMode,
    getMessageReadInfo,
  };
}

/** Empty when one of the two lists cannot be read. */
async function getMessageReadInfo(messageId: MessageId): Promise<{ readers: UserRecord[]; unreadUsers: UserRecord[] }> {
  const [read, unread] = await Promise.all([
    request("message/getConfirmMessageReaders", { messageId }),
    request("message/getConfirmMessageUnreadUsers", { messageId }),
  ]);
  if (read.code !== 0 || unread.code !== 0) return { readers: [], unreadUsers: [] };
  const readerIds = read.data.users.map(({ userId }) => userId);
  const { userIdList } = unread.data;
  const users = await userPool.getsByUserIdArr([...readerIds, ...userIdList]);
  const recordsOf = (ids: typeof userIdList) => ids.flatMap((id) => users[id] ?? []);
  return { readers: recordsOf(readerIds), unreadUsers: recordsOf(userIdList) };
}
