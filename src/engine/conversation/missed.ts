import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { Reader, Writer } from "../data/database.ts";
import type { RoomId } from "./rooms.ts";

/**
 * What somebody has passed over: they have seen newer messages, but never these. Without it `read_to` says everything.
 * Of a conversation it is one stretch at most, because people are led to its beginning and read on from there.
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

/** After a look at the first missed message and a jump to the newest, only mentions and receipts are still missed. */
export function skipMissed(change: Writer, { room, me }: Place): boolean {
  return change.row`DELETE FROM missed WHERE person = ${me} AND room = ${room} RETURNING room` !== undefined;
}

/** Notes that somebody has had these messages in sight. Answers whether that changes anything for them. */
export function noteSeen(change: Writer, place: Place, ids: readonly MessageId[]): boolean {
  const { room, me } = place;
  const seen = change.rows<{ number: number }>`
    SELECT number FROM messages JOIN seats ON seats.person = ${me} AND seats.room = messages.room
    WHERE id IN (SELECT value FROM json_each(${JSON.stringify(ids)})) AND messages.room = ${room}
      AND number > after AND number <= seats.until ORDER BY number`.map(({ number }) => number);
  const newest = seen.at(-1);
  if (newest === undefined) return false;
  const { readTo, marksSeenTo } = change.row<{ readTo: number; marksSeenTo: number }>`
    SELECT read_to AS readTo, max(read_to, marks_seen_to) AS marksSeenTo FROM seats
    WHERE person = ${me} AND room = ${room}`!;
  const known = change.row<Stretch>`SELECT first, until FROM missed WHERE person = ${me} AND room = ${room}`;
  const isNews = newest > readTo;
  const left = shortened(change, place, isNews ? lengthened(change, place, known, readTo, seen) : known, seen);
  if (left) {
    change.run`
      INSERT INTO missed (person, room, first, until) VALUES (${me}, ${room}, ${left.first}, ${left.until})
      ON CONFLICT DO UPDATE SET first = excluded.first, until = excluded.until`;
  } else if (known) {
    skipMissed(change, place);
  }
  if (newest > marksSeenTo) keepMentionsAndReceipts(change, place, marksSeenTo, newest);
  const answered = change.rows`
    DELETE FROM missed_calls WHERE person = ${me} AND room = ${room}
      AND message IN (SELECT value FROM json_each(${JSON.stringify(seen)})) RETURNING message`;
  const isNewest = change.row`
    UPDATE seats SET read_to = max(read_to, ${newest}), marks_seen_to = max(marks_seen_to, ${newest})
    WHERE person = ${me} AND room = ${room} AND min(read_to, marks_seen_to) < ${newest} RETURNING room`;
  return isNewest !== undefined || answered.length > 0 || left?.first !== known?.first || left?.until !== known?.until;
}

/** Adds what has come after the newest seen message, and lies before those that are seen now. */
function lengthened(
  change: Reader,
  place: Place,
  known: Stretch | undefined,
  readTo: number,
  seen: readonly number[],
): Stretch | undefined {
  const until = seen.find((number) => number > readTo)!;
  const first = nextCounted(change, place, readTo + 1, until);
  return first === undefined ? known : { first: known?.first ?? first, until };
}

/** Takes away what was seen at either end: people read on from the beginning, or scroll up from the newest. */
function shortened(
  change: Reader,
  place: Place,
  stretch: Stretch | undefined,
  seen: readonly number[],
): Stretch | undefined {
  if (!stretch) return undefined;
  const known = new Set(seen);
  let { until } = stretch;
  let first = nextCounted(change, place, stretch.first, until);
  while (first !== undefined && known.has(first)) first = nextCounted(change, place, first + 1, until);
  if (first === undefined) return undefined;
  for (let last = lastCounted(change, place, until); last && known.has(last); last = lastCounted(change, place, until))
    until = last;
  return { first, until };
}

/** The first message from `from` on, and before `until`, that counts as new for this person. */
function nextCounted(change: Reader, { room, me }: Place, from: number, until: number): number | undefined {
  return change.row<{ number: number }>`
    SELECT number FROM messages WHERE room = ${room} AND number >= ${from} AND number < ${until}
      AND sender <> ${me} AND counts
      AND NOT EXISTS (SELECT 1 FROM marks WHERE message = number AND person = ${me} AND (is_deleted OR is_heard))
    ORDER BY number LIMIT 1`?.number;
}

function lastCounted(change: Reader, { room, me }: Place, until: number): number | undefined {
  return change.row<{ number: number }>`
    SELECT number FROM messages WHERE room = ${room} AND number < ${until} AND sender <> ${me} AND counts
      AND NOT EXISTS (SELECT 1 FROM marks WHERE message = number AND person = ${me} AND (is_deleted OR is_heard))
    ORDER BY number DESC LIMIT 1`?.number;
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
