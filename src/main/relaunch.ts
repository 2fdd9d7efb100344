import { spawn } from "node:child_process";
import type { UserId } from "../bridge/ids.ts";
import { isLink } from "./options.ts";

const AFTER_FAILURE = "KELVO_AFTER_FAILURE";
const SIGNED_IN = "KELVO_SIGNED_IN";
const SETTLED_AFTER_S = 60;

interface Relaunch {
  isAfterFailure?: boolean;
  signedIn?: UserId;
  /** A link of the app scheme that is still to be opened. */
  link?: string;
}

/** Starts the client again when this process has ended. Two clients cannot use the same data at the same time. */
export function relaunch({ isAfterFailure = false, signedIn, link }: Relaunch = {}): void {
  // The link of this start has been opened already, unless it is passed on.
  const args = [...process.execArgv, ...process.argv.slice(1).filter((arg) => !isLink(arg)), ...(link ? [link] : [])];
  const env = { ...process.env, [AFTER_FAILURE]: isAfterFailure ? "1" : undefined, [SIGNED_IN]: signedIn };
  process.once("exit", () => spawn(process.execPath, args, { detached: true, stdio: "inherit", env }).unref());
}

/** Whether the client has started itself after a failure. */
export const hasStartedItself = (): boolean => process.env[AFTER_FAILURE] !== undefined;

/** Whether the last start failed too, a moment ago. Starting again would then only repeat the failure. */
export function hasJustFailed(): boolean {
  return hasStartedItself() && process.uptime() < SETTLED_AFTER_S;
}

/** Whoever had just signed in when the client started again for them. Their session goes on without another sign-in. */
export const personSignedIn = () => process.env[SIGNED_IN] as UserId | undefined;
