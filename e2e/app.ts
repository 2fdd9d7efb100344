/** Starts the real client on data of its own and looks into its windows. */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium, type Locator, type Page } from "playwright-core";
import { inTime } from "../src/common/inTime.ts";
import { ask } from "./engine.ts";
import { PATIENCE_MS } from "./eventually.ts";

export interface AppOptions {
  profile?: string;
  /** Absent: a new folder. Give that of an earlier client to start it again. */
  dataDir?: string;
  /** Clients that name the same file meet in it. Absent: one inside the data folder. */
  organisation?: string;
  args?: string[];
  env?: NodeJS.ProcessEnv;
  /** A command that becomes the client, which is named behind it. */
  through?: string[];
}

/** A client that nobody looks into. */
export interface Client {
  pid: number;
  /** The browser's debugging port on loopback. */
  port: number;
  dataDir: string;
  /** What the client has printed so far. */
  output(): string;
  /** Ends the client as the end of a desktop session does. */
  quit(): Promise<number | null>;
  /** The exit code, once the client has ended by itself. */
  ended(): Promise<number | null>;
  /** Ends the host without a chance to tidy up. */
  kill(): Promise<void>;
}

export interface App extends Client {
  /** All pages, also those of hidden windows. */
  pages(): Page[];
  mainPage(): Page;
  options: AppOptions;
}

/** The variable by which every process of a client can be told: it inherits it. */
export const MARK = "KELVO_TEST_DATA";
/** As people have it: a window and the menus' page are made ahead. */
export const WITH_RESERVE = { env: { KELVO_RESERVE: undefined } };
const ENDED_WITHIN_MS = 30_000;
/** After the host has ended. */
const GONE_WITHIN_MS = 10_000;
const BACK_WITHIN_MS = 40_000;

let hosts: { host: ChildProcess; dataDir: string; ended: Promise<unknown>; app?: App }[] = [];

export const organisationIn = (dataDir: string) => join(dataDir, "organisation.db");

/** Not those that have been told to end. */
export const runningApps = () =>
  hosts.flatMap(({ host, app }) => (app && !host.killed && host.exitCode === null ? app : []));

export async function startApp(options: AppOptions = {}): Promise<App> {
  const client = await startClient(options);
  const windows = await lookInto(client.port);
  await windows.mainPage().evaluate(() => ipcSend("windowUsed")); // somebody is there, though the test may not move the pointer
  const app = { ...client, ...windows, options };
  hosts.find(({ host }) => host.pid === client.pid)!.app = app;
  return app;
}

