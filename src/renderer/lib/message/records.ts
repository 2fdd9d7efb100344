import type {
  CollectionRecord,
  FavoriteMessage,
  PageForwardedMessage,
  PageMessage,
  TemplateMessage,
} from "../../../bridge/pageMessage.ts";
import { createTemplateConvChanaged } from "../templateConversation.ts";

/** The key of a message in this client. A message with several files has an entry for each file. */
export function getMsgUniqid(message: Pick<PageMessage, "conversationId" | "messageId" | "fileIndex">): string {
  return `${message.conversationId}:${message.messageId}${message.fileIndex ?? ""}`;
}

export function createTemplateMessage(message: PageMessage): TemplateMessage {
  const { messageId, conversationId, sendTime, serverId, recordType, contentType } = message;
  const { isChecked, isSaasMessage, cabora, sendStatus, sequence, uniqid = getMsgUniqid(message) } = message;
  const chanaged = createTemplateConvChanaged(uniqid);
  return {
    uniqid,
    messageId,
    conversationId,
    sendTime,
    serverId,
    recordType,
    contentType,
    isChecked,
    isSaasMessage,
    cabora,
    sendStatus,
    sequence,
    chanaged,
  };
}

/** Inside forwarded records the content type is called `type`. */
export function formatMsgItem<Item extends PageForwardedMessage>(item: Item): Item {
  return item.type === undefined ? item : { ...item, contentType: item.type };
}

/** The messages of all favourites in one list. Whether they were sent does not matter for a copy. */
export function disposFavoriteMessages(favourites: CollectionRecord[]): FavoriteMessage[] {
  return favourites.flatMap(({ messages, collectionsId, ...favourite }) =>
    messages.map((message) => ({
      ...message,
      sendStatus: "" as const,
      ...favourite,
      collectionId: collectionsId,
      ...(message.forwardMessage && { forwardMessage: withKinds(message.forwardMessage) }),
    })),
  );
}

function withKinds<Record extends { messages: PageForwardedMessage[] }>(record: Record): Record {
  const messages = record.messages.map((item) => ({
    ...item,
    contentType: item.contentType ?? item.type,
    ...(item.forwardMessage && { forwardMessage: withKinds(item.forwardMessage) }),
  }));
  return { ...record, messages };
}
