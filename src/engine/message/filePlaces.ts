import { existsSync, type FSWatcher, type Stats, statSync, watch } from "node:fs";
import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as rest } from "node:timers/promises";
import type { UserId } from "../../bridge/ids.ts";
import type { Context } from "../context.ts";
import type { Installation } from "../data/installation.ts";
import type { TimedWork } from "../timekeeping.ts";

/*
 * Where people have the files of messages on this machine: what they have downloaded, and the originals of what they have
 * sent. They go on working with these files, move them and give their names to others.
 *
 * Most programs save by putting a new file in the place of the old one, which is empty for a moment at most. So whatever
 * lies there is the file with its changes, until the client puts another one there or finds the place left empty. After
 * that only the same file counts.
 */

/** Changes when somebody edits or replaces the file. */
export const stateOf = ({ size, mtimeMs }: Stats): string => `${size} ${mtimeMs}`;

/** Tells a file from another one that has taken its name. */
const identityOf = ({ ino, birthtimeMs }: Stats): string => `${ino} ${birthtimeMs}`;

/** Notes the place of a file for one person, and takes it from files that lay there before. */
export function keepPlace(
  { installation }: Pick<Context, "installation">,
  way: "received" | "sent",
  owner: UserId,
  file: string,
  path: string,
): void {
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found) return;
  const state = stateOf(found);
  installation.transaction(() => {
    if (way === "received") {
      installation.run`DELETE FROM local_files WHERE path = ${path}`;
    } else {
      // Of several versions that were sent, each card opens its own. A received file stays the same document when
      // somebody changes it and sends it back.
      installation.run`
        DELETE FROM local_files WHERE path = ${path} AND state <> ${state}
          AND (path, state) NOT IN (SELECT path, state FROM received_files)`;
    }
    installation.run`
      INSERT OR REPLACE INTO local_files (owner, file, path, state, identity)
      VALUES (${owner}, ${file}, ${path}, ${state}, ${identityOf(found)})`;
  });
  watchFolder(installation, dirname(path));
}

/**
 * The place of this person's file, if it is still there. It may have been edited meanwhile, unless `asSent` asks for what
 * the message has brought.
 */
export function placeOf({ installation, me }: Context, file: string, asSent: boolean): string | undefined {
  const noted = installation.row<{ path: string; state: string; identity: string; wasEmpty: number }>`
    SELECT path, state, identity, was_empty AS wasEmpty FROM local_files WHERE owner = ${me} AND file = ${file}`;
  if (!noted) return undefined;
  const { path, wasEmpty } = noted;
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found) {
    if (!wasEmpty) noteLeftEmpty(installation, [path]);
    return undefined;
  }
  const identity = identityOf(found);
  // Whoever moves to another disk has the same files there, with other identities.
  const isAsSent = noted.state === stateOf(found);
  if (wasEmpty && !isAsSent && noted.identity !== identity) return undefined;
  if (wasEmpty || noted.identity !== identity) {
    installation.run`
      UPDATE local_files SET identity = ${identity}, was_empty = 0 WHERE owner = ${me} AND file = ${file}`;
  }
  return isAsSent || !asSent ? path : undefined;
}

/** Longer than a program takes to save, also on a network disk. */
const SAVED_WITHIN_MS = 2000;

/** Of places that were just empty, notes those that stay so. */
async function noteLeftEmpty(installation: Installation, paths: readonly string[]): Promise<void> {
  await rest(SAVED_WITHIN_MS);
  // A missing folder may lie on a disk that is not connected.
  const empty = paths.filter((path) => !existsSync(path) && existsSync(dirname(path)));
  if (empty.length === 0) return;
  // One statement for all: each would wait for the disk, and somebody may have tidied up thousands of files.
  installation.run`
    UPDATE local_files SET was_empty = 1 WHERE path IN (SELECT value FROM json_each(${JSON.stringify(empty)}))`;
}

const LOOK_EVERY_MS = 10 * 60_000;
let nextLook = 0;
let isLooking = false;

/** Looks for files that were moved or deleted, before others get their names: now and then, and when one has gone. */
export const lookForEmptyPlaces: TimedWork = ({ installation }) => {
  // A network disk that is out of reach may answer hours later, and each look that waits for it holds a thread.
  if (isLooking || performance.now() < nextLook) return;
  isLooking = true;
  nextLook = performance.now() + LOOK_EVERY_MS;
  noteEmptyPlaces(installation)
    .then((folders) => {
      for (const folder of folders) watchFolder(installation, folder);
    })
    .finally(() => {
      isLooking = false;
    });
};

const watched = new Map<string, FSWatcher>();

/** Only for folders that have just been reached: the engine would wait for a network disk that is away. */
function watchFolder(installation: Installation, folder: string): void {
  if (watched.has(folder)) return;
  const hasChanged = (event: string, name: string | null) => {
    const path = `${folder}/${name}`;
    if (event !== "rename" || existsSync(path)) return;
    if (installation.row`SELECT 1 FROM local_files WHERE path = ${path} AND was_empty = 0`) nextLook = 0;
    if (existsSync(folder)) return;
    watched.get(folder)?.close();
    watched.delete(folder);
  };
  try {
    watched.set(
      folder,
      watch(folder, hasChanged).on("error", () => {}),
    );
  } catch {
    // The system allows no more watches, or the folder has gone: then only the regular look is left.
  }
}

/** Answers the folders of all places that are in use. */
export async function noteEmptyPlaces(installation: Installation): Promise<Set<string>> {
  const places = installation.rows<{ path: string }>`SELECT DISTINCT path FROM local_files WHERE was_empty = 0`;
  const empty: string[] = [];
  for (const { path } of places) {
    await stat(path).catch((error: NodeJS.ErrnoException) => error.code === "ENOENT" && empty.push(path));
  }
  await noteLeftEmpty(installation, empty);
  return new Set(places.map(({ path }) => dirname(path)));
}
