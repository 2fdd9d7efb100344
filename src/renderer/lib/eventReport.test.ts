/*
 * Runs eventReport against an in-memory channel that collects the arguments of the report command,
 * so that everything sent can be compared as a whole.
 */
import { expect, test } from "vitest";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../bridge/pageHelpers.ts";
import { eventReport } from "./eventReport.ts";

test("the beginning of a report is sent once, unless another one begins there too", () => {
  const reports: unknown[] = [];
  installPageHelpers(
    openMemoryChannel({
      message: (_, [, command, args]) => command === "debug/reportQzLocalPerformance" && reports.push(args),
    }),
  );
  performance.mark("FP-start");
  eventReport({ reportName: "FP", markName: "FP-start", clearMarks: false });
  // Clears the mark by default, so the LP call below finds none and returns before measuring or
  // sending.
  eventReport({ reportName: "FMP", markName: "FP-start" });
  eventReport({ reportName: "LP", markName: "FP-start" });
  const report_value = expect.stringMatching(/^\d+\.\d\d$/);
  expect(reports).toEqual([
    { report_key: "FP", report_value, report_info: "" },
    { report_key: "FMP", report_value, report_info: "" },
  ]);
});
