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
  /** Called with the last argument of each later start. */
  onSecondStart(listener: (lastArgument: string | undefined) => void): void;
  /** To be told before the client ends: a start from now on waits for the end and becomes the next client. */
  takeNoMoreStarts(): void;
  release(): void;
}

const LOOK_AGAIN_AFTER_MS = 20;

/**
 * Makes this process the one client of its data folder. When another one is, that gets our last argument, and the
 * answer is nothing. The lock is the operating system's own: it goes with its process, however that ends.
 */
export async function claimInstance(dataDir: string, lastArgument: string | undefined): Promise<Instance | undefined> {
  const folder = join(dataDir, "starts");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const word = join(folder, `${process.pid}.json`);
  const claim = () => {
    const lock = takeLock(join(dataDir, "instance.db"));
    if (lock) rmSync(word, { force: true });
    return lock && instance(lock, folder);
  };

  const first = claim();
  if (first) return first;
  leave(word, lastArgument);
  // The other one may be about to end and take no more starts: then this one counts after all.
  while (existsSync(word)) {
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
    lock.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE"); // needs no room on the disk, and leaves no file
    return lock;
  } catch (error) {
    lock?.close();
    const trouble = troubleOf(error);
    // It never holds anything, and the next try can lock it. A new file would part us from another start with this one.
    if (trouble === "damaged") truncateSync(file);
    // Any other failure, taken for a running client, would have this start wait for ever.
    else if (trouble !== "inUse") throw namingFile(file, error);
    return undefined;
  }
}

function leave(word: string, lastArgument: string | undefined): void {
  writeFileSync(`${word}.part`, JSON.stringify({ lastArgument }), { mode: 0o600 });
  renameSync(`${word}.part`, word);
}

/** One that cannot be read still says that somebody has started the client. */
function readWord(file: string): string | undefined {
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
      const lastArgument = readWord(file);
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
