import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { processesOf, startClient } from "../e2e/app.ts";
import { startBareBrowser } from "../e2e/bareBrowser.ts";
import type { Figure } from "../scripts/bench.ts";
import { median } from "../scripts/statistics.ts";

const ROUNDS = 3;
const SETTLED_AFTER_MS = 5000;

/** How much more memory than the bare browser the client takes with one window, all processes together. */
export default async function memory(): Promise<Figure[]> {
  const client: number[] = [];
  const browser: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const started = await startClient();
    client.push(await settledMemory(started.dataDir));
    await started.quit();

    const profileDir = mkdtempSync(join(tmpdir(), "kelvo-bare-"));
    const bare = await startBareBrowser(profileDir);
    browser.push(await settledMemory(profileDir));
    await bare.quit();
    rmSync(profileDir, { recursive: true, force: true });
  }
  return [{ figure: "ratio", value: median(client) / median(browser), unit: "x" }];
}

/** Memory that processes share counts once: each bears its part. */
export async function settledMemory(dataDir: string): Promise<number> {
  await sleep(SETTLED_AFTER_MS);
  return processesOf(dataDir).reduce((total, { pid }) => {
    const [, kilobytes] = /^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, "utf8")) ?? [];
    return total + Number(kilobytes);
  }, 0);
}
