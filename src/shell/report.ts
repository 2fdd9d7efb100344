import { parentPort } from "node:worker_threads";
import type { ReportMessage, Reports } from "./protocol.ts";

/** Sends a report to the host's main thread. */
export function report<Name extends keyof Reports>(name: Name, ...args: Reports[Name]) {
  parentPort?.postMessage({ report: name, args } as ReportMessage);
}
