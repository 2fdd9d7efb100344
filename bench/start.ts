import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startClient } from "../e2e/app.ts";
import { startBareBrowser } from "../e2e/bareBrowser.ts";
import type { Figure } from "../scripts/bench.ts";
import { median } from "../scripts/statistics.ts";

const ROUNDS = 7;

/**
 * How much longer the client takes to its first paint than the bare browser. Both start with the data of an earlier
 * run.
 */
export default async function start(): Promise<Figure[]> {
  const client: number[] = [];
  const browser: number[] = [];
  const profileDir = mkdtempSync(join(tmpdir(), "kelvo-bare-"));
  let dataDir: string | undefined;
  for (let round = 0; round <= ROUNDS; round++) {
    const clientStart = performance.now();
    const started = await startClient({ dataDir });
    client.push(performance.now() - clientStart);
    await started.quit();
    dataDir = started.dataDir;

    const browserStart = performance.now();
    const bare = await startBareBrowser(profileDir);
    browser.push(performance.now() - browserStart);
    await bare.quit();
  }
  rmSync(profileDir, { recursive: true, force: true });
  return [{ figure: "ratio", value: median(client.slice(1)) / median(browser.slice(1)), unit: "x" }];
}
