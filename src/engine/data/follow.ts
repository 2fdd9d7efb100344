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

/** A large file on its way to the organisation changes the log thousands of times a second, and tells nothing. */
const UNDER_A_TRANSFER = { everyMs: 5, atOnce: 20 };
/** The file system may tell of a change a moment before it can be read. */
const LOOK_AGAIN_AFTER_MS = [10, 100];
const CLOCK_MS = { watched: 1000, unwatched: 150 };
const EVENTS_AT_ONCE = 500;
/**
 * For each event heard it waits a millisecond for more: nobody notices that in a talk, and a flood is soon heard in few
 * large pieces. Fewer words tell them, and pages draw only the last of it.
 */
const LONGEST_REST_MS = 200;

/**
 * Hears every event of the organisation once and in order, those that come close together at once. An installation
 * that was away goes on where it stopped, a new one begins with what happens from now on.
 */
export function followEvents(
  organisation: Organisation,
  dataDir: string,
  hear: (events: readonly StoredEvent[]) => void,
): Follower {
  // A connection of its own: the place changes with every event and is not worth a wait for the disk.
  const places = openInstallation(dataDir, "NORMAL");
  const { id, newest } = currentEnd(organisation);
  const place = places.row<{ last: number }>`SELECT last FROM heard_events WHERE organisation = ${id}`;
  // An organisation's file that was put back from a copy may end before the place reached.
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
    keepPlace(); // last: on a full disk it fails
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
    // The machine has no watches left: the clock does it alone.
    return undefined;
  }
}
