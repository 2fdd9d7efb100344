import type { ConversationId } from "../../bridge/ids.ts";
import type { ForwardContent, ForwardedMessage, MessageContent, MessageRecord } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import type { Context } from "../context.ts";
import { isSingleChat } from "../conversation/rooms.ts";

/** What its kind adds to a message, and its network. Where the sender's own file lies is nobody else's business. */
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
  /** What the messages are from. Without it whoever has talked there, or that it was a group. */
  names?: string;
  isShareHistory?: boolean;
  /** Another name for whoever has written it. */
  nameGiven?: (message: MessageRecord) => string;
}

/** Several messages as one. */
export function recordOf(context: Context, sources: readonly MessageRecord[], heading: Heading = {}): ForwardContent {
  const { conversationId } = sources[0]!;
  const { names = peopleIn(context, conversationId), isShareHistory = false, nameGiven } = heading;
  const title = names ? i18n.t("{names}的聊天记录", { names }) : i18n.t("群聊的聊天记录");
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

/** Of a single chat. */
function peopleIn({ organisation, me }: Context, conversationId: ConversationId): string {
  if (!isSingleChat(conversationId)) return "";
  const names = organisation.rows<{ name: string }>`
    SELECT name FROM seats JOIN people ON id = person WHERE room = ${conversationId} ORDER BY person = ${me}, person`;
  return names.map(({ name }) => name).join("和");
}
