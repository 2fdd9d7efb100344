import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import x11, { type XDisplay } from "x11";

export interface VirtualDisplay {
  /** The name for the variable DISPLAY. */
  name: string;
  /** The process of the window manager. */
  manager: ChildProcess;
  stop(): Promise<void>;
}

const { KELVO_WINDOW_MANAGER } = process.env;
const LOOK_AGAIN_AFTER_MS = 20;
const COOKIE = "MIT-MAGIC-COOKIE-1";
/** Stands in a file with secrets of displays: this one is for programs on any machine. */
const OF_ANY_MACHINE = "\xff\xff";
const INSERT = 0;
const SERVER_INTERPRETED = 5;

/** Starts a virtual X display with a window manager. Other users of the machine cannot see it. */
export async function startVirtualDisplay(size = "1920x1080"): Promise<VirtualDisplay> {
  const { server, name, display } = await startServer(size);
  const programs = [server];
  const env: NodeJS.ProcessEnv = { DISPLAY: name };
  if (KELVO_WINDOW_MANAGER) {
    // Some window managers belong to a whole desktop and need a bus. It is a separate one, so that they cannot change
    // the settings of the person who uses this machine.
    const bus = startBound("dbus-daemon", ["--session", "--nofork", "--print-address=3"], env);
    programs.unshift(bus);
    Object.assign(env, { DBUS_SESSION_BUS_ADDRESS: await told(bus), XDG_CONFIG_HOME: "/dev/null" });
  }
  const [program = "", ...args] = (KELVO_WINDOW_MANAGER || "openbox").split(" ");
  const manager = startBound(program, args, env);
  programs.unshift(manager);
  await isManaged(display, manager);
  display.client.terminate();
  return {
    name,
    manager,
    async stop() {
      for (const program of programs) await end(program);
    },
  };
}

/**
 * A display lets everybody in who is on the machine, unless it is given a secret. Programs would then need that too. So
 * it serves only to let this user in by name: theirs find the display by the variable DISPLAY alone.
 */
async function startServer(size: string) {
  const folder = mkdtempSync(join(tmpdir(), "display-"));
  try {
    const secret = randomUUID();
    const file = join(folder, "secret");
    const fields = ["", "", COOKIE, secret].map((text) => `\0${String.fromCharCode(text.length)}${text}`);
    writeFileSync(file, OF_ANY_MACHINE + fields.join(""), { encoding: "latin1", mode: 0o600 });
    const screen = ["-screen", "0", `${size}x24`];
    const server = startBound("Xvfb", ["-displayfd", "3", ...screen, "-nolisten", "tcp", "-noreset", "-auth", file]);
    const name = `:${await told(server)}`;
    const display = await promisify(x11.createClient)({ display: name, auth: { name: COOKIE, data: secret } });
    await letIn(display, `#${process.getuid?.()}`);
    return { server, name, display };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** Lets the programs of a user use the display. The user is a name, or "#" and a number. */
export async function letIn({ client }: XDisplay, user: string): Promise<void> {
  client.ChangeHosts(INSERT, SERVER_INTERPRETED, Buffer.from(`localuser\0${user}`));
  await promisify(client.GetInputFocus).call(client); // the display has done by then what it was told before
}

/** Starts a process that the kernel ends together with this one, even if this one is killed. */
function startBound(program: string, args: string[], env: NodeJS.ProcessEnv = {}): ChildProcess {
  return spawn("setpriv", ["--pdeathsig", "TERM", program, ...args], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
    env: { ...process.env, ...env },
  });
}

/** The first output of a program, which it prints when it is ready. */
async function told(program: ChildProcess): Promise<string> {
  const [line] = await once(program.stdio[3] as Readable, "data");
  return String(line).trim();
}

/**
 * Waits until the window manager is ready. Windows that open earlier get no focus, and some managers ignore their
 * properties.
 */
async function isManaged({ client, screen }: XDisplay, manager: ChildProcess): Promise<void> {
  const masks = async () => (await promisify(client.GetWindowAttributes).call(client, screen[0]!.root)).allEventMasks;
  while (!((await masks()) & x11.eventMask.SubstructureRedirect)) {
    if (manager.exitCode !== null) throw new Error(`The window manager has ended: ${manager.spawnargs.at(-1)}`);
    await sleep(LOOK_AGAIN_AFTER_MS);
  }
}

async function end(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exited = once(child, "exit");
  child.kill();
  await exited;
}
