import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { ForwardContent, ForwardedMessage, MessageContent, MessageRecord } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import type { Context } from "../context.ts";
import { isSingleChat } from "../conversation/rooms.ts";
import type { Sentence, StoredContent } from "./checking.ts";
import { lineFor } from "./wording.ts";

/** Where the title stands in a record's content. */
const TITLE = "forwardMessage.title";

/** The content of a message, without the path of the file on the sender's machine. */
export function contentIn(message: MessageRecord): MessageContent {
  const {
    messageId,
    serverId,
    conversationId,
    flag,
    sender,
    senderType,
    senderName,
    senderCorpanyId,
    senderCorpanyName,
    corpanyId,
    sendTime,
    receivedTime,
    sendStatus,
    hasRead,
    readCount,
    unreadCount,
    isForwardableMessage,
    isCombinedableMessage,
    isSaasMessage,
    revokeTime,
    msgErrorCode,
    clientId,
    sequence,
    serviceId,
    isContainSensitiveWords,
    ...content
  } = message;
  return "path" in content ? { ...content, path: "" } : content;
}

interface Heading {
  /** Names for the title. By default those of the people who have written, or that it was a group. */
  names?: string;
  isShareHistory?: boolean;
  /** Returns another name for the sender of a message. */
  nameGiven?: (message: MessageRecord) => string;
}

/** Combines several messages into a record. */
export function recordOf(context: Context, sources: readonly MessageRecord[], heading: Heading = {}): ForwardContent {
  const { conversationId } = sources[0]!;
  const { names, isShareHistory = false, nameGiven } = heading;
  const title = names
    ? i18n.t("{names}的聊天记录", { names })
    : lineFor(context.organisation, context.me, titleOf(context, conversationId), true);
  const messages = sources.map((message): ForwardedMessage => {
    const { contentType, ...fields } = contentIn(message);
    const from = nameGiven?.(message) || message.senderName;
    return {
      ...fields,
      type: contentType,
      time: message.sendTime,
      sender: message.sender,
      uin: message.sender,
      saasUin: "",
      from,
      name: "name" in message ? message.name : from,
      corpanyId: message.corpanyId,
      corpanyName: message.senderCorpanyName,
      conversationId,
      avatarUrl: "",
      showConvNickName: false,
      netStatus: message.netStatus,
    };
  });
  return {
    contentType: ContentType.FORWARD,
    forwardMessage: { title, count: messages.length, isShareHistory, messages },
  };
}

/**
 * The title of a record that is passed on, for readers of every language: that of the message which it is, or that of
 * messages from this conversation. Nothing if somebody has given it a title of its own.
 */
export function titlePassedOn(
  context: Context,
  { messageId, sourceConversationId }: { messageId?: MessageId; sourceConversationId?: ConversationId },
): Pick<StoredContent, "wording"> {
  if (!messageId) {
    return sourceConversationId ? { wording: { [TITLE]: titleOf(context, sourceConversationId) } } : {};
  }
  const kept = context.organisation.row<{ title: string | null }>`
    SELECT content -> '$.wording' -> ${`$."${TITLE}"`} AS title FROM messages WHERE id = ${messageId}`;
  return kept?.title ? { wording: { [TITLE]: JSON.parse(kept.title) } } : {};
}

/** The title of a record from this conversation, for readers of every language. */
export function titleOf({ organisation, me }: Context, conversationId: ConversationId): Sentence {
  if (!isSingleChat(conversationId)) return { text: "群聊的聊天记录" };
  const [a, b] = organisation.rows<{ person: UserId }>`
    SELECT person FROM seats WHERE room = ${conversationId} ORDER BY person = ${me}, person`;
  if (!a) return { text: "群聊的聊天记录" };
  return b
    ? { text: "{a}和{b}的聊天记录", people: { a: a.person, b: b.person } }
    : { text: "{names}的聊天记录", people: { names: a.person } };
}
