import {
  closeSync,
  existsSync,
  openSync,
  readdirSync,
  readSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { basename, dirname } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { pathToFileURL } from "node:url";
import { troubleOf } from "../../common/trouble.ts";
import { freePlace, hasContent, ifThere, placeIn } from "../../fileSystem/places.ts";

/**
 * SQLite applies whatever write-ahead log lies beside a database. After a crash that is the log of the file that was
 * there then, and it would destroy a backup that has taken its place. So each transaction leaves a mark in the header
 * of the file: 16 random bits, preceded by those of the transaction before. By them a log knows the file that it
 * continues. The header's field for it is the "application id", which nothing else uses.
 */
type Mark = number;

const OWN_BITS = 0xffff;

/** What the header of a file says about its state. */
interface State {
  mark: Mark;
  /** Increases with each change of the tables, and when somebody makes a copy in which all pages are rearranged. */
  schema: number;
  /** Never fewer than before, except after such a copy. So a log that was set aside cannot fit a file that has grown. */
  pages: number;
}

const PAGES_AT = 28;
const SCHEMA_AT = 40;
const MARK_AT = 68;

const LOG_HEADER_BYTES = 32;
const FRAME_HEADER_BYTES = 24;
const LOOK_AGAIN_AFTER_MS = 100;
const ASIDE = ".aside";

export function markAfter(last: Mark): Mark {
  const own = 1 + Math.floor(Math.random() * OWN_BITS); // files that have no mark yet have 0
  return ((last & OWN_BITS) << 16) | own;
}

const follows = (mark: Mark, last: Mark): boolean => mark >>> 16 === (last & OWN_BITS);

/** Where the database really lies: its log is beside it there, and not beside a link to it. */
export function realPlaceOf(file: string): string {
  return existsSync(file) ? realpathSync(file) : file;
}

/**
 * To be called before a database is opened. Sets a log aside that belongs to another file, and puts it back once that
 * file is in its place again.
 */
export function restoreOwnLog(given: string): void {
  const file = realPlaceOf(given);
  const log = `${file}-wal`;
  // Other clients may remove a log at any moment, or bring it themselves.
  ifThere(() => isForeign(log, file) && setAside(log, file));
  if (hasContent(log) || !hasContent(file)) return;
  const own = logsAside(log).find((aside) => hasContent(aside) && !isForeign(aside, file));
  if (own) ifThere(() => renameSync(own, log));
}

function setAside(log: string, file: string): void {
  const found = statSync(log).ino;
  // Another client may be writing the first lines of it at this moment, or may set it aside itself.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, LOOK_AGAIN_AFTER_MS);
  if (!isForeign(log, file) || statSync(log).ino !== found) return;
  if (hasContent(log)) renameSync(log, freePlace(log + ASIDE));
  else rmSync(log);
  rmSync(`${file}-shm`, { force: true }); // it is only an index of the log
}

function logsAside(log: string): string[] {
  const folder = dirname(log);
  const names = readdirSync(folder).filter((name) => name.startsWith(basename(log)) && name.endsWith(ASIDE));
  return names.map((name) => placeIn(folder, name));
}

function isForeign(log: string, file: string): boolean {
  // A new file is made before its log: this one was left by another, whose clients may still have it open.
  if (existsSync(log) && !existsSync(file)) return true;
  if (!hasContent(log)) return false;
  if (!hasContent(file)) return true; // SQLite would delete the log
  const before = stateOf(file);
  if (before === undefined || continues(log, before)) return false;
  return stateOf(file)?.mark === before.mark; // else a client has just moved a part of the log into the file
}

/** What stands in the file itself, whatever its log says. Undefined for a damaged one, which its log may repair. */
function stateOf(file: string): State | undefined {
  const address = pathToFileURL(file);
  address.searchParams.set("immutable", "1");
  let alone: DatabaseSync | undefined;
  try {
    // Read by SQLite, because closing the file in any other way would end the locks that this process has on it.
    alone = new DatabaseSync(address, { readOnly: true });
    const read = (name: string) => Number(alone?.prepare(`PRAGMA ${name}`).get()?.[name]);
    return { mark: read("application_id"), schema: read("schema_version"), pages: read("page_count") };
  } catch (error) {
    if (troubleOf(error) === "damaged") return undefined;
    throw error;
  } finally {
    alone?.close();
  }
}

/**
 * Whether the file is as it was before this log, or already has a part of it. A log without marks was written by an
 * older client, and counts as the file's own.
 */
function continues(log: string, last: State): boolean {
  let isFirst = true;
  for (const { mark, schema, pages } of statesIn(log)) {
    if (mark === last.mark && schema === last.schema) return true;
    const isLater = schema === last.schema ? pages >= last.pages : schema > last.schema;
    if (isFirst && (mark === last.mark || follows(mark, last.mark)) && isLater) return true;
    isFirst = false;
  }
  return isFirst;
}

/**
 * The log is a row of changed pages, the first page of the file with its header among them. Pages that are left from an
 * earlier use of the log do not have the two numbers that stand in the log's header.
 */
function* statesIn(log: string): Generator<State> {
  const opened = openSync(log, "r");
  try {
    const header = Buffer.alloc(LOG_HEADER_BYTES);
    readSync(opened, header, 0, header.length, 0);
    const frameBytes = FRAME_HEADER_BYTES + header.readUInt32BE(8);
    const frame = Buffer.alloc(FRAME_HEADER_BYTES + MARK_AT + 4);
    const isThere = (at: number) =>
      readSync(opened, frame, 0, frame.length, at) === frame.length && frame.compare(header, 16, 24, 8, 16) === 0;
    for (let at = LOG_HEADER_BYTES; isThere(at); at += frameBytes) {
      if (frame.readUInt32BE(0) !== 1) continue;
      const page = frame.subarray(FRAME_HEADER_BYTES);
      yield {
        mark: page.readInt32BE(MARK_AT),
        schema: page.readUInt32BE(SCHEMA_AT),
        pages: page.readUInt32BE(PAGES_AT),
      };
    }
  } finally {
    closeSync(opened);
  }
}
