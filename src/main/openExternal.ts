import { spawn } from "node:child_process";
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import type { BrowserChoice } from "../bridge/hostRequests.ts";
import { isOpenable } from "../common/linkSchemes.ts";
import { getUrlSchema, withoutQuery } from "../common/urlHelper.ts";

const BROWSERS: Record<BrowserChoice, string> = { chrome: "google-chrome", ie: "microsoft-edge" };
/**
 * An opener that fails does so within this time. On some desktops it runs as long as the program that it has started.
 */
const FAILS_WITHIN_MS = 3000;

/** Schemes that are never opened, whatever is allowed: they could open or run files of this machine. */
const NEVER = ["", "file", "javascript", "data"];

/** Opens an address in another program. Rejects when the scheme is not allowed or when no program opens it. */
export async function openExternal(
  url: string,
  browser?: BrowserChoice,
  /** The schemes that the organisation allows in addition to the usual ones. */
  allowed: () => Promise<string[]> = async () => [],
): Promise<void> {
  const scheme = getUrlSchema(url);
  const mayLeave = isOpenable(url) || (!NEVER.includes(scheme) && (await allowed()).includes(scheme));
  if (!mayLeave) throw new Error(`Addresses of this kind are not opened: ${withoutQuery(url)}`);
  const address = new URL(url).href;
  const isOpened = (browser && (await takes(BROWSERS[browser], address))) || (await takes("xdg-open", address));
  if (!isOpened) throw new Error(`No program opens ${withoutQuery(url)}`);
}

/** Whether the program has started and accepted what it was given: an address or an absolute path. */
export async function takes(program: string, target: string, failsWithin = FAILS_WITHIN_MS): Promise<boolean> {
  const opener = spawn(program, [target], { detached: true, stdio: "ignore" });
  opener.unref();
  const ended = once(opener, "exit").catch(() => [1]); // rejected when there is no such program
  const [code] = await Promise.race([ended, sleep(failsWithin, [0], { ref: false })]);
  return code === 0;
}
