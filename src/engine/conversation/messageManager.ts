import type { PlaceSearch } from "../../bridge/commands/conversation.ts";
import type { MessageId } from "../../bridge/ids.ts";
import type { MessageRecord } from "../../bridge/message.ts";
import { caseless } from "../../common/caseless.ts";
import { shownWords } from "../../common/shownWords.ts";
import type { Context } from "../context.ts";
import { countMessages, findMessages, type Search, trimmed } from "../message/finding.ts";
import { messagesById } from "../message/records.ts";
import { findPeople } from "../profile/search.ts";
import { conversationOf, type RoomId, roomOf } from "./rooms.ts";
import { rowsOfRooms } from "./rows.ts";

type Keyword = NonNullable<PlaceSearch["keywords"]>[number];
/** Whether a word is searched in the names of members, in the name of the group, or in both. */
type PlaceType = "participant" | "groupConversation" | "all";

/** Conversations in an answer. Pages ask for the next ones where their list ends. */
const PLACES_AT_ONCE = 500;
const EVERYBODY = 10_000;

/**
 * Searches conversations and messages. Each result fulfils all conditions. Names of conversations and members count
 * only if no condition is about messages.
 */
export async function searchHistory(asked: PlaceSearch, context: Context) {
  const { organisation, me } = context;
  const { startTime = 0, endTime = 0, conversationIds, olderThan, placesFrom = 0 } = asked;
  const { named, search, isAskedOfMessages, placesOf } = conditionsOf(asked, context);
  const { found: hits, isAll } =
    search.words.length > 0 && placesFrom === 0
      ? await findMessages(context, search, olderThan)
      : { found: new Map<RoomId, MessageId[]>(), isAll: true };

  const places = conversationIds ? [] : [...named, ...placesOf("all")];
  const hasPlaces = !conversationIds && !isAskedOfMessages && (places.length > 0 || startTime > 0);
  const listed = hasPlaces
    ? latest(context, places.length > 0 ? common(places) : undefined, startTime, endTime, placesFrom)
    : [];
  const found = rowsOfRooms(organisation, me, listed.slice(0, PLACES_AT_ONCE));
  const groups = [...hits.values()];
  // One query for all conversations is several times faster than one for each.
  const messages = messagesById(context, me, groups.flat()).map((message) => excerpt(message, search.words));
  const records = new Map(messages.map((message) => [message.messageId, message]));
  return {
    conversations: found.filter(({ appId }) => appId === undefined),
    applicationConversationList: found.filter(({ appId }) => appId !== undefined),
    hasMorePlaces: listed.length > PLACES_AT_ONCE,
    messageConversations: rowsOfRooms(organisation, me, [...hits.keys()]),
    conversationToMessageList: groups.map((ids) => ids.flatMap((id) => records.get(id) ?? [])),
    hasMoreMessages: !isAll,
  };
}

/**
 * A result shows one line, but a forwarded record may contain thousands: only the first one with a search word is kept.
 */
function excerpt(message: MessageRecord, words: readonly string[]): MessageRecord {
  if (!("forwardMessage" in message)) return message;
  const { forwardMessage } = message;
  const wanted = words.map(caseless);
  const hasWord = (text: string) => wanted.some((word) => caseless(text).includes(word));
  const found = forwardMessage.messages.find((one) => [...shownWords(one, () => "")].some(hasWord));
  return { ...message, forwardMessage: { ...forwardMessage, messages: found ? [found] : [] } };
}

export async function countHistory(asked: PlaceSearch, context: Context) {
  const { search } = conditionsOf(asked, context);
  const counts = search.words.length > 0 ? await countMessages(context, search) : new Map<RoomId, number>();
  return { counts: [...counts].map(([room, count]) => ({ conversationId: conversationOf(room), count })) };
}

