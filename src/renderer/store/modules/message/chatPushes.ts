import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { Pushes } from "../../../../bridge/pushes.ts";
import { getConversationVisibleMsg, setConversationVisibleMsg } from "../../../lib/conversation/places.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { getMessagesByIds } from "../../../lib/messageAccess/messages.ts";
import type { deliveringActions } from "./delivering.ts";
import { isListed } from "./messageList.ts";
import type { OpenMessages } from "./openMessages.ts";
import type { pagingActions } from "./paging.ts";
import type { MessageState } from "./state.ts";

/** Applies pushes to the messages of the open conversation. */
export function chatPushes(
  state: MessageState,
  messages: OpenMessages,
  { showNewest }: Pick<ReturnType<typeof pagingActions>, "showNewest">,
  { wasPassed }: Pick<ReturnType<typeof deliveringActions>, "wasPassed">,
) {
  const isOpen = ({ conversationId }: { conversationId: ConversationId }) =>
    conversationId === state.currentConversationId;

  function addMessages(pushed: PageMessage[], add: (messages: PageMessage[]) => void): void {
    const own = pushed.filter(isOpen);
    if (own.length > 0) messages.take(async () => own, add);
  }

  /** New messages are not listed while somebody reads older ones. */
  function receive(received: PageMessage[]): void {
    const { haveMoreNew, arrivedIds } = messages;
    const isAtEnd = !haveMoreNew.value && !getConversationVisibleMsg(received[0]!.conversationId);
    const news = received.filter((message) => !isListed(message));
    if (isAtEnd) messages.ADD_MESSAGES(received);
    else {
      messages.ADD_MESSAGES(received.filter(isListed));
      haveMoreNew.value ||= news.length > 0;
    }
    arrivedIds.value = news.map(({ messageId }) => messageId);
  }

  /**
   * Shows a message that this person has just sent, wherever they were reading when they wrote it. When messages may be
   * missing between the end of the list and the new one, the newest are loaded. The end of a long upload does not move
   * the list.
   */
  function takeOwn(sent: PageMessage[], isJustWritten: boolean): void {
    const hasGap = messages.haveMoreNew.value;
    // A message gets its final place when its upload ends, which may be behind messages that are not loaded. Pages
    // loaded after it would leave those out.
    const moved = sent.filter(hasMoved);
    if (hasGap) messages.DEL_MESSAGES(moved.map(({ messageId }) => messageId));
    const isSentAgain = isJustWritten && moved.length > 0;
    const isNews = isSentAgain || !sent.every(isListed);
    messages.ADD_MESSAGES(hasGap ? sent.filter(isListed) : sent);
    if (!isNews || (hasGap && !isJustWritten) || sent.every(wasPassed)) return;
    setConversationVisibleMsg(sent[0]!.conversationId, undefined);
    messages.scrollToBottomAuto.value = true;
    if (hasGap) showNewest();
  }

  /** The push only says that these messages have changed, so they are read again. */
  function reread(conversationId: ConversationId, ids: MessageId[]): void {
    const listed = () => ids.filter((messageId) => isListed({ conversationId, messageId }));
    messages.take(() => getMessagesByIds(listed()), messages.RENEW_MESSAGES);
  }

  function removeAll(id: ConversationId): void {
    setConversationVisibleMsg(id, undefined);
    messages.CLEAR_CURR_MESSAGES();
    messages.haveMoreNew.value = false;
  }

  /** Ignores pushes about other things. */
  function handleChatPush({ eventName, eventData }: AnyPush): void {
    switch (eventName) {
      case "message/sending":
        addMessages(eventData.messages, (sent) => takeOwn(sent, true));
        break;
      case "message/sendEnd":
        addMessages(withReason(eventData), (sent) => takeOwn(sent, false));
        break;
      case "message/sendFailed":
        addMessages(eventData.messages, (sent) => takeOwn(sent, false));
        break;
      case "message/receiveEnd":
        addMessages(eventData.messages, receive);
        break;
      case "message/didRevoked":
        addMessages(eventData.messages, messages.RENEW_MESSAGES);
        break;
      case "message/approvedPermission":
        addMessages(eventData.messages, messages.RENEW_MESSAGES);
        break;
      case "conversation/sysMessageUpdate":
        addMessages([eventData], messages.RENEW_MESSAGES);
        break;
      case "message/changeMessageState":
        if (isOpen(eventData)) reread(eventData.conversationId, eventData.messageIdList);
        break;
      case "message/didDelete":
        messages.inTurn(() => messages.DEL_MESSAGES(eventData.messageIds));
        break;
      case "conversation/batchMessagesDidDelete":
        if (isOpen(eventData)) messages.inTurn(() => removeAll(eventData.conversationId));
        break;
    }
  }

  return { handleChatPush };
}

function hasMoved({ uniqid = "", sequence }: PageMessage): boolean {
  return sequence > (message_cache.getMessage(uniqid)?.sequence ?? sequence);
}

/** Only the push's code tells a cancelled transfer from a failed one. */
function withReason({ messages, code }: Pushes["message/sendEnd"]): PageMessage[] {
  return code ? messages.map((message) => ({ ...message, msgErrorCode: code })) : messages;
}
