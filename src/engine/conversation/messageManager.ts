import type { PlaceSearch } from "../../bridge/commands/conversation.ts";
import type { MessageId } from "../../bridge/ids.ts";
import type { Context } from "../context.ts";
import { findMessages, trimmed } from "../message/finding.ts";
import { messagesById } from "../message/records.ts";
import { findPeople } from "../profile/search.ts";
import type { RoomId } from "./rooms.ts";
import { rowsOfRooms } from "./rows.ts";

type Keyword = NonNullable<PlaceSearch["keywords"]>[number];
/** Whether a word is looked for among those who take part, in the name, or in both. */
type PlaceType = "participant" | "groupConversation" | "all";

const MOST_PLACES = 500;
const EVERYBODY = 10_000;

/**
 * All conditions hold for all that is found. A conversation is found by its name or its people as long as nothing is
 * asked of what was said there.
 */
export async function searchHistory({ keywords = [], startTime = 0, endTime = 0 }: PlaceSearch, context: Context) {
  const { organisation, me } = context;
  const wordsOf = (...types: Keyword["type"][]) =>
    trimmed(keywords.filter(({ type }) => types.includes(type)).flatMap(({ words }) => words));
  const placesOf = (type: PlaceType) => wordsOf(type).map((word) => roomsWith(context, type, word));

  const named = [...placesOf("participant"), ...placesOf("groupConversation")];
  const rooms = named.length > 0 ? common(named) : undefined;
  const words = wordsOf("message", "file", "all");
  const isFile = wordsOf("file").length > 0;
  const hits =
    words.length > 0
      ? await findMessages(context, { words, isFile, rooms, startTime, endTime })
      : new Map<RoomId, MessageId[]>();

  const isAskedOfMessages = wordsOf("message", "file").length > 0;
  const places = [...named, ...placesOf("all")];
  const hasPlaces = !isAskedOfMessages && (places.length > 0 || startTime > 0);
  const found = rowsOfRooms(
    organisation,
    me,
    hasPlaces ? latest(context, places.length > 0 ? common(places) : undefined, startTime, endTime) : [],
  );
  const groups = [...hits.values()];
  // Asked for together: one question for each conversation takes several times longer.
  const records = new Map(messagesById(organisation, me, groups.flat()).map((record) => [record.messageId, record]));
  return {
    conversations: found.filter(({ appId }) => appId === undefined),
    applicationConversationList: found.filter(({ appId }) => appId !== undefined),
    messageConversations: rowsOfRooms(organisation, me, [...hits.keys()]),
    conversationToMessageList: groups.map((ids) => ids.flatMap((id) => records.get(id) ?? [])),
  };
}

function common([first = [], ...others]: RoomId[][]): RoomId[] {
  const sets = others.map((rooms) => new Set(rooms));
  return first.filter((room) => sets.every((rooms) => rooms.has(room)));
}

/** A group without a name of its own shows those of its members in place of one. */
function roomsWith(context: Context, type: PlaceType, word: string): RoomId[] {
  const { organisation, me } = context;
  const people = JSON.stringify(findPeople(context, word, EVERYBODY));
  return organisation.rows<{ room: RoomId }>`
    SELECT own.room FROM seats AS own JOIN rooms ON rooms.id = own.room
    LEFT JOIN apps ON own.room GLOB 'O:*' AND apps.id = CAST(owner AS INTEGER)
    WHERE own.person = ${me} AND (own.is_member OR own.removed_at IS NULL)
      AND CASE ${type} WHEN 'all' THEN own.room GLOB '[SRE]:*' OR apps.id IS NOT NULL
        WHEN 'participant' THEN own.room GLOB '[SRE]:*' ELSE own.room GLOB '[RE]:*' END
      AND (${type} <> 'participant' AND instr(caseless(coalesce(apps.name, rooms.name)), caseless(${word}))
        OR (${type} <> 'groupConversation' OR rooms.name = '')
          AND EXISTS (SELECT 1 FROM seats AS other WHERE other.room = own.room AND other.is_member AND other.person <> ${me}
            AND +other.person IN (SELECT value FROM json_each(${people}))))`.map(({ room }) => room);
}

/** Of these conversations, or of all, those in which something was said at that time; the latest first. */
function latest(
  { organisation, me }: Context,
  rooms: readonly RoomId[] | undefined,
  startTime: number,
  endTime: number,
): RoomId[] {
  const among = JSON.stringify(rooms ?? []);
  return organisation.rows<{ room: RoomId }>`
    SELECT room, (SELECT max(number) FROM messages WHERE messages.room = seats.room) AS newest FROM seats
    WHERE person = ${me} AND (${Number(rooms === undefined)} OR room IN (SELECT value FROM json_each(${among})))
      AND (${startTime} = 0 OR EXISTS (SELECT 1 FROM findable_messages WHERE viewer = ${me}
        AND findable_messages.room = seats.room AND time BETWEEN ${startTime} AND ${endTime || Number.MAX_SAFE_INTEGER}))
    ORDER BY newest DESC LIMIT ${MOST_PLACES}`.map(({ room }) => room);
}
