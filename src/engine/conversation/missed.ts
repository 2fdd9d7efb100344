import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { Reader, Writer } from "../data/database.ts";
import type { RoomId } from "./rooms.ts";

/**
 * What somebody has passed over: they have seen newer messages, but never these. Without it `read_to` says everything.
 * At first there was one stretch at most of each conversation.
 */
export const missedTables = `
  CREATE TABLE missed (
    person TEXT NOT NULL REFERENCES people,
    room TEXT NOT NULL REFERENCES rooms,
    first INTEGER NOT NULL,
    /** The first message behind it that was seen. */
    until INTEGER NOT NULL,
    PRIMARY KEY (person, room)
  ) STRICT, WITHOUT ROWID;

  /** Messages in it, or skipped from there, that mention the person or want a receipt: each calls until it was seen. */
  CREATE TABLE missed_calls (
    person TEXT NOT NULL REFERENCES people,
    room TEXT NOT NULL REFERENCES rooms,
    message INTEGER NOT NULL REFERENCES messages ON UPDATE CASCADE,
    PRIMARY KEY (person, room, message)
  ) STRICT, WITHOUT ROWID;`;

/**
 * Several stretches of each conversation, the latest at place 0. Older clients know only that place, and write to it as
 * before.
 */
export const missedStretches = `
  CREATE TABLE missed_stretches (
    person TEXT NOT NULL REFERENCES people,
    room TEXT NOT NULL REFERENCES rooms,
    place INTEGER NOT NULL DEFAULT 0,
    first INTEGER NOT NULL,
    /** The first message behind it that was seen. */
    until INTEGER NOT NULL,
    PRIMARY KEY (person, room, place)
  ) STRICT, WITHOUT ROWID;
  INSERT INTO missed_stretches (person, room, first, until) SELECT person, room, first, until FROM missed;
  DROP TABLE missed;
  ALTER TABLE missed_stretches RENAME TO missed;`;

/** Whoever skims a busy group for weeks does not want to go back further. */
const MOST_STRETCHES = 50;

interface Place {
  room: RoomId;
  me: UserId;
}

interface Stretch {
  first: number;
  until: number;
}

/** Forgets what was missed: all of it counts as read. */
export function forgetMissed(change: Writer, rooms: readonly RoomId[], people: readonly UserId[]): void {
  const [inRooms, ofPeople] = [JSON.stringify(rooms), JSON.stringify(people)];
  change.run`
    DELETE FROM missed WHERE person IN (SELECT value FROM json_each(${ofPeople}))
      AND room IN (SELECT value FROM json_each(${inRooms}))`;
  change.run`
    DELETE FROM missed_calls WHERE person IN (SELECT value FROM json_each(${ofPeople}))
      AND room IN (SELECT value FROM json_each(${inRooms}))`;
}

/** Notes that somebody has had these messages in sight. Answers whether that changes anything for them. */
export function noteSeen(change: Writer, place: Place, ids: readonly MessageId[]): boolean {
  const { room, me } = place;
  // In this order, because SQLite would otherwise look through all messages of the room, with each scroll.
  const seen = change.rows<{ number: number; isCounted: number }>`
    SELECT number, sender <> ${me} AND counts AS isCounted
    FROM json_each(${JSON.stringify(ids)}) AS asked CROSS JOIN messages ON messages.id = asked.value
    CROSS JOIN seats ON seats.person = ${me} AND seats.room = messages.room
    WHERE messages.room = ${room} AND number > after AND number <= seats.until ORDER BY number`;
  const newest = seen.at(-1);
  if (!newest) return false;
  const read = seen.filter(({ isCounted }) => isCounted).map(({ number }) => number);
  const isNews = advance(change, place, newest.number, (stretch) => around(read, stretch));
  const answered = change.rows`
    DELETE FROM missed_calls WHERE person = ${me} AND room = ${room}
      AND message IN (SELECT value FROM json_each(${JSON.stringify(seen.map(({ number }) => number))})) RETURNING message`;
  return isNews || answered.length > 0;
}

