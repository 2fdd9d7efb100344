import { request } from "../../bridge/ipcBridge.ts";
import { log } from "./log.ts";

interface Report {
  reportName: string;
  /** Name of the performance mark that was set at the start. */
  markName: string;
  /** Set to false, a later report can measure from the same mark. */
  clearMarks?: boolean;
  isReport?: boolean;
}

/** Reports the time since the mark. Does nothing without the mark. */
export function eventReport({ reportName, markName, clearMarks = true, isReport = true }: Report): void {
  if (performance.getEntriesByName(markName, "mark").length === 0) return;
  const { duration } = performance.measure(reportName, markName);
  performance.clearMeasures(reportName);
  if (clearMarks) performance.clearMarks(markName);
  log(`${reportName}: ${duration.toFixed(2)} ms`);
  if (!isReport) return;
  const report_value = duration.toFixed(2);
  request("debug/reportQzLocalPerformance", { report_key: reportName, report_value, report_info: "" });
}
