/** The browser of this client, started as soon as the host wants one. */
import { once } from "node:events";
import { type MessagePort, workerData } from "node:worker_threads";
import { KEEPER_PATH, PAGE_ORIGIN } from "../common/wire.ts";
import { startBrowser } from "./browserProcess.ts";
import type { WorkerOptions } from "./protocol.ts";

export const [options] = (await once(workerData as MessagePort, "message")) as [WorkerOptions];

// Without a folder of its own the browser would use that of the person's own one, and obey the settings there.
process.env.BREAKPAD_DUMP_LOCATION = options.crashDir;

/** The browser of foreign pages has none of these: any page there would get the screen unasked. */
const FOR_CALLS = [
  "--allow-loopback-in-peer-connection", // without any network there is no other address
  "--auto-select-screen-capture-source", // the first screen, without a question; never a window or a page
];

// An address of our own from the start: otherwise later windows would show an address bar.
export const browser = startBrowser({
  ...options,
  switches: [...options.switches, ...FOR_CALLS, ...options.callDevices.switches],
  firstPage: `${PAGE_ORIGIN}${KEEPER_PATH}`,
});