async function lookInto(port: number): Promise<Pick<App, "pages" | "mainPage">> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  // The client answers its pages' questions itself; without a listener the test's library would.
  for (const context of browser.contexts()) context.on("dialog", () => {}).setDefaultTimeout(PATIENCE_MS);
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  for (const context of browser.contexts()) context.on("page", stopRecordingLoads);
  await Promise.all(pages().map(stopRecordingLoads));
  const mainPage = () =>
    pages().find((page) => /\/index\.html[^#]*(#\/(?!new|dialog|browsertopbar).*)?$/.test(page.url()))!;
  // The first picture comes before the page's code. Out of sight a page has no frames by which to look.
  await mainPage().waitForFunction(() => "ipcSend" in globalThis, undefined, { polling: 100 });
  return { pages, mainPage };
}

/**
 * The test library has the browser report and keep everything that a page loads. That takes a tenth of the time and
 * passes for a leak, and the library has no switch for it.
 */
async function stopRecordingLoads(page: Page): Promise<void> {
  if (page.isClosed()) return;
  const session = Reflect.get(page, "_connection").toImpl(page)?.delegate._mainFrameSession._client;
  await session?.send("Network.disable").catch(() => {}); // the page has closed meanwhile
}

/** Ends the engine's thread. */
export function breakEngine(app: App): Promise<Successor> {
  ask(app.mainPage(), "debug/breakDown").catch(() => {}); // its page goes before any answer
  return successorOf(app);
}

interface Successor {
  page: Page;
  quit(): Promise<void>;
}

/** For what ends a page: it may go before it has told of the click or the key. */
export const clickLast = (button: Locator): Promise<void> => button.click().catch(() => {});
export const escapeLast = (page: Page): Promise<void> => page.keyboard.press("Escape").catch(() => {});

/** The client that this one starts by itself when it ends. */
export async function successorOf(app: App): Promise<Successor> {
  const secondReadyLine = () => app.output().match(/^\{"ready":true.*\}$/gm)?.[1];
  for (let waited = 0; !secondReadyLine(); waited += 50) {
    if (waited > BACK_WITHIN_MS) throw new Error(`The client has not started again:\n${app.output()}`);
    await sleep(50);
  }
  const { port, pid } = JSON.parse(secondReadyLine()!);
  return {
    page: (await lookInto(port)).mainPage(),
    async quit() {
      process.kill(pid, "SIGTERM");
      await processesLeft(app.dataDir);
    },
  };
}

/** Comes back as soon as the first window is painted. */
export async function startClient(options: AppOptions = {}): Promise<Client> {
  const { dataDir = mkdtempSync(join(tmpdir(), "kelvo-")), profile, args = [], env } = options;
  const { organisation = organisationIn(dataDir) } = options;
  const [program, ...before] = [...(options.through ?? []), "node_modules/.bin/node"];
  const host = spawn(
    program,
    [
      ...before,
      "src/main/main.js",
      "--trial",
      `--data-dir=${dataDir}`,
      `--organisation=${organisation}`,
      ...(profile ? [`--profile=${profile}`] : []),
      ...args,
    ],
    { stdio: ["ignore", "pipe", "pipe"], env: { ...process.env, ...env, [MARK]: dataDir } },
  );
  const ended = once(host, "exit").then(([code]) => code);
  hosts.push({ host, dataDir, ended });

  let output = "";
  const port = await new Promise<number>((resolve, reject) => {
    const read = (text: Buffer) => {
      output += text;
      const ready = /^\{"ready":true.*\}$/m.exec(output);
      if (ready) resolve(JSON.parse(ready[0]).port);
    };
    host.stdout.on("data", read);
    host.stderr.on("data", read);
    ended.then(() => reject(new Error(`The client ended before it was ready:\n${output}`)), reject);
  });

  return {
    pid: host.pid!,
    port,
    dataDir,
    output: () => output,
    async quit() {
      host.kill("SIGTERM");
      return ended;
    },
    ended: () => ended,
    async kill() {
      host.kill("SIGKILL");
      await ended;
    },
  };
}

/** As when a person starts the client once more, or opens a link. It ends when the running one has heard of it. */
export async function startAgain({ dataDir }: Client, ...args: string[]): Promise<number | null> {
  const second = spawn("node_modules/.bin/node", ["src/main/main.js", `--data-dir=${dataDir}`, ...args]);
  const [code] = await once(second, "exit");
  return code;
}

/** Ends the clients that were started and removes their data. Fails when something of a client outlives it. */
export async function cleanUp(spared: App[] = []): Promise<void> {
  const isSpared = ({ dataDir }: { dataDir: string }) => spared.some((app) => app.dataDir === dataDir);
  const ending = hosts.filter((one) => !isSpared(one));
  hosts = hosts.filter(isSpared);
  for (const { host } of ending) host.kill("SIGTERM");
  // A busy machine takes its time until then, which is no fault of a client.
  await inTime(Promise.allSettled(ending.map(({ ended }) => ended)), ENDED_WITHIN_MS);
  const leftOver: string[] = [];
  for (const { dataDir } of ending) {
    leftOver.push(...(await killWhatStays(dataDir)));
    rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
  }
  if (leftOver.length > 0) throw new Error(`Still there after the client's end:\n${leftOver.join("\n")}`);
}

/** Gives the processes that name this folder time to end. Answers with those that did not. */
export async function killWhatStays(folder: string): Promise<string[]> {
  const killed: string[] = [];
  let left = await processesLeft(folder);
  // One that was about to end may have started another meanwhile.
  while (left.length > 0) {
    for (const { pid, command } of left) {
      if (end(pid)) killed.push(`${pid} ${command}`);
    }
    await sleep(50);
    left = processesOf(folder);
  }
  return killed;
}

function end(pid: number): boolean {
  try {
    return process.kill(pid, "SIGKILL");
  } catch {
    return false; // it has just ended by itself
  }
}

async function processesLeft(dataDir: string) {
  const end = performance.now() + GONE_WITHIN_MS;
  let left = processesOf(dataDir);
  while (left.length > 0 && performance.now() < end) {
    await sleep(50);
    // To look through all processes of the machine each time would keep a core busy.
    left = left.filter(({ pid, command }) => commandOf(pid) === command);
    if (left.length === 0) left = processesOf(dataDir);
  }
  return left;
}

export const isBrowser = (command: string) => command.includes("--user-data-dir") && !command.includes("--type=");

/** None of them has a chance to tidy up. */
export function killProcesses(
  { dataDir }: Client,
  isVictim: (command: string) => boolean,
  signal: "KILL" | "STOP" | "CONT" = "KILL",
): void {
  const victims = processesOf(dataDir).filter(({ command }) => isVictim(command));
  spawnSync("sh", ["-c", `kill -${signal} ${victims.map(({ pid }) => pid).join(" ")}`]); // some go with the others
}

/** Some processes of the browser write over their environment, others do not name the folder in their command. */
export function processesOf(dataDir: string): { pid: number; command: string }[] {
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name))
    .map((name) => ({ pid: Number(name), command: commandOf(Number(name)) }))
    .filter(({ pid, command }) => command.includes(dataDir) || textOf(`/proc/${pid}/environ`).includes(dataDir));
}

export const commandOf = (pid: number) => textOf(`/proc/${pid}/cmdline`).replaceAll("\0", " ");

function textOf(file: string): string {
  try {
    return readFileSync(file, "latin1");
  } catch {
    return ""; // the process has just ended
  }
}
