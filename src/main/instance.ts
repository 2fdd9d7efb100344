import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, watch, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";

export interface Instance {
  /** Called with the last argument of each later start. */
  onSecondStart(listener: (lastArgument: string | undefined) => void): void;
  /** To be told before the client ends: a start from now on waits for the end and becomes the next client. */
  takeNoMoreStarts(): void;
  release(): void;
}

const LOOK_AGAIN_AFTER_MS = 20;
const SQLITE_BUSY = 5;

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
  const lock = new DatabaseSync(file, { timeout: 0 });
  try {
    lock.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE"); // needs no room on the disk, and leaves no file
    return lock;
  } catch (error) {
    lock.close();
    // Any other failure, taken for a running client, would have this start wait for ever.
    if (Reflect.get(Object(error), "errcode") !== SQLITE_BUSY) throw error;
    return undefined;
  }
}

function leave(word: string, lastArgument: string | undefined): void {
  writeFileSync(`${word}.part`, JSON.stringify({ lastArgument }), { mode: 0o600 });
  renameSync(`${word}.part`, word);
}

function instance(lock: DatabaseSync, folder: string): Instance {
  let told: ((lastArgument: string | undefined) => void) | undefined;
  const takeStarts = () => {
    if (!told) return;
    for (const name of readdirSync(folder).filter((name) => name.endsWith(".json"))) {
      const file = join(folder, name);
      const { lastArgument } = JSON.parse(readFileSync(file, "utf8"));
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
