import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, watch, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";

export interface Instance {
  /** Called with the last argument of each later start. */
  onSecondStart(listener: (lastArgument: string | undefined) => void): void;
  release(): void;
}

const TAKEN_WITHIN_MS = 3000;

/**
 * Makes this process the one client of its data folder. When another one is, that gets our last argument, and the
 * answer is nothing. The lock is the operating system's own: it goes with its process, however that ends.
 */
export async function claimInstance(dataDir: string, lastArgument: string | undefined): Promise<Instance | undefined> {
  const handOver = join(dataDir, "starts");
  mkdirSync(handOver, { recursive: true, mode: 0o700 });
  for (;;) {
    const lock = takeLock(join(dataDir, "instance.db"));
    if (lock) return instance(lock, handOver);
    if (await handedOver(handOver, lastArgument)) return undefined;
  }
}

function takeLock(file: string): DatabaseSync | undefined {
  const lock = new DatabaseSync(file, { timeout: 0 });
  try {
    lock.exec("BEGIN EXCLUSIVE");
    return lock;
  } catch {
    lock.close();
    return undefined;
  }
}

async function handedOver(folder: string, lastArgument: string | undefined): Promise<boolean> {
  const file = join(folder, `${process.pid}.json`);
  writeFileSync(`${file}.part`, JSON.stringify({ lastArgument }), { mode: 0o600 });
  renameSync(`${file}.part`, file);
  for (let waited = 0; waited < TAKEN_WITHIN_MS; waited += 20) {
    if (!existsSync(file)) return true;
    await sleep(20);
  }
  rmSync(file, { force: true }); // the other one was just ending: this start counts after all
  return false;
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
    release: () => {
      watcher.close();
      lock.close();
    },
  };
}