function conditionsOf(asked: PlaceSearch, context: Context) {
  const { keywords = [], startTime = 0, endTime = 0, conversationIds } = asked;
  const wordsOf = (...types: Keyword["type"][]) =>
    trimmed(keywords.filter(({ type }) => types.includes(type)).flatMap(({ words }) => words));
  const placesOf = (type: PlaceType) => wordsOf(type).map((word) => roomsWith(context, type, word));
  const named = [...placesOf("participant"), ...placesOf("groupConversation")];
  const within = conversationIds ? [conversationIds.map((id) => roomOf(id, context.me)), ...named] : named;
  const search: Search = {
    words: wordsOf("message", "file", "all"),
    isFile: wordsOf("file").length > 0,
    rooms: within.length > 0 ? common(within) : undefined,
    startTime,
    endTime,
  };
  return { named, search, isAskedOfMessages: wordsOf("message", "file").length > 0, placesOf };
}

function common([first = [], ...others]: RoomId[][]): RoomId[] {
  const sets = others.map((rooms) => new Set(rooms));
  return first.filter((room) => sets.every((rooms) => rooms.has(room)));
}

/**
 * Groups without a name are found by the names of their members, which are shown instead. A group that somebody has
 * left and put away is found as long as its messages are there, and by everybody who has taken part in it.
 */
function roomsWith(context: Context, type: PlaceType, word: string): RoomId[] {
  const { organisation, me } = context;
  const people = JSON.stringify(findPeople(context, word, EVERYBODY));
  return organisation.rows<{ room: RoomId }>`
    SELECT own.room FROM seats AS own JOIN visible_rooms AS rooms ON rooms.viewer = own.person AND rooms.id = own.room
    LEFT JOIN apps ON own.room GLOB 'O:*' AND apps.id = CAST(owner AS INTEGER)
    WHERE own.person = ${me} AND (own.is_member OR own.removed_at IS NULL OR EXISTS
        (SELECT 1 FROM findable_messages WHERE viewer = ${me} AND findable_messages.room = own.room))
      AND CASE ${type} WHEN 'all' THEN own.room GLOB '[SRE]:*' OR apps.id IS NOT NULL
        WHEN 'participant' THEN own.room GLOB '[SRE]:*' ELSE own.room GLOB '[RE]:*' END
      AND (${type} <> 'participant'
          AND instr(caseless(coalesce(app_name(apps.id, apps.name) || char(10) || apps.name, rooms.name)), caseless(${word}))
        OR (${type} <> 'groupConversation' OR rooms.name = '')
          AND (EXISTS (SELECT 1 FROM visible_members AS other WHERE other.viewer = ${me} AND other.room = own.room
              AND other.person <> ${me} AND +other.person IN (SELECT value FROM json_each(${people})))
            OR ${type} = 'participant' AND EXISTS (SELECT 1 FROM seats AS former WHERE former.room = own.room
              AND former.after < own.until AND former.person <> ${me}
              AND +former.person IN (SELECT value FROM json_each(${people})))))`.map(({ room }) => room);
}

/**
 * Conversations with messages in this period: people, then groups, then applications, as they are listed, and of each
 * kind the latest first. One more than an answer has, if there are more.
 */
function latest(
  { organisation, me }: Context,
  rooms: readonly RoomId[] | undefined,
  startTime: number,
  endTime: number,
  from: number,
): RoomId[] {
  const among = JSON.stringify(rooms ?? []);
  return organisation.rows<{ room: RoomId }>`
    SELECT room, (SELECT max(number) FROM messages WHERE messages.room = seats.room) AS newest FROM seats
    WHERE person = ${me} AND (${Number(rooms === undefined)} OR room IN (SELECT value FROM json_each(${among})))
      AND (${startTime} = 0 OR EXISTS (SELECT 1 FROM findable_messages WHERE viewer = ${me}
        AND findable_messages.room = seats.room AND time BETWEEN ${startTime} AND ${endTime || Number.MAX_SAFE_INTEGER}))
    ORDER BY room NOT GLOB 'S:*', room NOT GLOB '[RE]:*', newest DESC, room
    LIMIT ${PLACES_AT_ONCE + 1} OFFSET ${from}`.map(({ room }) => room);
}
