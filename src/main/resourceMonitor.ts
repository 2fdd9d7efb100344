import { readdir, readFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

const EVERY_MS = 900_000;
const MEASURED_FOR_MS = 1000;
const TICKS_IN_A_SECOND = 100;

interface Process {
  pid: number;
  parent: number;
  /** The processor time that the process has used since its start. */
  ticks: number;
}

/** Logs at intervals how much memory and processor time the client uses. This helps to find out why it was slow. */
export function createResourceMonitor(log: (text: string) => void) {
  let timer: NodeJS.Timeout | undefined;
  return {
    start(): void {
      timer ??= setInterval(async () => log(await resourceLine()), EVERY_MS);
    },
    stop(): void {
      clearInterval(timer);
      timer = undefined;
    },
  };
}

/** The use of the host and all processes below it, most of which belong to the browser. */
export async function resourceLine(): Promise<string> {
  const before = new Map((await ownProcesses()).map(({ pid, ticks }) => [pid, ticks]));
  await sleep(MEASURED_FOR_MS);
  const processes = await ownProcesses();
  const ticks = processes.reduce((sum, { pid, ticks }) => sum + ticks - (before.get(pid) ?? 0), 0);
  const memory = await Promise.all(processes.map(({ pid }) => textOf(`/proc/${pid}/status`)));
  const megabytes = (field: string) =>
    Math.round(
      memory.reduce((sum, text) => sum + Number(new RegExp(`^${field}:\\s+(\\d+)`, "m").exec(text)?.[1] ?? 0), 0) /
        1024,
    );
  const processor = (ticks / TICKS_IN_A_SECOND) * 100;
  return `[memory] cpu: ${processor}%  wsTotal: ${megabytes("VmRSS")}MB   wsPrivate: ${megabytes("RssAnon")}MB`;
}

async function ownProcesses(): Promise<Process[]> {
  const pids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
  const all = (await Promise.all(pids.map(readProcess))).filter((found) => found !== undefined);
  const own = all.filter(({ pid }) => pid === process.pid);
  // The list grows during the loop, so that children of children are found too.
  for (const { pid } of own) own.push(...all.filter(({ parent }) => parent === pid));
  return own;
}

async function readProcess(pid: string): Promise<Process | undefined> {
  // The program's name stands in brackets and may itself contain spaces and brackets.
  const fields = (await textOf(`/proc/${pid}/stat`)).split(") ").at(-1)?.split(" ") ?? [];
  const [, parent, , , , , , , , , , user, system] = fields.map(Number);
  return parent === undefined ? undefined : { pid: Number(pid), parent, ticks: (user ?? 0) + (system ?? 0) };
}

/** Empty when the process has ended. */
const textOf = (file: string): Promise<string> => readFile(file, "utf8").catch(() => "");
