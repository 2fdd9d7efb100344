import { spawn } from "node:child_process";
import { isLink } from "./options.ts";

const AFTER_FAILURE = "KELVO_AFTER_FAILURE";
const SETTLED_AFTER_S = 60;

/** Starts the client again when this process has ended. Two clients cannot use the same data at the same time. */
export function relaunch({ isAfterFailure = false } = {}): void {
  // The link of this start has been opened already.
  const args = [...process.execArgv, ...process.argv.slice(1).filter((arg) => !isLink(arg))];
  const env = { ...process.env, [AFTER_FAILURE]: isAfterFailure ? "1" : undefined };
  process.once("exit", () => spawn(process.execPath, args, { detached: true, stdio: "inherit", env }).unref());
}

/** Whether the client has started itself after a failure. */
export const hasStartedItself = (): boolean => process.env[AFTER_FAILURE] !== undefined;

/** Whether the last start failed too, a moment ago. Starting again would then only repeat the failure. */
export function hasJustFailed(): boolean {
  return hasStartedItself() && process.uptime() < SETTLED_AFTER_S;
}
