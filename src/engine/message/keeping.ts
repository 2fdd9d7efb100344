import type { Favourite, KeptLink, MessageKeepingCommands } from "../../bridge/commands/messageKeeping.ts";
import type { MessageRecord } from "../../bridge/message.ts";
import { CollectionType, ContentType, MessageFlag } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { roomOf } from "../conversation/rooms.ts";
import { messagesById } from "./records.ts";
import { wordsOf } from "./words.ts";

export const favouriteTable = `
  CREATE TABLE favourites (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    owner TEXT NOT NULL REFERENCES people,
    type INTEGER NOT NULL,
    time INTEGER NOT NULL DEFAULT (unixepoch()),
    conversation_name TEXT NOT NULL,
    messages TEXT NOT NULL,
    words TEXT NOT NULL
  ) STRICT;
  CREATE INDEX favourites_of_person ON favourites (owner, time);`;

const PAGE = 20;

export const keeping: Handlers<MessageKeepingCommands> = {
  "conversation/collectMessages": (asked, context) => {
    if (asked.isWeb) return keep(context, [linkMessage(context, asked)], CollectionType.KCollectionLink);
    const { organisation, me } = context;
    const messages = messagesById(organisation, me, asked.messageIds).filter(
      ({ flag }) => !(flag & MessageFlag.kIsRevoke),
    );
    if (messages.length === 0) throw new Refusal(FAILED, i18n.t("消息不存在"));
    if (asked.isCombinMessage) return keep(context, messages, CollectionType.kCollectionChat, asked.combinMessageTitle);
    for (const message of messages) keep(context, [message], typeOf(message));
  },

  "conversation/fetchCollections": ({ time, filter_type = [] }, { organisation, me }) => {
    const types = JSON.stringify(filter_type);
    // The next page begins with another second: this one ends with all of its last.
    const stored = organisation.rows<StoredFavourite>`
      WITH wanted AS (
        SELECT * FROM favourites WHERE owner = ${me} AND (${time} = 0 OR time < ${time})
          AND (${types} = '[]' OR type IN (SELECT value FROM json_each(${types})))
      )
      SELECT id, type, time, conversation_name AS conversationName, messages FROM wanted
      WHERE time >= coalesce((SELECT time FROM wanted ORDER BY time DESC LIMIT 1 OFFSET ${PAGE - 1}), 0)
      ORDER BY time DESC, id DESC`;
    return { collections: stored.map(recordOf) };
  },

  "conversation/searchCollections": ({ keyWords, filter_type = [] }, { organisation, me }) => {
    const types = JSON.stringify(filter_type);
    const stored = organisation.rows<StoredFavourite>`
      SELECT id, type, time, conversation_name AS conversationName, messages FROM favourites
      WHERE owner = ${me} AND instr(lower(words), ${keyWords.trim().toLowerCase()})
        AND (${types} = '[]' OR type IN (SELECT value FROM json_each(${types})))
      ORDER BY time DESC, id DESC`;
    return { collections: stored.map(recordOf) };
  },

  "conversation/removeCollectedMessage": ({ collectionId }, { organisation, me }) =>
    organisation.commit(
      (change) => change.run`DELETE FROM favourites WHERE owner = ${me} AND id = CAST(${collectionId} AS INTEGER)`,
    ),

  "conversation/closeCollectionsWindow": () => {},
};

interface StoredFavourite {
  id: number;
  type: CollectionType;
  time: number;
  conversationName: string;
  messages: string;
}

function recordOf({ id, type, time, conversationName, messages }: StoredFavourite): Favourite {
  return {
    collectionsId: String(id),
    collectionType: type,
    collectionFromType: 0,
    collectionTime: time,
    conversationName,
    messages: JSON.parse(messages),
  };
}

/** The messages of somebody's own favourite. */
export function keptMessages({ organisation, me }: Context, id: string): MessageRecord[] {
  const stored = organisation.row<{ messages: string }>`
    SELECT messages FROM favourites WHERE owner = ${me} AND id = CAST(${id} AS INTEGER)`;
  return stored ? JSON.parse(stored.messages) : [];
}

function keep(context: Context, messages: MessageRecord[], type: CollectionType, title = ""): void {
  const { organisation, me } = context;
  const room = roomOf(messages[0]!.conversationId, me);
  const name = title || (organisation.row<{ name: string }>`SELECT name FROM rooms WHERE id = ${room}`?.name ?? "");
  const words = [title, ...messages.map((message) => `${message.senderName}\n${wordsOf(message)}`)].join("\n");
  organisation.commit(
    (change) => change.run`
      INSERT INTO favourites (owner, type, conversation_name, messages, words)
      VALUES (${me}, ${type}, ${name}, ${JSON.stringify(messages)}, ${words})`,
  );
}

function typeOf({ contentType }: MessageRecord): CollectionType {
  switch (contentType) {
    case ContentType.IMAGE:
      return CollectionType.kCollectionImage;
    case ContentType.VOICE:
      return CollectionType.kCollectionVoice;
    case ContentType.VIDEO:
      return CollectionType.kCollectionVideo;
    case ContentType.FILE:
    case ContentType.CONTENT_FLODER:
      return CollectionType.kCollectionFile;
    case ContentType.FORWARD:
      return CollectionType.kCollectionChat;
    case ContentType.LOCATION:
      return CollectionType.kCollectionLocation;
    case ContentType.LINK:
      return CollectionType.KCollectionLink;
    case ContentType.EMOTION:
      return CollectionType.kCollectionEmotion;
    default:
      return CollectionType.kCollectionText;
  }
}

/** A page that is kept looks like a link that was sent; the message it was found in says by whom. */
function linkMessage({ organisation, me }: Context, asked: KeptLink): MessageRecord {
  const { title, webUrl, imageUrl = "", description = "", messageIds = [], messageId = messageIds[0] } = asked;
  const [found] = messageId ? messagesById(organisation, me, [messageId]) : [];
  const { name } = organisation.row<{ name: string }>`SELECT name FROM people WHERE id = ${me}`!;
  const now = Math.floor(Date.now() / 1000);
  return {
    messageId: found?.messageId ?? ("0" as MessageRecord["messageId"]),
    serverId: found?.serverId ?? "0",
    conversationId: found?.conversationId ?? asked.conversationId ?? ("" as MessageRecord["conversationId"]),
    flag: 0,
    sender: found?.sender ?? me,
    senderType: found?.senderType ?? 0,
    senderName: found?.senderName ?? name,
    senderCorpanyId: found?.senderCorpanyId ?? "",
    senderCorpanyName: found?.senderCorpanyName ?? "",
    corpanyId: found?.corpanyId ?? "",
    sendTime: found?.sendTime ?? now,
    receivedTime: now,
    sendStatus: "",
    hasRead: 1,
    readCount: 0,
    unreadCount: 0,
    netStatus: 0,
    isForwardableMessage: true,
    isCombinedableMessage: true,
    isSaasMessage: false,
    msgErrorCode: 0,
    clientId: "",
    sequence: 0,
    serviceId: "",
    isContainSensitiveWords: false,
    contentType: ContentType.LINK,
    title,
    description,
    url: webUrl,
    previewImageUrl: imageUrl,
  };
}
