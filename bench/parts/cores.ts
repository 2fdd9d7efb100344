import { readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { type App, processesOf } from "../../e2e/app.ts";

/** How many of them the kernel counts in a second. */
const TICKS = 100;

/** How many processor cores each client keeps busy meanwhile. */
export async function coresDuring(clients: App[], ms: number): Promise<number[]> {
  const used = () => clients.map(({ dataDir }) => processesOf(dataDir).reduce((sum, { pid }) => sum + ticksOf(pid), 0));
  const before = used();
  await sleep(ms);
  return used().map((ticks, at) => (ticks - before[at]!) / TICKS / (ms / 1000));
}

function ticksOf(pid: number): number {
  const [, , , , , , , , , , , user, system] = readFileSync(`/proc/${pid}/stat`, "utf8")
    .replace(/^.*\) /, "")
    .split(" ");
  return Number(user) + Number(system);
}
