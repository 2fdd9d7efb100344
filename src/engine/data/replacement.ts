import { closeSync, openSync, readFileSync, readSync, statSync } from "node:fs";
import { openForReading } from "./database.ts";
import { restoreOwnLog } from "./ownLog.ts";

/** A file counts as complete after so many looks without a change. */
const STEADY_LOOKS = 3;
const HEADER_BYTES = 32;

/**
 * Watches for a copy that somebody puts in the place of a missing organisation's file. The returned function is called
 * regularly. It returns true once for each copy that is complete and belongs to the same organisation.
 */
export function lookForReplacement(file: string, organisation: string): () => boolean {
  let seen = "";
  let looks = 0;
  let isFound = false;
  return () => {
    const state = stateOf(file);
    if (state !== seen) [seen, looks, isFound] = [state, 0, false];
    looks += 1;
    if (state === "" || isFound || looks <= STEADY_LOOKS) return false;
    isFound = isComplete(file) && organisationIn(file) === organisation;
    return isFound;
  };
}

/** SQLite holds a lock on a database as long as somebody has it open. */
export function isOpenAnywhere(file: string): boolean {
  const found = statSync(file, { bigint: true, throwIfNoEntry: false });
  return found !== undefined && readFileSync("/proc/locks", "utf8").includes(`:${found.ino} `);
}

function stateOf(file: string): string {
  const found = statSync(file, { bigint: true, throwIfNoEntry: false });
  if (!found) return "";
  // Clients that work in the copy already change it again and again.
  return isOpenAnywhere(file) ? String(found.ino) : [found.ino, found.size, found.mtimeNs].join();
}

/**
 * A copy that was cut off can be opened, and fails later. So its size is compared with the number of pages that its
 * header names.
 */
function isComplete(file: string): boolean {
  // Then a client has found it whole. Closing it here would end the locks that this process may have on it, and others
  // would take it for unused.
  if (isOpenAnywhere(file)) return true;
  const header = Buffer.alloc(HEADER_BYTES);
  const opened = openSync(file, "r");
  try {
    readSync(opened, header, 0, HEADER_BYTES, 0);
  } finally {
    closeSync(opened);
  }
  const pageBytes = header.readUInt16BE(16);
  const pages = header.readUInt32BE(28);
  return pages > 0 && statSync(file).size >= pages * pageBytes;
}

function organisationIn(file: string): string | undefined {
  restoreOwnLog(file);
  const store = openForReading(file);
  try {
    return store.row<{ id: string }>`SELECT id FROM organisation`?.id;
  } finally {
    store.close();
  }
}
