/** The browser of this client, started as soon as the host wants one. */
import { once } from "node:events";
import { type MessagePort, workerData } from "node:worker_threads";
import { KEEPER_PATH, PAGE_ORIGIN } from "../common/wire.ts";
import { startBrowser } from "./browserProcess.ts";
import type { WorkerOptions } from "./protocol.ts";

export const [options] = (await once(workerData as MessagePort, "message")) as [WorkerOptions];

// Without a folder of its own the browser would use that of the person's own one, and obey the settings there.
process.env.BREAKPAD_DUMP_LOCATION = options.crashDir;

// An address of our own from the start: otherwise later windows would show an address bar.
export const browser = startBrowser({ ...options, firstPage: `${PAGE_ORIGIN}${KEEPER_PATH}` });
