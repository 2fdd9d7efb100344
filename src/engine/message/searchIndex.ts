import { setTimeout as rest } from "node:timers/promises";
import type { UserId } from "../../bridge/ids.ts";
import { caseless, halfWidth } from "../../common/caseless.ts";
import type { RoomId } from "../conversation/rooms.ts";
import type { Reader, Writer } from "../data/database.ts";
import type { Change, Organisation } from "../data/organisation.ts";
import { readable } from "./checking.ts";
import { allWordsOf } from "./words.ts";

/**
 * The full-text index. Chinese has no spaces between words, so every character counts as a word and a search looks for
 * a phrase of characters: it finds any part of a text. Room, sender and kind are in the index too, because filtering
 * afterwards would be slow for common words. Recalled messages are removed from it.
 */
export const searchTables = `
  CREATE VIRTUAL TABLE message_index USING fts5 (
    traits, signs, content = '', contentless_delete = 1, tokenize = "ascii tokenchars ':_@'"
  );
  /** Messages that are older than the index: it takes them in from the newest to the oldest. */
  CREATE TABLE unindexed_messages (below INTEGER NOT NULL) STRICT;
  INSERT INTO unindexed_messages SELECT coalesce(max(number) + 1, 0) FROM messages;

  /** What each person may find. */
  CREATE VIEW findable_messages AS
    SELECT person AS viewer, number, id, messages.room, sender, kind, time, words, content,
      /** What has arrived, of the kinds that lists of files and pictures show. */
      counts AND kind IN (1, 3, 5, 999) AS is_file
    FROM messages JOIN seats ON seats.room = messages.room AND number > after AND number <= until
    WHERE revoked = 0 AND reader IN ('', person)
      AND NOT EXISTS (SELECT 1 FROM marks WHERE message = number AND marks.person = seats.person AND is_deleted);`;

/** Excludes messages that were written while somebody was not in the group. */
export const findableView = `
  DROP VIEW findable_messages;
  CREATE VIEW findable_messages AS
    SELECT person AS viewer, number, id, messages.room, sender, kind, time, words, content,
      counts AND kind IN (1, 3, 5, 999) AS is_file
    FROM messages JOIN seats ON seats.room = messages.room AND number > after AND number <= until
    WHERE revoked = 0 AND reader IN ('', person)
      AND NOT EXISTS (SELECT 1 FROM hidden_messages WHERE message = number AND hidden_messages.person = seats.person);`;

/**
 * Earlier versions indexed too little of cards, records and mentions, and compared only some capital letters correctly.
 * Older clients may go on writing for days, so a trigger notes their messages, and newer clients complete them.
 */
export const renewalTables = `
  CREATE VIEW indexable_messages AS
    SELECT number, room, sender, kind, revoked, words, content,
      kind < 1000 AND (kind NOT IN (0, 1, 2, 3, 5, 9, 999) OR instr(content, '"atUserId"')
        OR words GLOB '*[µßİıŉſ\u0300-\u037eΣςϐ-ϵև\u1e9a\u1e9b\u1f71-\u1fff\uf900-\ufb4e]*') AS has_more_words
    FROM messages;
  CREATE TABLE half_indexed_messages (
    number INTEGER PRIMARY KEY REFERENCES messages ON UPDATE CASCADE ON DELETE CASCADE
  ) STRICT;
  CREATE TRIGGER message_half_indexed AFTER INSERT ON messages BEGIN
    INSERT INTO half_indexed_messages SELECT number FROM indexable_messages WHERE number = new.number AND has_more_words;
  END;
  /** Those that are older have not been looked through yet. */
  CREATE TABLE unrenewed_messages (below INTEGER NOT NULL) STRICT;
  INSERT INTO unrenewed_messages SELECT coalesce(max(number) + 1, 0) FROM messages;

  DROP VIEW findable_messages;
  CREATE VIEW findable_messages AS
    SELECT person AS viewer, number, id, messages.room, sender, kind, time, words, content,
      /** What has arrived, of the kinds that lists of files and pictures show. Online documents travel as links. */
      counts AND (kind IN (1, 3, 5, 221, 999) OR kind = 13 AND instr(content, '"notaro":{')) AS is_file,
      /** Of a file or document. */
      substr(words, 1, instr(words || char(10), char(10)) - 1) AS name
    FROM messages JOIN seats ON seats.room = messages.room AND number > after AND number <= until
    WHERE revoked = 0 AND reader IN ('', person)
      AND NOT EXISTS (SELECT 1 FROM hidden_messages WHERE message = number AND hidden_messages.person = seats.person);`;

