/** What the client holds at one moment. */
import { execFileSync } from "node:child_process";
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

export async function sample(app: App): Promise<Sample> {
  const figures: Sample = {};
  const add = (name: string, value: number) => {
    figures[name] = Math.round(((figures[name] ?? 0) + value) * 10) / 10;
  };

  for (const page of app.pages()) {
    const kept = await keptBy(page).catch(() => ({})); // a window may just be closing
    for (const [name, value] of Object.entries(kept))
      add(`${page === app.mainPage() ? "main" : "other"}-${name}`, value);
    add("pages", 1);
  }
  await sleep(SETTLED_AFTER_MS);
  const before = new Map(processesOf(app.dataDir).map(({ pid }) => [pid, ticksOf(pid)]));
  await sleep(IDLE_MS);
  for (const { pid, command } of processesOf(app.dataDir)) {
    const role = pid === app.pid ? "host" : (/--type=(renderer|gpu)/.exec(command)?.[1] ?? "browser");
    add("mb", megabytesOf(pid, "Pss"));
    // Shared memory is mostly decoded pictures, which the browser gives back when the machine runs short.
    add("shared-mb", megabytesOf(pid, "Pss_Shmem"));
    add(`${role}-mb`, megabytesOf(pid, "Pss_Anon"));
    add(`${role}-handles`, handlesOf(pid));
    add("idle-cpu-percent", (Math.max(0, ticksOf(pid) - (before.get(pid) ?? 0)) * TICK_MS * 100) / IDLE_MS);
    add("processes", 1);
  }
  add("x-windows", await windowCount());
  add("data-mb", Number.parseInt(execFileSync("du", ["-sk", app.dataDir], { encoding: "utf8" }), 10) / 1024);
  return figures;
}

/**
 * The library that looks into a page has it keep a copy of all that it loads, which would pass for the client's own
 * memory. It offers no way to do without, so this reaches inside it.
 */
export async function stopRecordingLoads(page: Page): Promise<void> {
  await Reflect.get(page, "_connection").toImpl(page).delegate._mainFrameSession._client.send("Network.disable");
}

/** Without what the page could give back at any time. */
async function keptBy(page: Page): Promise<Sample> {
  const devtools = await page.context().newCDPSession(page);
  // Nodes go with the collection after that of the objects which held them.
  for (let turn = 0; turn < 2; turn++) await devtools.send("HeapProfiler.collectGarbage");
  const { usedSize } = await devtools.send("Runtime.getHeapUsage");
  const { nodes, jsEventListeners } = await devtools.send("Memory.getDOMCounters");
  await devtools.detach();
  return { "heap-mb": usedSize / 2 ** 20, nodes, listeners: jsEventListeners };
}

/** Hidden ones too. */
async function windowCount(): Promise<number> {
  const { client, screen } = await promisify(x11.createClient)();
  const { children } = await promisify(client.QueryTree).call(client, screen[0]!.root);
  client.terminate();
  return children.length;
}

function megabytesOf(pid: number, kind: "Pss" | "Pss_Shmem" | "Pss_Anon"): number {
  return Number(new RegExp(`^${kind}:\\s+(\\d+)`, "m").exec(procFile(pid, "smaps_rollup"))?.[1] ?? 0) / 1024;
}

function ticksOf(pid: number): number {
  const [user = 0, system = 0] = procFile(pid, "stat").split(") ").at(-1)!.split(" ").slice(11, 13).map(Number);
  return user + system;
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
