import type { CollectionType } from "../../common/codes/message.ts";
import type { ConversationId, MessageId, UserId } from "../ids.ts";
import type { MessageRecord } from "../message.ts";
import type { CollectionRecord } from "../pageMessage.ts";

/** Messages that somebody keeps for themselves, whatever becomes of them where they were said. */
export interface MessageKeepingCommands {
  "conversation/collectMessages": { args: KeptMessages | KeptLink; data: void };
  /** Those older than `time`; 0 is the first page, and an empty one ends the list. */
  "conversation/fetchCollections": {
    args: { time: number; filter_type?: CollectionType[] };
    data: { collections: Favourite[] };
  };
  "conversation/searchCollections": {
    args: { keyWords: string; filter_type?: CollectionType[] };
    data: { collections: Favourite[] };
  };
  "conversation/removeCollectedMessage": { args: { collectionId: string }; data: void };
  "conversation/closeCollectionsWindow": { args: void | object; data: void };
}

export interface Favourite extends Omit<CollectionRecord, "messages"> {
  messages: MessageRecord[];
}

export interface KeptMessages {
  isWeb?: undefined;
  messageIds: MessageId[];
  senderUserId?: UserId | number;
  /** All in one. */
  isCombinMessage?: true;
  combinMessageTitle?: string;
}

export interface KeptLink {
  isWeb: true;
  title: string;
  webUrl: string;
  imageUrl?: string;
  description?: string;
  messageIds?: MessageId[];
  messageId?: MessageId;
  senderUserId?: UserId | number;
  conversationId?: ConversationId;
}
