import { existsSync, type Stats, statSync } from "node:fs";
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

/** Looks now and then for files that were moved or deleted, before others get their names. */
export const lookForEmptyPlaces: TimedWork = ({ installation }) => {
  if (performance.now() < nextLook) return;
  // A network disk that is out of reach may answer hours later, and each look that waits for it holds a thread.
  nextLook = Number.POSITIVE_INFINITY;
  noteEmptyPlaces(installation).finally(() => {
    nextLook = performance.now() + LOOK_EVERY_MS;
  });
};

export async function noteEmptyPlaces(installation: Installation): Promise<void> {
  const places = installation.rows<{ path: string }>`SELECT DISTINCT path FROM local_files WHERE was_empty = 0`;
  const empty: string[] = [];
  for (const { path } of places) {
    await stat(path).catch((error: NodeJS.ErrnoException) => error.code === "ENOENT" && empty.push(path));
  }
  await noteLeftEmpty(installation, empty);
}
