import { join } from "node:path";
import { type Database, openDatabase } from "./database.ts";

/** What belongs to this installation, whoever signs in. */
export type Installation = Database;

const versions = [
  `CREATE TABLE key_values (key TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT, WITHOUT ROWID;
   CREATE TABLE heard_events (organisation TEXT PRIMARY KEY, last INTEGER NOT NULL) STRICT, WITHOUT ROWID;`,
  `CREATE TABLE facts (owner TEXT, name TEXT, value TEXT NOT NULL, PRIMARY KEY (owner, name)) STRICT, WITHOUT ROWID;`,
  `CREATE TABLE local_files (file TEXT PRIMARY KEY, path TEXT NOT NULL) STRICT, WITHOUT ROWID;`,
];

export function openInstallation(dataDir: string, synchronous: "NORMAL" | "FULL"): Installation {
  return openDatabase(join(dataDir, "engine.db"), { versions, synchronous });
}
