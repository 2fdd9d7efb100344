import type { CollectionType } from "../../common/codes/message.ts";
import type { ConversationId, MessageId, UserId } from "../ids.ts";
import type { MessageRecord } from "../message.ts";
import type { CollectionRecord } from "../pageMessage.ts";

/** Favourites: copies that are kept when the messages are deleted. */
export interface MessageKeepingCommands {
  "conversation/collectMessages": { args: KeptMessages | KeptLink; data: void };
  /** Favourites that are older than `time`. 0 gives the first page, and an empty page is the end. */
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
  /** Keeps all messages as one favourite. */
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
