import { setImmediate as otherCalls } from "node:timers/promises";
import type { MessageSearch } from "../../bridge/commands/conversation.ts";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageRecord } from "../../bridge/message.ts";
import { ContentType, FileKinds } from "../../common/codes/message.ts";
import type { Context } from "../context.ts";
import { type RoomId, roomOf } from "../conversation/rooms.ts";
import { messagesById } from "./records.ts";
import { completeIndex, questionFor, type Wanted } from "./searchIndex.ts";

const MOST_HITS = 300;
const MOST_IN_A_CONVERSATION = 200;
const COUNTED_AT_ONCE = 5000;
/** Up to so many conversations it is faster to name them in the query than to filter the results. */
const MOST_ROOMS_NAMED = 500;

export const trimmed = (words: readonly string[]) => words.map((word) => word.trim()).filter(Boolean);

/** A search for files finds no pictures: they have no names. */
const FILES = [...FileKinds.uploaded, ...FileKinds.fromDrive, ...FileKinds.videos, ContentType.LINK];

export interface Search extends Pick<Wanted, "words"> {
  /** Search only for files and documents. */
  isFile: boolean;
  /** Search only in these conversations. */
  rooms?: readonly RoomId[];
  startTime: number;
  endTime: number;
}

interface Hit {
  number: number;
  id: MessageId;
  room: RoomId;
}

/** Returns the newest `most` results before a number, without those of some conversations. */
type Read = (before: number, most: number, otherThan?: readonly RoomId[]) => Hit[];

async function searching({ organisation, me }: Context, search: Search): Promise<Read> {
  const { words, isFile, rooms, startTime, endTime } = search;
  await completeIndex(organisation);
  const places =
    rooms ??
    organisation.rows<{ room: RoomId }>`
      SELECT room FROM seats WHERE person = ${me} LIMIT ${MOST_ROOMS_NAMED + 1}`.map(({ room }) => room);
  if (places.length === 0) return () => [];
  const wanted = { words, kinds: isFile ? FILES : [], rooms: places.length <= MOST_ROOMS_NAMED ? places : [] };
  const among = JSON.stringify(places);
  return (before, most, otherThan = []) => organisation.rows<Hit>`
    SELECT number, id, room FROM message_index CROSS JOIN findable_messages ON number = message_index.rowid
    WHERE message_index MATCH ${questionFor({ ...wanted, otherThan })} AND message_index.rowid < ${before}
      AND viewer = ${me} AND time >= ${startTime} AND (${endTime} = 0 OR time <= ${endTime})
      AND (${Number(isFile)} = 0 OR is_file)
      AND (${Number(rooms === undefined)} OR room IN (SELECT value FROM json_each(${among})))
    ORDER BY message_index.rowid DESC LIMIT ${most}`;
}

const NEWEST = Number.MAX_SAFE_INTEGER;

/**
 * Finds the newest messages that contain all words, by conversation, or those older than one of them. The number for
 * one conversation is limited, so that others have room. `isAll` tells that there are no more.
 */
export async function findMessages(context: Context, search: Search, olderThan?: MessageId) {
  const read = await searching(context, search);
  const found = new Map<RoomId, MessageId[]>();
  let before = olderThan
    ? (context.organisation.row<{ number: number }>`SELECT number FROM messages WHERE id = ${olderThan}`?.number ?? 0)
    : NEWEST;
  let missing = MOST_HITS;
  let isAll = true;
  while (missing > 0) {
    const full = [...found].filter(([, ids]) => ids.length === MOST_IN_A_CONVERSATION).map(([room]) => room);
    const hits = read(before, missing, full);
    const isEnd = hits.length < missing;
    isAll = isEnd && full.length === 0;
    for (const { id, room } of hits) {
      const ids = found.get(room) ?? [];
      found.set(room, ids);
      if (ids.length === MOST_IN_A_CONVERSATION) {
        isAll = false;
        continue;
      }
      ids.push(id);
      missing -= 1;
    }
    if (isEnd) break;
    before = hits.at(-1)!.number;
  }
  return { found, isAll };
}

/**
 * Counts the results of each conversation, the one with the newest result first. Other commands are answered in
 * between.
 */
