import { readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { type App, processesOf } from "../../e2e/app.ts";

/** The number of clock ticks in a second, the unit in which the kernel counts processor time. */
const TICKS = 100;

/** The average number of processor cores that each client uses during this time. */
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
