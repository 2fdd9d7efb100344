/*
 * Codes for usage reports: numbers for the tabs and a string for a local wakeup, each table with a
 * type of its values.
 */
import type { ValueOf } from "../valueOf.ts";

/** Tabs of the main window in usage statistics. */
export const LogType = {
  LOGTYPE_WORKBENCH_REPORT: 0x10007,
  LOGTYPE_TAB_TABAPP_REPORT: 0x10008,
  LOGTYPE_TAB_MSG_REPORT: 0x10009,
  LOGTYPE_TAB_CONTACTS_REPORT: 0x1000a,
} as const;
export type LogType = ValueOf<typeof LogType>;

export const ReportStringType = {
  LocalWakeup: "LocalWakeup",
} as const;
export type ReportStringType = ValueOf<typeof ReportStringType>;
