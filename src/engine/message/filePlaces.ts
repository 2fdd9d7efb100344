import { type Stats, statSync } from "node:fs";
import type { UserId } from "../../bridge/ids.ts";
import type { Context } from "../context.ts";
import type { StoredFile } from "./files.ts";

/*
 * Where people have the files of messages on this machine: what they have downloaded, and the originals of what they have
 * sent. They go on working with these files, move them and give their names to others, so a path alone proves nothing.
 */

/** Changes when somebody edits or replaces the file. */
export const stateOf = ({ size, mtimeMs }: Stats): string => `${size} ${mtimeMs}`;

/** Stays the same while a file is edited. It changes when another file takes its name. */
const identityOf = ({ ino, birthtimeMs }: Stats): string => `${ino} ${birthtimeMs}`;

/** Notes the place of a file for one person, and takes it from all files that lay there before. */
export function keepPlace({ installation }: Pick<Context, "installation">, owner: UserId, file: string, path: string) {
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found) return;
  installation.transaction(() => {
    installation.run`DELETE FROM local_files WHERE path = ${path} AND state <> ${stateOf(found)}`;
    installation.run`
      INSERT OR REPLACE INTO local_files (owner, file, path, state, identity)
      VALUES (${owner}, ${file}, ${path}, ${stateOf(found)}, ${identityOf(found)})`;
  });
}

/** Earlier versions did not note which file it was. One that has taken its name since was made after the noted change. */
const isAsOld = ({ birthtimeMs }: Stats, state: string): boolean => birthtimeMs <= Number(state.split(" ")[1]);

/**
 * The place of this person's file, if it is still there. It may have been edited meanwhile, unless `asSent` asks for what
 * the message has brought.
 */
export function placeOf({ installation, me }: Context, { id }: StoredFile, asSent: boolean): string | undefined {
  const noted = installation.row<{ path: string; state: string; identity: string }>`
    SELECT path, state, identity FROM local_files WHERE owner = ${me} AND file = ${id}`;
  const found = noted && statSync(noted.path, { throwIfNoEntry: false });
  if (!found) return undefined;
  // Whoever moves to another disk has the same files there, with other identities.
  if (noted.state === stateOf(found)) return noted.path;
  const isSame = noted.identity ? noted.identity === identityOf(found) : isAsOld(found, noted.state);
  return isSame && !asSent ? noted.path : undefined;
}