export async function countMessages(context: Context, search: Search): Promise<Map<RoomId, number>> {
  const read = await searching(context, search);
  const counts = new Map<RoomId, number>();
  for (let before = NEWEST; ; ) {
    const hits = read(before, COUNTED_AT_ONCE);
    for (const { room } of hits) counts.set(room, (counts.get(room) ?? 0) + 1);
    if (hits.length < COUNTED_AT_ONCE) return counts;
    before = hits.at(-1)!.number;
    await otherCalls();
  }
}

interface Answer {
  totalSize: number;
  messages: MessageRecord[];
}

export async function searchConversation(asked: MessageSearch, context: Context): Promise<Answer> {
  const { me } = context;
  const { conversationId, startTime, endTime, pageIndex = 1, pageCount } = asked;
  const room = roomOf(conversationId, me);
  const words = trimmed(asked.converKeywords ?? []);
  const senders = asked.senderId ? [String(asked.senderId) as UserId] : [];
  const isNarrowed = words.length > 0 || senders.length > 0;
  if (!isNarrowed && !pageCount) {
    const messages = messagesById(context, me, firstOfEachDay(context, room, startTime, endTime));
    return { totalSize: messages.length, messages };
  }
  const most = pageCount || MOST_IN_A_CONVERSATION;
  const skipped = (pageIndex - 1) * most;
  const { totalSize, ids } = isNarrowed
    ? await hitsIn(context, room, { words, senders, startTime, endTime, skipped, most })
    : saidIn(context, room, { startTime, endTime, skipped, most });
  return { totalSize, messages: messagesById(context, me, pageCount ? ids : ids.reverse()) };
}

interface Page {
  startTime: number;
  endTime: number;
  skipped: number;
  most: number;
}

async function hitsIn(
  { organisation, me }: Context,
  room: RoomId,
  { words, senders, startTime, endTime, skipped, most }: Page & Pick<Wanted, "words" | "senders">,
) {
  await completeIndex(organisation);
  const question = questionFor({ words, senders, rooms: [room] });
  const { totalSize } = organisation.row<{ totalSize: number }>`
    SELECT count(*) AS totalSize FROM message_index CROSS JOIN findable_messages ON number = message_index.rowid
    WHERE message_index MATCH ${question} AND viewer = ${me} AND room = ${room}
      AND time >= ${startTime} AND (${endTime} = 0 OR time <= ${endTime})`!;
  const hits = organisation.rows<{ id: MessageId }>`
    SELECT id FROM message_index CROSS JOIN findable_messages ON number = message_index.rowid
    WHERE message_index MATCH ${question} AND viewer = ${me} AND room = ${room}
      AND time >= ${startTime} AND (${endTime} = 0 OR time <= ${endTime})
    ORDER BY message_index.rowid DESC LIMIT ${most} OFFSET ${skipped}`;
  return { totalSize, ids: hits.map(({ id }) => id) };
}

function saidIn({ organisation, me }: Context, room: RoomId, { startTime, endTime, skipped, most }: Page) {
  const until = endTime || Number.MAX_SAFE_INTEGER;
  const { totalSize } = organisation.row<{ totalSize: number }>`
    SELECT count(*) AS totalSize FROM findable_messages
    WHERE viewer = ${me} AND room = ${room} AND time BETWEEN ${startTime} AND ${until}`!;
  const said = organisation.rows<{ id: MessageId }>`
    SELECT id FROM findable_messages
    WHERE viewer = ${me} AND room = ${room} AND time BETWEEN ${startTime} AND ${until}
    ORDER BY number DESC LIMIT ${most} OFFSET ${skipped}`;
  return { totalSize, ids: said.map(({ id }) => id) };
}

/** The first message of each day, for a calendar that leads to these days. */
function firstOfEachDay({ organisation, me }: Context, room: RoomId, startTime: number, endTime: number): MessageId[] {
  const ids: MessageId[] = [];
  for (let from = startTime; ; ) {
    const first = organisation.row<{ id: MessageId; time: number }>`
      SELECT id, time FROM findable_messages
      WHERE viewer = ${me} AND room = ${room} AND time BETWEEN ${from} AND ${endTime || Number.MAX_SAFE_INTEGER}
      ORDER BY time, number LIMIT 1`;
    if (!first) return ids;
    ids.push(first.id);
    from = Math.max(nextDay(first.time), first.time + 1);
  }
}

/** Calculated by `Date`: days have 23 or 25 hours where clocks change. */
const nextDay = (time: number): number => new Date(time * 1000).setHours(24, 0, 0, 0) / 1000;
