import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";

export interface VirtualDisplay {
  /** As the variable DISPLAY wants it. */
  name: string;
  stop(): Promise<void>;
}

/** An X display that nobody sees, with a window manager. */
export async function startVirtualDisplay(size = "1920x1080"): Promise<VirtualDisplay> {
  const server = startBound("Xvfb", ["-displayfd", "3", "-screen", "0", `${size}x24`, "-nolisten", "tcp", "-noreset"]);
  const [number] = await once(server.stdio[3] as Readable, "data");
  const name = `:${String(number).trim()}`;
  const manager = startBound("openbox", [], { DISPLAY: name });
  return {
    name,
    async stop() {
      await end(manager);
      await end(server);
    },
  };
}

/** A process that the kernel ends with ours, even when ours is killed. */
function startBound(program: string, args: string[], env: NodeJS.ProcessEnv = {}): ChildProcess {
  return spawn("setpriv", ["--pdeathsig", "TERM", program, ...args], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
    env: { ...process.env, ...env },
  });
}

async function end(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exited = once(child, "exit");
  child.kill();
  await exited;
}
