import { parentPort } from "node:worker_threads";
import type { WebReportMessage, WebReports } from "./protocol.ts";

/** Tells the host's thread. */
export function report<Name extends keyof WebReports>(name: Name, ...args: WebReports[Name]) {
  parentPort?.postMessage({ report: name, args } as WebReportMessage);
}
