import { spawn } from "node:child_process";
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import { isOpenable } from "../common/linkSchemes.ts";

/** Later than this the opener does not fail any more: on some desktops it stays as long as the program it started. */
const FAILS_WITHIN_MS = 3000;

/** Hands an address to the desktop. Fails when it may not leave the client or when no program takes it. */
export async function openExternal(url: string): Promise<void> {
  if (!isOpenable(url)) throw new Error(`Addresses of this kind are not opened: ${url}`);
  const opener = spawn("xdg-open", [new URL(url).href], { detached: true, stdio: "ignore" });
  opener.unref();
  const [code] = await Promise.race([once(opener, "exit"), sleep(FAILS_WITHIN_MS, [0], { ref: false })]);
  if (code !== 0) throw new Error(`No program opens ${url}`);
}
