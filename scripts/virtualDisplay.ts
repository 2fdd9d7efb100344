import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import x11 from "x11";

export interface VirtualDisplay {
  /** The name for the variable DISPLAY. */
  name: string;
  /** The process of the window manager. */
  manager: ChildProcess;
  stop(): Promise<void>;
}

const { KELVO_WINDOW_MANAGER } = process.env;
const LOOK_AGAIN_AFTER_MS = 20;

/** Starts a virtual X display with a window manager. */
export async function startVirtualDisplay(size = "1920x1080"): Promise<VirtualDisplay> {
  const server = startBound("Xvfb", ["-displayfd", "3", "-screen", "0", `${size}x24`, "-nolisten", "tcp", "-noreset"]);
  const name = `:${await told(server)}`;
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
  await isManaged(name, manager);
  return {
    name,
    manager,
    async stop() {
      for (const program of programs) await end(program);
    },
  };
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
async function isManaged(display: string, manager: ChildProcess): Promise<void> {
  const { client, screen } = await promisify(x11.createClient)({ display });
  const masks = async () => (await promisify(client.GetWindowAttributes).call(client, screen[0]!.root)).allEventMasks;
  while (!((await masks()) & x11.eventMask.SubstructureRedirect)) {
    if (manager.exitCode !== null) throw new Error(`The window manager has ended: ${manager.spawnargs.at(-1)}`);
    await sleep(LOOK_AGAIN_AFTER_MS);
  }
  client.terminate();
}

async function end(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exited = once(child, "exit");
  child.kill();
  await exited;
}
