import { spawn } from "node:child_process";
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import type { BrowserChoice } from "../bridge/hostRequests.ts";
import { isOpenable } from "../common/linkSchemes.ts";
import { getUrlSchema, withoutQuery } from "../common/urlHelper.ts";

const BROWSERS: Record<BrowserChoice, string> = { chrome: "google-chrome", ie: "microsoft-edge" };
/** Later than this the opener does not fail any more: on some desktops it stays as long as the program it started. */
const FAILS_WITHIN_MS = 3000;

/** These would open or run what lies on this machine, whoever allows them. */
const NEVER = ["", "file", "javascript", "data"];

/** Hands an address to the desktop. Fails when it may not leave the client or when no program takes it. */
export async function openExternal(
  url: string,
  browser?: BrowserChoice,
  /** The schemes that the organisation allows beside the usual ones. */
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
export async function takes(program: string, target: string): Promise<boolean> {
  const opener = spawn(program, [target], { detached: true, stdio: "ignore" });
  opener.unref();
  const ended = once(opener, "exit").catch(() => [1]); // there is no such program
  const [code] = await Promise.race([ended, sleep(FAILS_WITHIN_MS, [0], { ref: false })]);
  return code === 0;
}