/** Somebody does not want to read what they have missed up to this message. Mentions and receipts still call. */
export function giveUp(change: Writer, place: Place, id: MessageId): boolean {
  const last = change.row<{ number: number }>`SELECT number FROM messages WHERE id = ${id} AND room = ${place.room}`;
  if (!last) return false;
  const { number } = last;
  return advance(change, place, number, ({ first, until }) => [{ first: Math.max(first, number + 1), until }]);
}

/**
 * Notes how far somebody has come. `left` says what remains of a stretch of messages that they had not seen before.
 * Answers whether that changes anything for them.
 */
function advance(change: Writer, place: Place, newest: number, left: (stretch: Stretch) => Stretch[]): boolean {
  const { room, me } = place;
  const before = change.row<{ readTo: number; marksSeenTo: number }>`
    SELECT read_to AS readTo, max(read_to, marks_seen_to) AS marksSeenTo FROM seats
    WHERE person = ${me} AND room = ${room}`;
  if (!before) return false;
  const known = change.rows<Stretch>`
    SELECT first, until FROM missed WHERE person = ${me} AND room = ${room} ORDER BY first`;
  const passed = newest > before.readTo ? [{ first: before.readTo + 1, until: newest }] : [];
  const missed = [...known, ...passed]
    .flatMap(left)
    .flatMap((stretch) => fromFirstCounted(change, place, stretch))
    .slice(-MOST_STRETCHES);
  const isChanged = JSON.stringify(missed) !== JSON.stringify(known);
  if (isChanged) keep(change, place, missed);
  if (newest > before.marksSeenTo) keepMentionsAndReceipts(change, place, before.marksSeenTo, newest);
  const isNewest = change.row`
    UPDATE seats SET read_to = max(read_to, ${newest}), marks_seen_to = max(marks_seen_to, ${newest})
    WHERE person = ${me} AND room = ${room} AND min(read_to, marks_seen_to) < ${newest} RETURNING room`;
  return isChanged || isNewest !== undefined;
}

function keep(change: Writer, { room, me }: Place, missed: readonly Stretch[]): void {
  change.run`DELETE FROM missed WHERE person = ${me} AND room = ${room}`;
  change.run`
    INSERT INTO missed (person, room, place, first, until)
    SELECT ${me}, ${room}, key, value ->> 'first', value ->> 'until' FROM json_each(${JSON.stringify(missed.toReversed())})`;
}

/** What lies before, between and behind the seen messages. */
function around(seen: readonly number[], { first, until }: Stretch): Stretch[] {
  const inside = seen.filter((number) => number >= first && number < until);
  return [first, ...inside.map((number) => number + 1)].map((from, at) => ({
    first: from,
    until: inside[at] ?? until,
  }));
}

/** Leaves out what does not count as new for this person, such as their own messages. */
function fromFirstCounted(change: Reader, { room, me }: Place, { first, until }: Stretch): Stretch[] {
  const found = change.row<{ number: number }>`
    SELECT number FROM messages WHERE room = ${room} AND number >= ${first} AND number < ${until}
      AND sender <> ${me} AND counts
      AND NOT EXISTS (SELECT 1 FROM marks WHERE message = number AND person = ${me} AND (is_deleted OR is_heard))
    ORDER BY number LIMIT 1`;
  return found ? [{ first: found.number, until }] : [];
}

/** Keeps mentions and wanted receipts of the messages after `from`, up to the newest one that was seen. */
function keepMentionsAndReceipts(change: Writer, { room, me }: Place, from: number, newest: number): void {
  change.run`
    INSERT OR IGNORE INTO missed_calls (person, room, message)
    SELECT ${me}, ${room}, message FROM mentions
      WHERE room = ${room} AND message > ${from} AND message <= ${newest} AND person IN (${me}, '0')
    UNION
    SELECT ${me}, ${room}, number FROM messages
      WHERE room = ${room} AND number > ${from} AND number <= ${newest} AND flag & 16384`;
}
