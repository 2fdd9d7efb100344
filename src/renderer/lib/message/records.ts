import type {
  CollectionRecord,
  FavoriteMessage,
  PageForwardedMessage,
  PageMessage,
  TemplateMessage,
} from "../../../bridge/pageMessage.ts";
import { createTemplateConvChanaged } from "../templateConversation.ts";

/** The key of a message in this client. One message may hold several files, each with an entry of its own. */
export function getMsgUniqid(message: Pick<PageMessage, "conversationId" | "messageId" | "fileIndex">): string {
  return `${message.conversationId}:${message.messageId}${message.fileIndex ?? ""}`;
}

export function createTemplateMessage(message: PageMessage): TemplateMessage {
  const { messageId, conversationId, sendTime, serverId, recordType, contentType } = message;
  const { isChecked, isSaasMessage, cabora, sendStatus, sequence, uniqid = getMsgUniqid(message) } = message;
  const chanaged = createTemplateConvChanaged(uniqid);
  return {
    ...{ uniqid, messageId, conversationId, sendTime, serverId, recordType, contentType },
    ...{ isChecked, isSaasMessage, cabora, sendStatus, sequence, chanaged },
  };
}

/** Inside forwarded records the kind has another name. */
export function formatMsgItem<Item extends PageForwardedMessage>(item: Item): Item {
  return item.type === undefined ? item : { ...item, contentType: item.type };
}

/** The messages of favourites as one list. They stand for themselves: whether they were ever sent does not matter. */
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
