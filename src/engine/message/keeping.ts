import { setImmediate as otherCalls } from "node:timers/promises";
import type { Favourite, KeptLink, MessageKeepingCommands } from "../../bridge/commands/messageKeeping.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageFields, MessageRecord } from "../../bridge/message.ts";
import { CollectionType, ContentType, MessageFlag } from "../../common/codes/message.ts";
import { withFirstOfRecord } from "../../common/largeRecords.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import { organisationTime } from "../clock.ts";
import type { Context, Handlers } from "../context.ts";
import { roomOf } from "../conversation/rooms.ts";
import { list, number, optional, record, text, truth, Unfit } from "../forms.ts";
import { readableContent } from "./checking.ts";
import { recordOf } from "./combining.ts";
import { nextId } from "./ids.ts";
import { withOwnPaths } from "./ownPaths.ts";
import { messagesById } from "./records.ts";
import { allWordsOf } from "./words.ts";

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
const HITS_AT_ONCE = 100;

export const keeping: Handlers<MessageKeepingCommands> = {
  "conversation/collectMessages": (asked, context) => {
    if (asked.isWeb) return keep(context, [linkMessage(context, asked)]);
    const messages = messagesById(context, context.me, asked.messageIds).filter(
      ({ contentType, flag, sendStatus }) =>
        contentType < 1000 && !(flag & MessageFlag.kIsRevoke) && ["", "sendOk"].includes(sendStatus),
    );
    if (messages.length === 0) throw new Refusal(FAILED, i18n.t("消息不存在"));
    // Voice messages cannot be played in a record, so each is kept on its own.
    const joined = asked.isCombinMessage ? messages.filter(({ isCombinedableMessage }) => isCombinedableMessage) : [];
    if (joined.length < 2) return keep(context, messages);
    keep(context, [
      ...messages.filter((message) => !joined.includes(message)),
      recordMessage(context, joined, asked.combinMessageTitle),
    ]);
  },

  "conversation/fetchCollections": ({ time, filter_type = [] }, { organisation, me }) => {
    const types = JSON.stringify(filter_type);
    // The next page continues at the next second, so this one contains all favourites of its last second.
    const stored = organisation.rows<StoredFavourite>`
      WITH wanted AS (
        SELECT * FROM favourites WHERE owner = ${me} AND (${time} = 0 OR time < ${time})
          AND (${types} = '[]' OR type IN (SELECT value FROM json_each(${types})))
      )
      SELECT id, type, time, conversation_name AS conversationName, messages FROM wanted
      WHERE time >= coalesce((SELECT time FROM wanted ORDER BY time DESC LIMIT 1 OFFSET ${PAGE - 1}), 0)
      ORDER BY time DESC, id DESC`;
    return { collections: stored.map(favouriteOf) };
  },

  // In parts, so that other commands need not wait for thousands of hits.
  "conversation/searchCollections": async ({ keyWords, filter_type = [] }, { organisation, me }) => {
    const types = JSON.stringify(filter_type);
    const hits = organisation.rows<{ id: number }>`
      SELECT id FROM favourites
      WHERE owner = ${me} AND instr(caseless(words), caseless(${keyWords.trim()}))
        AND (${types} = '[]' OR type IN (SELECT value FROM json_each(${types})))
      ORDER BY time DESC, id DESC`;
    const collections: Favourite[] = [];
    for (let from = 0; from < hits.length; from += HITS_AT_ONCE) {
      if (from > 0) await otherCalls();
      const part = JSON.stringify(hits.slice(from, from + HITS_AT_ONCE).map(({ id }) => id));
      const stored = organisation.rows<StoredFavourite>`
        SELECT favourites.id, favourites.type, time, conversation_name AS conversationName, messages
        FROM json_each(${part}) AS hit CROSS JOIN favourites ON favourites.id = hit.value ORDER BY hit.key`;
      collections.push(...stored.map(favouriteOf));
    }
    return { collections };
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

function favouriteOf({ id, type, time, conversationName, messages }: StoredFavourite): Favourite {
  const collectionsId = String(id);
  return {
    collectionsId,
    conversationName,
    collectionType: type,
    collectionFromType: 0,
    collectionTime: time,
    messages: read(messages).map((message) => briefly(message, collectionsId)),
  };
}

/** Shortens a large record. Pages can load the rest by `collectionId`, even if the message was deleted. */
function briefly(message: MessageRecord, collectionId: string): MessageRecord {
  const brief = withFirstOfRecord(message);
  if (!("forwardMessage" in brief && brief.forwardMessage.leftOut)) return brief;
  const { leftOut } = brief.forwardMessage;
  return { ...brief, forwardMessage: { ...brief.forwardMessage, leftOut: { ...leftOut, collectionId } } };
}

/** Messages that this person may see, or those of one of their favourites if it is named. */
export function messagesIn(context: Context, ids: MessageId[], collectionId?: string): MessageRecord[] {
  const { organisation, me } = context;
  if (!collectionId) return messagesById(context, me, ids);
  const stored = organisation.row<{ messages: string }>`
    SELECT messages FROM favourites WHERE owner = ${me} AND id = CAST(${collectionId} AS INTEGER)`;
  return stored ? read(stored.messages).filter(({ messageId }) => ids.includes(messageId)) : [];
}

const messageFields = record<MessageFields>({
  messageId: text<MessageId>(),
  serverId: text(),
  conversationId: text<ConversationId>(),
  flag: number,
  sender: text<UserId>(),
  senderType: number,
  senderName: text(),
  senderCorpanyId: text(),
  senderCorpanyName: text(),
  corpanyId: text(),
  sendTime: number,
  receivedTime: number,
  // Sending and reading receipts do not apply to a copy.
  sendStatus: () => "",
  hasRead: () => 1,
  readCount: number,
  unreadCount: number,
  netStatus: number,
  isForwardableMessage: truth,
  isCombinedableMessage: truth,
  isSaasMessage: truth,
  revokeTime: optional(number),
  msgErrorCode: number,
  clientId: text(),
  sequence: number,
  serviceId: text(),
  isContainSensitiveWords: truth,
  checkFileResultType: () => undefined,
  checkFileResultInfo: () => undefined,
  checkFileResultDetail: () => undefined,
});

/** Reads a stored favourite. Other programs may have written it, so it is checked. */
function read(stored: string): MessageRecord[] {
  try {
    return list((one) => ({ ...messageFields(one), ...withOwnPaths(readableContent(one)) }) as MessageRecord)(
      JSON.parse(stored),
    );
  } catch (error) {
    if (!(error instanceof Unfit || error instanceof SyntaxError)) throw error;
    return [{ ...messageFields({}), contentType: ContentType.UNREADABLE }];
  }
}

/** Adds each message as a favourite, the first one on top. One that exists already moves to the top. */
function keep({ organisation, me }: Context, messages: readonly MessageRecord[]): void {
  const rooms = JSON.stringify(messages.map(({ conversationId }) => roomOf(conversationId, me)));
  if (organisation.row`SELECT 1 FROM rooms WHERE outside <> 'none' AND id IN (SELECT value FROM json_each(${rooms}))`) {
    throw new Refusal(FAILED, i18n.t("暂不支持外部聊天消息收藏"));
  }
  organisation.commit((change) => {
    for (const message of messages.toReversed()) {
      const room = roomOf(message.conversationId, me);
      const { name } = change.row<{ name: string }>`
        SELECT name FROM visible_rooms WHERE viewer = ${me} AND id = ${room}` ?? { name: "" };
      const words = [name, message.senderName, allWordsOf(change, room, message)].join("\n");
      const [type, time] = [typeOf(message), organisationTime(change)];
      // Several pages of one message can be favourites, so their address counts too.
      const url = message.contentType === ContentType.LINK ? message.url : null;
      const known = change.row<{ id: number }>`
        SELECT id FROM favourites WHERE owner = ${me} AND type = ${type} AND json_valid(messages)
          AND messages ->> '$[0].messageId' = ${message.messageId}
          AND (${url} IS NULL OR messages ->> '$[0].url' = ${url})`;
      change.run`
        INSERT OR REPLACE INTO favourites (id, owner, type, time, conversation_name, messages, words)
        VALUES (${known?.id ?? null}, ${me}, ${type}, ${time}, ${name}, ${JSON.stringify([message])}, ${words})`;
    }
  });
}

function typeOf({ contentType }: MessageRecord): CollectionType {
  switch (contentType) {
    case ContentType.IMAGE:
    case ContentType.CONTENT_IMAGEE:
    case ContentType.CONTENT_IMAGE_CDN:
    case ContentType.MV_IMAGE:
      return CollectionType.kCollectionImage;
    case ContentType.VOICE:
      return CollectionType.kCollectionVoice;
    case ContentType.VIDEO:
      return CollectionType.kCollectionVideo;
    case ContentType.FILE:
    case ContentType.CONTENT_FLODER:
      return CollectionType.kCollectionFile;
    case ContentType.FORWARD:
    case ContentType.MVFORWARD:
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

/** Makes a message of a web page that is added to the favourites, as if it had been sent as a link. */
function linkMessage(context: Context, asked: KeptLink): MessageRecord {
  const { title, webUrl, imageUrl = "", description = "", messageIds = [], messageId = messageIds[0] } = asked;
  const [found] = messageId ? messagesById(context, context.me, [messageId]) : [];
  const { conversationId, senderUserId } = asked;
  const sender =
    senderUserId &&
    context.organisation.row<{ sender: UserId; senderName: string }>`
    SELECT id AS sender, name AS senderName FROM people WHERE id = ${String(senderUserId)}`;
  return {
    ...(found ? messageFields(found) : ownMessage(context, { messageId: "0" as MessageId, conversationId, ...sender })),
    contentType: ContentType.LINK,
    title,
    description,
    url: webUrl,
    previewImageUrl: imageUrl,
    isForwardableMessage: true,
    isCombinedableMessage: true,
  };
}

/** Combines several messages into one record for a favourite. */
function recordMessage(context: Context, messages: readonly MessageRecord[], names?: string): MessageRecord {
  const [{ conversationId }] = messages as [MessageRecord];
  const messageId = nextId(context.organisation);
  return {
    ...ownMessage(context, { messageId, serverId: messageId, conversationId }),
    ...recordOf(context, messages, { names }),
  };
}

function ownMessage({ organisation, me }: Context, given: Partial<MessageFields>): MessageFields {
  const { name } = organisation.row<{ name: string }>`SELECT name FROM people WHERE id = ${me}`!;
  const now = organisationTime(organisation);
  const moment = { sendTime: now, receivedTime: now };
  return messageFields({
    ...moment,
    sender: me,
    senderName: name,
    isForwardableMessage: true,
    isCombinedableMessage: true,
    ...given,
  });
}
