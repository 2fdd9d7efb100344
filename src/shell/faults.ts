import { parentPort } from "node:worker_threads";

/** Reports that each thread of the shell can send. */
export interface FaultReports {
  /** Something has failed that no other report mentions. The host writes it to the client's log. */
  fault: [text: string];
}

export function reportFault(what: string, error: unknown): void {
  const cause = error instanceof Error ? error.stack : String(error);
  parentPort?.postMessage({ report: "fault", args: [`${what}: ${cause}`] satisfies FaultReports["fault"] });
}
