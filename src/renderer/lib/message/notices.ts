import type { ConversationId, MessageId, UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { ContentType } from "../../../common/codes/message.ts";

/** The engine's ids have 64 bits, so these are greater than all of them. */
const FIRST_ID = 2n ** 64n;
let count = 0n;

interface Notice {
  conversationId: ConversationId;
  contentType: ContentType;
  controlContent: string;
}

/** A line that only this page shows, as long as the conversation is open. */
export function createLocalMsg({ conversationId, contentType, controlContent }: Notice): PageMessage {
  const now = Date.now() / 1000;
  count += 1n;
  return {
    messageId: String(FIRST_ID + count) as MessageId,
    conversationId,
    contentType,
    controlContent,
    needDelete: 1,
    sendTime: now,
    receivedTime: now,
    serverId: "0",
    flag: 0,
    sender: "0" as UserId,
    senderType: 0,
    senderName: "",
    sendStatus: "",
    hasRead: 1,
    senderCorpanyId: "",
    senderCorpanyName: "",
    corpanyId: "",
    readCount: 0,
    unreadCount: 0,
    netStatus: 0,
    isForwardableMessage: false,
    isCombinedableMessage: false,
    isSaasMessage: false,
    msgErrorCode: 0,
    clientId: "",
    sequence: 0,
    serviceId: "",
    isContainSensitiveWords: false,
  };
}

export const isLocalNotice = ({ messageId }: Pick<PageMessage, "messageId">): boolean => BigInt(messageId) >= FIRST_ID;
