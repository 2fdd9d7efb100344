import { spawn } from "node:child_process";
import { isLink } from "./options.ts";

const AFTER_FAILURE = "KELVO_AFTER_FAILURE";
const SETTLED_AFTER_S = 60;

/** The client starts anew once this process has ended. Not before: two clients cannot share the data. */
export function relaunch({ isAfterFailure = false } = {}): void {
  // A link that came with this start has been followed.
  const args = [...process.execArgv, ...process.argv.slice(1).filter((arg) => !isLink(arg))];
  const env = { ...process.env, [AFTER_FAILURE]: isAfterFailure ? "1" : undefined };
  process.once("exit", () => spawn(process.execPath, args, { detached: true, stdio: "inherit", env }).unref());
}

/** This start was the client's own doing. */
export const hasStartedItself = (): boolean => process.env[AFTER_FAILURE] !== undefined;

/** A failure that comes back at once would do so after every further start. */
export function hasJustFailed(): boolean {
  return hasStartedItself() && process.uptime() < SETTLED_AFTER_S;
}
