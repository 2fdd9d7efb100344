/*
 * Keeps the rows of the conversation lists in step with what the engine pushes. `handleListPush`
 * sorts pushes by name: conversation records go on to `loading`, while messages, deletions and new
 * names affect the last message that a row shows. Last messages are held in `lastMessageCache`,
 * where they are updated or forgotten, and the rows follow through `beforeUpdateConvKvs`. A
 * watcher also renews them when the preferred name order changes.
 */
import { watch } from "vue";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, MessageId, UserId } from "../../../../bridge/ids.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { bigIntMoreThanOther } from "../../../../common/bigIntTool.ts";
import { ReadPushMsgType } from "../../../../common/codes/message.ts";
import { EXTERNAL_FOLDER } from "../../../../common/conversationKind.ts";
import { type LastMessageEvent, lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { nickNameInConv } from "../../../lib/conversation/userNames.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { peopleWrittenIn } from "../../../lib/message/events.ts";
import { getMessagesByIds } from "../../../lib/messageAccess/messages.ts";
import { currentViewer } from "../../viewer.ts";
import type { ListMutations } from "./lists.ts";
import type { loadingActions } from "./loading.ts";
import type { PushOrder } from "./pushOrder.ts";
import type { MessageState } from "./state.ts";

/**
 * Translates push names into the cache's own event names. The message cases in `handleListPush`
 * look their event up here, so a new case needs an entry too.
 */
const messageEvents = {
  "message/sending": "sending",
  "message/sendEnd": "sendEnd",
  "message/sendFailed": "sendFailed",
  "message/receiveEnd": "receiveEnd",
  "message/didRevoked": "didRevoked",
} as const;

/** Applies pushes to the lists of conversations. */
export function listPushes(
  state: MessageState,
  { beforeUpdateConvKvs }: ListMutations,
  loading: ReturnType<typeof loadingActions>,
  pushes: PushOrder,
) {
  /** Updates the last message in the rows. */
  async function updateLastMsgWhenPush({
    eventType,
    messages,
  }: {
    eventType: LastMessageEvent;
    messages: PageMessage[];
  }): Promise<void> {
    // Taken before the wait, so that a session which ends meanwhile is noticed and its news is
    // dropped.
    const { isSessionOver } = pushes.beforeQuestion();
    const news = await lastMessageCache.updateLastMessageSendStatusFromCache(messages, currentViewer(), eventType);
    if (isSessionOver()) return;
    for (const [conversationId, lastMessage] of news) {
      const { messageId: lastMessageId, sendStatus: lastMessageStatus, lastMessageText } = lastMessage;
      // The conversation's own push may have brought a newer message.
      const known = conversation_cache.peekConv(conversationId)?.lastMessageId;
      // Skips a message older than the one the row has, for example id 10 when 12 is known. An
      // equal id goes on, because its status or text may be new.
      if (known && bigIntMoreThanOther(lastMessageId, known) === -1) continue;
      const kvs = { lastMessageId, lastMessageStatus, lastMessageText, lastMessage };
      beforeUpdateConvKvs({ conversationId, kvs });
    }
  }

  /** A row shows whether its last voice message was heard. */
  async function updateVoiceMessageReadStatus(id: ConversationId, heard: MessageId[]): Promise<void> {
    // Hearing an earlier message leaves the row as it is; the last message is fetched again only
    // when it is among the heard ones.
    const last = lastMessageCache.get(id)?.messageId;
    if (!last || !heard.includes(last)) return;
    await updateLastMsgWhenPush({ eventType: "", messages: await getMessagesByIds([last]) });
  }

  /** Rows in sight read their last message again at once, others when they are shown. */
  function renewLastMessages(isOutdated: Parameters<typeof lastMessageCache.forget>[0]): void {
    // The three fields are cleared together, so that a row does not keep the text or status of a
    // message that was forgotten.
    const kvs = { lastMessage: undefined, lastMessageText: undefined, lastMessageStatus: undefined };
    for (const conversationId of lastMessageCache.forget(isOutdated)) beforeUpdateConvKvs({ conversationId, kvs });
  }

  function followNames(userIds: string[]): void {
    const changed = new Set(userIds);
    renewLastMessages((message) => peopleWrittenIn(message).some((id) => changed.has(id)));
  }

  // Messages with nobody written in them do not depend on the name order and keep their text.
  watch(
    () => currentViewer().isEnglishNameFirst,
    () => renewLastMessages((message) => peopleWrittenIn(message).length > 0),
  );

  /** The row of a folder begins with the name of the group whose message it shows. */
  function isRenamedInFolder({ conversationId, name }: ConversationRecord): boolean {
    // A new name matters to the folder only while the folder shows a message of this very
    // conversation.
    const isTold = lastMessageCache.get(EXTERNAL_FOLDER)?.conversationId === conversationId;
    return isTold && conversation_cache.peekConv(conversationId)?.name !== name;
  }

  /** The row shows a mention under the nickname that the person had at that time, so it has to be renewed. */
  function hasNewNickname(group: ConversationRecord): boolean {
    const { conversationId: id } = group;
    // A message of this group can stand in its own row and in the folder's. The folder's may come
    // from another conversation, and the filter below drops it then, as it drops a missing one.
    const shown = [lastMessageCache.get(id), lastMessageCache.get(EXTERNAL_FOLDER)];
    const known = conversation_cache.peekConv(id);
    return shown
      .filter((message) => message?.conversationId === id)
      .flatMap(peopleWrittenIn)
      .some((person) => nickNameInConv(known, person as UserId) !== nickNameInConv(group, person as UserId));
  }

  function takeConversations(conversations: ConversationRecord[]): void {
    // Both checks compare the cached records with the new ones, so they must run before
    // `conversationUpdate` takes these over; afterwards no difference would be found. The renewals
    // follow it, so that rows are written again with the new names.
    const isFolderOutdated = conversations.some(isRenamedInFolder);
    const outdated = conversations.filter(hasNewNickname).map(({ conversationId }) => conversationId);
    loading.conversationUpdate(conversations);
    // Matches the conversation of the message, not the row, which also catches the folder when it
    // shows one of these.
    if (outdated.length > 0) renewLastMessages(({ conversationId }) => outdated.includes(conversationId));
    // Matches the row instead: the folder's message is renewed whichever conversation it came
    // from.
    if (isFolderOutdated) renewLastMessages((_, shownIn) => shownIn === EXTERNAL_FOLDER);
  }

  /** Ignores pushes about other things. */
  function handleListPush({ eventName, eventData }: AnyPush): void {
    switch (eventName) {
      case "conversation/initBatchUpdate":
        // A missing flag counts as false.
        state.isLongList = eventData.isLongList === true;
        takeConversations(eventData.conversations);
        break;
      case "conversation/update":
      case "conversation/setCollected":
        takeConversations(eventData.conversations);
        break;
      case "conversation/reload":
        loading.getConversations();
        break;
      case "message/didDelete":
        renewLastMessages(({ messageId }) => eventData.messageIds.includes(messageId));
        break;
      case "conversation/batchMessagesDidDelete":
        renewLastMessages(({ conversationId }) => conversationId === eventData.conversationId);
        break;
      case "profile/usersUpdateEnd":
        followNames(eventData.users.map(({ userId }) => userId));
        break;
      case "customevent/userUpdated":
        followNames(Object.keys(eventData.users));
        break;
      case "message/sending":
      case "message/sendEnd":
      case "message/sendFailed":
      case "message/receiveEnd":
      case "message/didRevoked":
        // Not awaited, so a later push can overtake this one; the comparison of ids in
        // `updateLastMsgWhenPush` keeps an older message from replacing a newer one.
        updateLastMsgWhenPush({ eventType: messageEvents[eventName], messages: eventData.messages });
        break;
      case "message/changeMessageState":
        // Other kinds of state change leave the rows alone.
        if (eventData.msgtype === ReadPushMsgType.kVoiceMessage) {
          updateVoiceMessageReadStatus(eventData.conversationId, eventData.messageIdList);
        }
        break;
      case "profile/authSaasServiceSuccessNoti":
        loading.fetchOuterConversations();
        loading.updateOuterConvLastMessage();
        state.saasServiceSucess = true;
        break;
    }
  }

  return { updateLastMsgWhenPush, handleListPush };
}