/** For a file with many messages this takes too long at a start. There `completeIndex` does it. */
export function addListIndexes(database: Writer): void {
  if (unindexedBelow(database) === 0) makeListIndexes(database);
}

function makeListIndexes(database: Writer): void {
  database.run`CREATE INDEX IF NOT EXISTS messages_by_time ON messages (room, time)`;
  database.run`
    CREATE INDEX IF NOT EXISTS listed_files_of_room ON messages (room, number)
    WHERE kind IN (1, 3, 5, 221, 999) OR kind = 13 AND instr(content, '"notaro":{')`;
  database.run`DROP INDEX IF EXISTS files_of_room`;
}

export interface Indexed {
  number: number;
  room: RoomId;
  sender: string;
  kind: number;
  /** All visible words of the message. */
  words: string;
}

/** Adds a message to the index, or replaces its entry. */
export function addToIndex(change: Writer, { number, room, sender, kind, words }: Indexed): void {
  const traits = [room, fromTrait(sender), kindTrait(kind)].join(" ");
  change.run`INSERT OR REPLACE INTO message_index (rowid, traits, signs) VALUES (${number}, ${traits}, ${signsOf(caseless(words))})`;
  change.run`DELETE FROM half_indexed_messages WHERE number = ${number}`;
}

type Indexable = Indexed & { revoked: number; content: string | null };

function addStoredToIndex(change: Writer, { content, ...message }: Indexable): void {
  if (message.revoked) return;
  const words = content === null ? message.words : allWordsOf(change, message.room, readable(content));
  addToIndex(change, { ...message, words });
}

/** Adds all messages after this one. The index is much faster if nothing else is written in between. */
export function addAllToIndex(change: Writer, after: number): void {
  const messages = change.rows<Indexable>`
    SELECT number, room, sender, kind, words, revoked, iif(has_more_words, content, NULL) AS content
    FROM indexable_messages WHERE number > ${after} ORDER BY number`;
  for (const message of messages) addStoredToIndex(change, message);
}

export function removeFromIndex(change: Writer, number: number): void {
  change.run`DELETE FROM message_index WHERE rowid = ${number}`;
}

const fromTrait = (sender: string) => `from:${sender}`;
const kindTrait = (kind: number) => `kind:${kind}`;

/** Conditions of a search: all of the words, and one value of each list that is not empty. */
export interface Wanted {
  words: readonly string[];
  rooms?: readonly RoomId[];
  otherThan?: readonly RoomId[];
  senders?: readonly UserId[];
  kinds?: readonly number[];
}

/** Only the beginning of a longer text is searched: each character makes the search slower. */
const LONGEST_PHRASE = 200;

const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

/** Earlier versions have indexed wide letters and digits as they were written. */
function phraseFor(word: string): string {
  const forms = new Set([caseless(word), halfWidth(word) === word ? caseless(word) : word.toLowerCase()]);
  return `(${[...forms].map((form) => `signs : ${quoted(signsOf(form))}`).join(" OR ")})`;
}

