/** Measures what the client uses at a moment. */
import { readdirSync, readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import type { Page } from "playwright-core";
import x11 from "x11";
import { type App, processesOf } from "../../e2e/app.ts";

export type Sample = Record<string, number>;

const SETTLED_AFTER_MS = 3000;
const IDLE_MS = 5000;
const TICK_MS = 10;

/** The environment with which the host's threads answer questions about their memory. */
export const PROBED = { NODE_OPTIONS: `--expose-gc --import=${import.meta.resolve("./hostProbe.js")}` };
const HOST_THREADS = 3;

/**
 * What the operating system reports, which does not disturb the client. Files of the programs are not counted, because
 * their share depends on which other programs use them.
 */
export async function held(app: App): Promise<Sample> {
  const figures: Sample = {};
  await sleep(SETTLED_AFTER_MS);
  const before = processorSeconds(app);
  await sleep(IDLE_MS);
  const idle = (processorSeconds(app) - before) / (IDLE_MS / 1000);
  for (const { pid, command } of processesOf(app.dataDir)) {
    const role = pid === app.pid ? "host" : command.includes("--type=renderer") ? "pages" : "browser";
    add(figures, {
      "private-mb": megabytesOf(pid, "Pss_Anon"),
      [`${role}-mb`]: megabytesOf(pid, "Pss_Anon"),
      [`${role}-handles`]: handlesOf(pid),
      // This is mostly the pixels of pictures that were shown in the last minutes.
      "shared-mb": megabytesOf(pid, "Pss_Shmem"),
      processes: 1,
    });
  }
  return add(figures, { "x-windows": await windowCount(), "idle-cpu-percent": idle * 100 });
}

/** What remains after a forced garbage collection. For some time after that, `held` is lower than usual. */
export async function kept(app: App): Promise<Sample> {
  const figures = add({}, { "kept-host-mb": await keptByHost(app) });
  for (const page of app.pages()) {
    const ofPage = await keptBy(page).catch(() => ({})); // the window may be closing
    for (const [name, value] of Object.entries<number>(ofPage))
      add(figures, { [`kept-${page === app.mainPage() ? "main" : "other"}-${name}`]: value });
  }
  return figures;
}

/** The processor time of all processes since the start, including those that have ended. */
export function processorSeconds(app: App): number {
  return processesOf(app.dataDir).reduce((total, { pid }) => total + (ticksOf(pid) * TICK_MS) / 1000, 0);
}

function add(figures: Sample, more: Sample): Sample {
  for (const [name, value] of Object.entries(more)) figures[name] = (figures[name] ?? 0) + value;
  return figures;
}

async function keptByHost(app: App): Promise<number> {
  const from = app.output().length;
  process.kill(app.pid, "SIGUSR2");
  await sleep(SETTLED_AFTER_MS);
  const told =
    app
      .output()
      .slice(from)
      .match(/(?<=^kept )\d+$/gm) ?? [];
  const bytes = told.reduce((total, ofThread) => total + Number(ofThread), 0);
  return told.length === HOST_THREADS ? bytes / 2 ** 20 : Number.NaN;
}

async function keptBy(page: Page): Promise<Sample> {
  const devtools = await page.context().newCDPSession(page);
  // Nodes are only removed by the collection after the one that has removed the objects that refer to them.
  for (let turn = 0; turn < 2; turn++) await devtools.send("HeapProfiler.collectGarbage");
  const { usedSize, embedderHeapUsedSize } = await devtools.send("Runtime.getHeapUsage");
  const { nodes, jsEventListeners } = await devtools.send("Memory.getDOMCounters");
  await devtools.detach();
  return { mb: (usedSize + embedderHeapUsedSize) / 2 ** 20, nodes, listeners: jsEventListeners };
}

/** The number of windows, including hidden ones. */
async function windowCount(): Promise<number> {
  const { client, screen } = await promisify(x11.createClient)({});
  const { children } = await promisify(client.QueryTree).call(client, screen[0]!.root);
  client.terminate();
  return children.length;
}

function megabytesOf(pid: number, kind: "Pss_Shmem" | "Pss_Anon"): number {
  return Number(new RegExp(`^${kind}:\\s+(\\d+)`, "m").exec(procFile(pid, "smaps_rollup"))?.[1] ?? 0) / 1024;
}

function ticksOf(pid: number): number {
  const ownAndChildren = procFile(pid, "stat").split(") ").at(-1)!.split(" ").slice(11, 15);
  return ownAndChildren.reduce((total, ticks) => total + Number(ticks), 0);
}

const procFile = (pid: number, name: string) => unlessEnded(() => readFileSync(`/proc/${pid}/${name}`, "utf8"), "");
const handlesOf = (pid: number) => unlessEnded(() => readdirSync(`/proc/${pid}/fd`).length, 0);

function unlessEnded<T>(read: () => T, otherwise: T): T {
  try {
    return read();
  } catch {
    return otherwise;
  }
}
