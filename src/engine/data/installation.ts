import { join } from "node:path";
import { troubleOf } from "../../common/trouble.ts";
import { type Database, openDatabase } from "./database.ts";
import { isEmptied, isSound, replaceDamaged } from "./mending.ts";

/** The client's own store on this machine. It does not depend on who signs in. */
export type Installation = Database;

export const versions = [
  `CREATE TABLE key_values (key TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT, WITHOUT ROWID;
   CREATE TABLE heard_events (organisation TEXT PRIMARY KEY, last INTEGER NOT NULL) STRICT, WITHOUT ROWID;`,
  `CREATE TABLE facts (owner TEXT, name TEXT, value TEXT NOT NULL, PRIMARY KEY (owner, name)) STRICT, WITHOUT ROWID;`,
  `CREATE TABLE local_files (file TEXT PRIMARY KEY, path TEXT NOT NULL) STRICT, WITHOUT ROWID;`,
  `CREATE TABLE received_files (
     owner TEXT, path TEXT, state TEXT NOT NULL, PRIMARY KEY (owner, path)
   ) STRICT, WITHOUT ROWID;`,
  // Only a client that was used before has messages whose files are still to be noted.
  `CREATE TABLE outgoing_files (room TEXT, path TEXT, PRIMARY KEY (room, path)) STRICT, WITHOUT ROWID;
   INSERT INTO facts SELECT '', 'hasUnnotedFiles', 'true' WHERE EXISTS (SELECT 1 FROM heard_events);`,
  // Before, a place was kept for everybody, whatever lay there later. Only what is known to be somebody's and unchanged
  // is taken over; the others' cards offer the download again. What nobody has received was sent from here, but it is no
  // longer known to which chat.
  `ALTER TABLE local_files RENAME TO former_files;
   CREATE TABLE local_files (
     owner TEXT, file TEXT, path TEXT NOT NULL, state TEXT NOT NULL, identity TEXT NOT NULL, PRIMARY KEY (owner, file)
   ) STRICT, WITHOUT ROWID;
   INSERT INTO local_files (owner, file, path, state, identity)
     SELECT owner, file, path, state, '' FROM former_files JOIN received_files USING (path)
     GROUP BY path HAVING count(*) = 1;
   INSERT INTO outgoing_files
     SELECT DISTINCT '', path FROM former_files WHERE path NOT IN (SELECT path FROM received_files);
   DROP TABLE former_files;`,
  `ALTER TABLE local_files ADD COLUMN was_empty INTEGER NOT NULL DEFAULT 0;
   INSERT OR IGNORE INTO outgoing_files
     SELECT DISTINCT '', path FROM local_files WHERE path NOT IN (SELECT path FROM received_files);`,
  `CREATE TABLE kept_readings (
     organisation TEXT, person TEXT, reading TEXT, PRIMARY KEY (organisation, person, reading)
   ) STRICT, WITHOUT ROWID;`,
];

const fileIn = (dataDir: string) => join(dataDir, "engine.db");

export function openInstallation(dataDir: string, synchronous: "NORMAL" | "FULL"): Installation {
  return openDatabase(fileIn(dataDir), { versions, synchronous });
}

/**
 * Opens the store, and replaces a damaged one so that the client can start. `damaged` is the path under which that is
 * kept.
 */
export function openMendedInstallation(dataDir: string): { installation: Installation; damaged?: string } {
  const known = openIfSound(dataDir);
  if (known) return { installation: known };
  const make = (file: string) => openDatabase(file, { versions, synchronous: "FULL" }).close();
  const damaged = replaceDamaged(fileIn(dataDir), make);
  return { installation: openInstallation(dataDir, "FULL"), damaged };
}

function openIfSound(dataDir: string): Installation | undefined {
  if (isEmptied(fileIn(dataDir))) return undefined;
  try {
    const installation = openInstallation(dataDir, "FULL");
    if (isSound(installation)) return installation;
    installation.close();
  } catch (error) {
    // A store that is locked, a full disk or a missing permission is no damage.
    if (troubleOf(error) !== "damaged") throw error;
  }
  return undefined;
}