/** The query in the syntax of the index. */
export function questionFor({ words, rooms = [], otherThan = [], senders = [], kinds = [] }: Wanted): string {
  const oneOf = (traits: readonly string[]) => `traits : (${traits.map(quoted).join(" OR ")})`;
  const conditions = [
    ...[rooms, senders.map(fromTrait), kinds.map(kindTrait)].filter(({ length }) => length > 0).map(oneOf),
    ...words.map((word) => phraseFor(word.slice(0, LONGEST_PHRASE))),
  ].join(" AND ");
  return otherThan.length > 0 ? `(${conditions}) NOT ${oneOf(otherThan)}` : conditions;
}

/** Text as numbers of characters, so that signs such as "%" can be searched like letters. */
function signsOf(text: string): string {
  let signs = "";
  for (const sign of text) signs += `${sign.codePointAt(0)} `;
  return signs;
}

const AT_ONCE = 1000;
const LOOKED_THROUGH_AT_ONCE = 10_000;
const LONGEST_RENEWAL_MS = 30;

/**
 * Completes the index after an update, in short steps between which this client and others can work. A search waits for
 * it, and then there are no pauses.
 */
export async function completeIndex(organisation: Organisation, { isWaitedFor = true } = {}): Promise<void> {
  for (let step = nextStep(organisation); step; step = nextStep(organisation)) {
    const begun = performance.now();
    organisation.commit(step);
    organisation.settle();
    await rest(isWaitedFor ? 0 : 2 * (performance.now() - begun));
  }
}

function nextStep(organisation: Reader): ((change: Change) => void) | undefined {
  if (unindexedBelow(organisation) > 0) return indexSome;
  if (organisation.row`SELECT 1 FROM half_indexed_messages`) return renewSome;
  return unrenewedBelow(organisation) > 0 ? lookThroughSome : undefined;
}

function lookThroughSome(change: Change): void {
  const below = unrenewedBelow(change);
  if (below === 0) return;
  const next = Math.max(0, below - LOOKED_THROUGH_AT_ONCE);
  change.run`
    INSERT OR IGNORE INTO half_indexed_messages (number)
    SELECT number FROM indexable_messages WHERE number >= ${next} AND number < ${below} AND has_more_words AND revoked = 0`;
  if (next === 0) makeListIndexes(change);
  change.run`UPDATE unrenewed_messages SET below = ${next}`;
}

/** The number of messages in a step depends on the time, because one record can be as long as thousands of messages. */
function renewSome(change: Change): void {
  const begun = performance.now();
  const half = change.rows<{ number: number }>`
    SELECT number FROM half_indexed_messages ORDER BY number LIMIT ${AT_ONCE}`;
  for (const { number } of half) {
    const message = change.row<Indexable>`
      SELECT number, room, sender, kind, words, revoked, content FROM indexable_messages WHERE number = ${number}`;
    if (message) addStoredToIndex(change, message);
    change.run`DELETE FROM half_indexed_messages WHERE number = ${number}`;
    if (performance.now() - begun > LONGEST_RENEWAL_MS) return;
  }
}

/** Uses the stored words. Cards and records are completed later. */
function indexSome(change: Change): void {
  const below = unindexedBelow(change); // another client may have done it
  if (below === 0) return;
  const messages = change.rows<Indexed & { revoked: number }>`
    SELECT number, room, sender, kind, words, revoked FROM messages WHERE number < ${below} ORDER BY number DESC LIMIT ${AT_ONCE}`;
  const next = messages.at(-1)?.number ?? 0;
  // The index is faster with ascending numbers.
  for (const message of messages.reverse()) if (!message.revoked) addToIndex(change, message);
  if (next === 0) makeListIndexes(change);
  change.run`UPDATE unindexed_messages SET below = ${next}`;
}

function unindexedBelow(organisation: Reader): number {
  return organisation.row<{ below: number }>`SELECT below FROM unindexed_messages`!.below;
}

function unrenewedBelow(organisation: Reader): number {
  return organisation.row<{ below: number }>`SELECT below FROM unrenewed_messages`!.below;
}
