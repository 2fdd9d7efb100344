import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  watch,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";
import { namingFile, troubleOf } from "../common/trouble.ts";

export interface Instance {
  /** The listener is called for each later start with the last argument of that start. */
  onSecondStart(listener: (lastArgument: string | undefined) => void): void;
  /**
   * To be called before the client ends. A client that is started from now on waits for the end and then runs itself.
   */
  takeNoMoreStarts(): void;
  release(): void;
}

const LOOK_AGAIN_AFTER_MS = 20;

/**
 * Makes this process the only client of its data folder. If another one is running, it gets the last argument of this
 * start, and the result is `undefined`. The operating system removes the lock when the process ends, even if it was
 * killed.
 */
export async function claimInstance(dataDir: string, lastArgument: string | undefined): Promise<Instance | undefined> {
  const folder = join(dataDir, "starts");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const message = join(folder, `${process.pid}.json`);
  const claim = () => {
    const lock = takeLock(join(dataDir, "instance.db"));
    if (lock) rmSync(message, { force: true });
    return lock && instance(lock, folder);
  };

  const first = claim();
  if (first) return first;
  leaveMessage(message, lastArgument);
  // The running client may be about to end and no longer read this file. Then this start takes its place.
  while (existsSync(message)) {
    const next = claim();
    if (next) return next;
    await sleep(LOOK_AGAIN_AFTER_MS);
  }
  return undefined;
}

function takeLock(file: string): DatabaseSync | undefined {
  let lock: DatabaseSync | undefined;
  try {
    lock = new DatabaseSync(file, { timeout: 0 });
    // the journal in memory works on a full disk and leaves no file
    lock.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE");
    return lock;
  } catch (error) {
    lock?.close();
    const trouble = troubleOf(error);
    // The lock file has no content, so a damaged one can be emptied. A new file would not do: two starts could each
    // lock a file of their own.
    if (trouble === "damaged") truncateSync(file);
    // Only a lock in use means that a client is running. With any other failure this start would wait for ever.
    else if (trouble !== "inUse") throw namingFile(file, error);
    return undefined;
  }
}

function leaveMessage(message: string, lastArgument: string | undefined): void {
  writeFileSync(`${message}.part`, JSON.stringify({ lastArgument }), { mode: 0o600 });
  renameSync(`${message}.part`, message);
}

/** The argument that another start has left. A file that cannot be read still tells that there was a start. */
function readMessage(file: string): string | undefined {
  try {
    return JSON.parse(readFileSync(file, "utf8")).lastArgument;
  } catch {
    return undefined;
  }
}

function instance(lock: DatabaseSync, folder: string): Instance {
  let told: ((lastArgument: string | undefined) => void) | undefined;
  const takeStarts = () => {
    if (!told) return;
    for (const found of readdirSync(folder, { withFileTypes: true })) {
      if (!found.isFile() || !found.name.endsWith(".json")) continue;
      const file = join(folder, found.name);
      const lastArgument = readMessage(file);
      rmSync(file);
      told(lastArgument);
    }
  };
  const watcher = watch(folder, takeStarts);
  return {
    onSecondStart: (listener) => {
      told = listener;
      takeStarts();
    },
    takeNoMoreStarts: () => watcher.close(),
    release: () => lock.close(),
  };
}
