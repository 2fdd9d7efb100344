import { parentPort } from "node:worker_threads";
import type { WebReportMessage, WebReports } from "./protocol.ts";

/** Sends a report to the host's main thread. */
export function report<Name extends keyof WebReports>(name: Name, ...args: WebReports[Name]) {
  parentPort?.postMessage({ report: name, args } as WebReportMessage);
}
