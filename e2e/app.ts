/** Starts real clients with data of their own and gives access to their windows. */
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
  /** The data folder. By default a new one is made; that of an earlier client starts it again. */
  dataDir?: string;
  /**
   * The organisation's file. Clients with the same file belong to one organisation. By default it is inside the data
   * folder.
   */
  organisation?: string;
  args?: string[];
  env?: NodeJS.ProcessEnv;
  /** A command that starts the client. The client's own command line is added to it. */
  through?: string[];
}

/** A client whose windows a test does not look into. */
export interface Client {
  pid: number;
  /** The browser's debugging port on loopback. */
  port: number;
  dataDir: string;
  /** What the client has printed so far. */
  output(): string;
  /** Ends the client in the same way as the end of a desktop session. */
  quit(): Promise<number | null>;
  /** The exit code, once the client has ended by itself. */
  ended(): Promise<number | null>;
  /** Kills the host, so that it cannot save or remove anything. */
  kill(): Promise<void>;
}

export interface App extends Client {
  /** All pages, including those of hidden windows. */
  pages(): Page[];
  mainPage(): Page;
  options: AppOptions;
}

/** Each process of a client inherits this variable, by which it can be found. */
export const MARK = "KELVO_TEST_DATA";
/** Prepares a window and the page of the menus in advance, as in normal use. Other tests do without them. */
export const WITH_RESERVE = { env: { KELVO_RESERVE: undefined } };
/** The loopback addresses at which tests serve foreign sites. Clients refuse all others, except for their own sites. */
const STRANGERS = "127.0.0.9,127.0.0.10";
const ENDED_WITHIN_MS = 30_000;
/** How long processes may run after the host has ended. */
const GONE_WITHIN_MS = 10_000;
const BACK_WITHIN_MS = 40_000;

let hosts: { host: ChildProcess; dataDir: string; ended: Promise<unknown>; app?: App }[] = [];

export const organisationIn = (dataDir: string) => join(dataDir, "organisation.db");

/** The clients that run and have not been told to end. */
export const runningApps = () =>
  hosts.flatMap(({ host, app }) => (app && !host.killed && host.exitCode === null ? app : []));

export async function startApp(options: AppOptions = {}): Promise<App> {
  const client = await startClient(options);
  const windows = await lookInto(client.port);
  // the client acts as if it were used, without a movement of the pointer
  await windows.mainPage().evaluate(() => ipcSend("windowUsed"));
  const app = { ...client, ...windows, options };
  hosts.find(({ host }) => host.pid === client.pid)!.app = app;
  return app;
}

async function lookInto(port: number): Promise<Pick<App, "pages" | "mainPage">> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  // The client answers message boxes of its pages itself. Without a listener the test library would do so.
  for (const context of browser.contexts()) context.on("dialog", () => {}).setDefaultTimeout(PATIENCE_MS);
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  for (const context of browser.contexts()) context.on("page", stopRecordingLoads);
  await Promise.all(pages().map(stopRecordingLoads));
  const mainPage = () =>
    pages().find((page) => /\/index\.html[^#]*(#\/(?!new|dialog|browsertopbar).*)?$/.test(page.url()))!;
  // The first paint comes before the page's code has run. The check uses a timer, because hidden pages have no frames.
  await mainPage().waitForFunction(() => "ipcSend" in globalThis, undefined, { polling: 100 });
  return { pages, mainPage };
}

/**
 * Stops the test library from recording everything that a page loads. That costs a tenth of the time and looks like a
 * memory leak, but the library has no option for it.
 */
async function stopRecordingLoads(page: Page): Promise<void> {
  if (page.isClosed()) return;
  const session = Reflect.get(page, "_connection").toImpl(page)?.delegate._mainFrameSession._client;
  await session?.send("Network.disable").catch(() => {}); // the page may have closed meanwhile
}

/** Ends the engine's thread as a crash would, and waits for the client that starts in its place. */
export function breakEngine(app: App): Promise<Successor> {
  ask(app.mainPage(), "debug/breakDown").catch(() => {}); // the page closes before it gets an answer
  return successorOf(app);
}

interface Successor {
  page: Page;
  quit(): Promise<void>;
}

/** Clicks a button that closes its page. The page may be gone before the click is confirmed. */
export const clickLast = (button: Locator): Promise<void> => button.click().catch(() => {});
/** Presses a key that closes its page. The page may be gone before the key is released. */
export const pressLast = (page: Page, key: string): Promise<void> => page.keyboard.press(key).catch(() => {});

/** The client that is started automatically when this one has ended. */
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

/** Starts a client and resolves when its first window is painted. */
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
    {
      stdio: ["ignore", "pipe", "pipe"],
      // The client keeps its compiled code beside its build, as without a test.
      env: { ...process.env, NODE_COMPILE_CACHE: undefined, KELVO_STRANGERS: STRANGERS, ...env, [MARK]: dataDir },
    },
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

/**
 * Starts the client a second time, as a person or a link does. Resolves with the exit code when the running client has
 * been informed.
 */
export async function startAgain({ dataDir }: Client, ...args: string[]): Promise<number | null> {
  const second = spawn("node_modules/.bin/node", ["src/main/main.js", `--data-dir=${dataDir}`, ...args]);
  const [code] = await once(second, "exit");
  return code;
}

/** Ends all clients of a test and removes their data. Fails if a process of a client is still running after that. */
export async function cleanUp(spared: App[] = []): Promise<void> {
  const isSpared = ({ dataDir }: { dataDir: string }) => spared.some((app) => app.dataDir === dataDir);
  const ending = hosts.filter((one) => !isSpared(one));
  hosts = hosts.filter(isSpared);
  for (const { host } of ending) host.kill("SIGTERM");
  // On a busy machine this can take long, which is not a fault of the client.
  await inTime(Promise.allSettled(ending.map(({ ended }) => ended)), ENDED_WITHIN_MS);
  const leftOver: string[] = [];
  for (const { dataDir } of ending) {
    leftOver.push(...(await killWhatStays(dataDir)));
    rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
  }
  if (leftOver.length > 0) throw new Error(`Still there after the client's end:\n${leftOver.join("\n")}`);
}

/** Waits until the processes that use this folder have ended, kills those that have not, and returns their commands. */
export async function killWhatStays(folder: string): Promise<string[]> {
  const killed: string[] = [];
  let left = await processesLeft(folder);
  // A process that was about to end may have started another one.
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
    return false; // it has ended by itself
  }
}

async function processesLeft(dataDir: string) {
  const end = performance.now() + GONE_WITHIN_MS;
  let left = processesOf(dataDir);
  while (left.length > 0 && performance.now() < end) {
    await sleep(50);
    // Only the known processes are checked again, because searching all processes of the machine would use a whole
    // core.
    left = left.filter(({ pid, command }) => commandOf(pid) === command);
    if (left.length === 0) left = processesOf(dataDir);
  }
  return left;
}

export const isBrowser = (command: string) => command.includes("--user-data-dir") && !command.includes("--type=");

/** Kills these processes, so that they cannot save or remove anything. */
export function killProcesses(
  { dataDir }: Client,
  isVictim: (command: string) => boolean,
  signal: "KILL" | "STOP" | "CONT" = "KILL",
): void {
  const victims = processesOf(dataDir).filter(({ command }) => isVictim(command));
  // some end together with others
  spawnSync("sh", ["-c", `kill -${signal} ${victims.map(({ pid }) => pid).join(" ")}`]);
}

/**
 * The processes that use this data folder. Both command line and environment are searched, because some processes of
 * the browser overwrite one of them.
 */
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
    return ""; // the process has ended meanwhile
  }
}
