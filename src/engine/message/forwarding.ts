import type { Forwarding, MessageCommands } from "../../bridge/commands/message.ts";
import type { MessageId } from "../../bridge/ids.ts";
import type { ForwardedMessage, MessageContent, MessageFields, MessageRecord } from "../../bridge/message.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { isSingleChat } from "../conversation/rooms.ts";
import { messagesById } from "./records.ts";
import { send } from "./sending.ts";

export const forwarding: Handlers<Pick<MessageCommands, "message/forwardMessage">> = {
  "message/forwardMessage": (asked, context) => {
    const { organisation, me } = context;
    const sources = messagesById(organisation, me, idsIn(asked)).filter(
      ({ flag, isForwardableMessage }) => isForwardableMessage && !(flag & MessageFlag.kIsRevoke),
    );
    if (sources.length === 0) throw new Refusal(FAILED, i18n.t("消息不存在"));
    const contents =
      asked.isCombinedAsSingleMessage || asked.isShareHistory
        ? [recordOf(context, sources, asked.isShareHistory === true)]
        : sources.map(contentIn);
    const ids = contents.map((content) => send(context, asked.targetConversationId, content));
    return { messages: messagesById(organisation, me, ids) };
  },
};

function idsIn(asked: Forwarding): MessageId[] {
  return "messageSenderNameDictionary" in asked
    ? asked.messageSenderNameDictionary.map(({ messageId }) => messageId)
    : [asked.messageId];
}

const FIELDS: Record<keyof MessageFields, true> = {
  messageId: true,
  serverId: true,
  conversationId: true,
  flag: true,
  sender: true,
  senderType: true,
  senderName: true,
  senderCorpanyId: true,
  senderCorpanyName: true,
  corpanyId: true,
  sendTime: true,
  receivedTime: true,
  sendStatus: true,
  hasRead: true,
  readCount: true,
  unreadCount: true,
  netStatus: true,
  isForwardableMessage: true,
  isCombinedableMessage: true,
  isSaasMessage: true,
  revokeTime: true,
  msgErrorCode: true,
  clientId: true,
  sequence: true,
  serviceId: true,
  isContainSensitiveWords: true,
};

/** What its kind adds to a message. */
function contentIn(message: MessageRecord): MessageContent {
  const own = Object.entries(message).filter(([name]) => !Object.hasOwn(FIELDS, name));
  return Object.fromEntries(own) as unknown as MessageContent;
}

function recordOf({ organisation, me }: Context, sources: MessageRecord[], isShareHistory: boolean): MessageContent {
  const { conversationId } = sources[0]!;
  const names = organisation.rows<{ name: string }>`
    SELECT name FROM seats JOIN people ON id = person WHERE room = ${conversationId} ORDER BY person = ${me}, person`;
  const title = isSingleChat(conversationId)
    ? i18n.t("{names}的聊天记录", { names: names.map(({ name }) => name).join("和") })
    : i18n.t("群聊的聊天记录");
  const messages = sources.map((message): ForwardedMessage => {
    const { contentType, ...fields } = contentIn(message);
    return {
      ...fields,
      type: contentType,
      time: message.sendTime,
      sender: message.sender,
      uin: message.sender,
      saasUin: "",
      from: message.senderName,
      name: "name" in message ? message.name : message.senderName,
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
