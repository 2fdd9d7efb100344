import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { processesOf, startClient } from "../e2e/app.ts";
import { startBareBrowser } from "../e2e/bareBrowser.ts";
import type { Figure } from "../scripts/bench.ts";

const SETTLED_AFTER_MS = 5000;

/**
 * The memory of the client with one window, compared with the bare browser. Both start with the data of an earlier run.
 */
export default async function memory(): Promise<Figure[]> {
  const earlier = await startClient();
  await earlier.quit();
  const started = await startClient({ dataDir: earlier.dataDir });
  const client = await settledMemory(started.dataDir);
  await started.quit();

  const profileDir = mkdtempSync(join(tmpdir(), "kelvo-bare-"));
  await (await startBareBrowser(profileDir)).quit();
  const bare = await startBareBrowser(profileDir);
  const browser = await settledMemory(profileDir);
  await bare.quit();
  rmSync(profileDir, { recursive: true, force: true });
  return [{ figure: "ratio", value: client / browser, unit: "x" }];
}

/**
 * Memory that several processes share is divided among them. Other running browsers would take a part of it and change
 * the result.
 */
export async function settledMemory(dataDir: string): Promise<number> {
  await sleep(SETTLED_AFTER_MS);
  return processesOf(dataDir).reduce((total, { pid }) => {
    const [, kilobytes] = /^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, "utf8")) ?? [];
    return total + Number(kilobytes);
  }, 0);
}
