import { type FSWatcher, watch } from "node:fs";
import { paced } from "../../common/paced.ts";
import { type Installation, openInstallation } from "./installation.ts";
import type { Organisation } from "./organisation.ts";

export interface StoredEvent {
  number: number;
  kind: string;
  event: string;
}

export interface Follower {
  start(): void;
  stop(): void;
}

/** While a large file is uploaded, the log changes thousands of times a second without any event. */
const UNDER_A_TRANSFER = { everyMs: 5, atOnce: 20 };
/** The file system may report a change shortly before it can be read. */
const LOOK_AGAIN_AFTER_MS = [10, 100];
const CLOCK_MS = { watched: 1000, unwatched: 150 };
const EVENTS_AT_ONCE = 500;
/**
 * After each reading it waits one millisecond for each event read, at most this long. Nobody notices that in a
 * conversation, and a flood of events is read in a few large parts.
 */
const LONGEST_REST_MS = 200;

/**
 * Passes on every event of the organisation once and in order, several at a time if they come close together. An
 * installation that was off continues where it stopped. A new one begins with the events from now on.
 */
export function followEvents(
  organisation: Organisation,
  dataDir: string,
  hear: (events: readonly StoredEvent[]) => void,
): Follower {
  // This connection does not wait for the disk: the number of the last event is written after every reading.
  const places = openInstallation(dataDir, "NORMAL");
  const { id, newest } = currentEnd(organisation);
  const place = places.row<{ last: number }>`SELECT last FROM heard_events WHERE organisation = ${id}`;
  // If the organisation's file was restored from a backup, its events may end before the last one that was read here.
  let last = Math.min(place?.last ?? newest, newest);
  const keepPlace = () => places.run`INSERT OR REPLACE INTO heard_events VALUES (${id}, ${last})`;
  if (place?.last !== last) keepPlace();

  let following = false;
  let watcher: FSWatcher | undefined;
  let clock: NodeJS.Timeout | undefined;
  let rest: NodeJS.Timeout | undefined;

  const look = () => {
    if (!following || rest) return;
    const events = organisation.rows<StoredEvent>`
      SELECT number, kind, event FROM events WHERE number > ${last} ORDER BY number LIMIT ${EVENTS_AT_ONCE}`;
    const end = events.at(-1);
    if (!end) return;
    hear(events);
    last = end.number;
    if (events.length === EVENTS_AT_ONCE) setImmediate(look);
    else rest = setTimeout(endRest, Math.min(events.length, LONGEST_REST_MS));
    keepPlace(); // at the end, because it fails on a full disk
  };
  const endRest = () => {
    rest = undefined;
    look();
  };

  return {
    start() {
      following = true;
      const looksAgain = LOOK_AGAIN_AFTER_MS.map((delay) => setTimeout(look, delay));
      const changed = () => {
        look();
        for (const timer of looksAgain) timer.refresh();
      };
      watcher = watchFile(`${organisation.file}-wal`, paced(changed, UNDER_A_TRANSFER));
      clock = setInterval(look, watcher ? CLOCK_MS.watched : CLOCK_MS.unwatched);
      look();
    },
    stop() {
      following = false;
      clearInterval(clock);
      watcher?.close();
      places.close();
    },
  };
}

/** Whether this installation has ever heard of an organisation. */
export function hasFollowed(installation: Installation): boolean {
  return installation.row`SELECT 1 FROM heard_events` !== undefined;
}

function currentEnd(organisation: Organisation): { id: string; newest: number } {
  const end = organisation.row<{ id: string; newest: number }>`
    SELECT id, coalesce((SELECT seq FROM sqlite_sequence WHERE name = 'events'), 0) AS newest FROM organisation`;
  if (!end) throw new Error(`${organisation.file} belongs to no organisation`);
  return end;
}

function watchFile(file: string, changed: () => void): FSWatcher | undefined {
  try {
    return watch(file, changed).on("error", () => undefined);
  } catch {
    // The system allows no more file watches: then only the regular look is left.
    return undefined;
  }
}
