/*
 * Describes the tabs of the home page and converts between tab names, paths and neighbours. The
 * table tabs is the source: tabNames comes from its keys, and tabOf compares a path with what
 * pathOf builds for each name. tabBeside uses the separate, fixed order in ROUND.
 */
import { LogType } from "../../../common/codes/statistics.ts";
import { WorkbenchType } from "../../../common/workbench.ts";
import { t } from "../../lib/translator.ts";

/** Tabs for web applications of the organisation. They only exist if it has such an application. */
export type WebTabName = "h5WorkbenchInline" | "tabH5AppInline";
export type TabName = "message" | "contact" | "workbench" | WebTabName;

export interface Tab {
  /**
   * A function, so that the text is translated when it is shown and not once when the module
   * loads.
   */
  title: () => string;
  icon: string;
  logType: LogType;
  workbench?: WorkbenchType;
}

/**
 * Shared by the local and the web workbench, which differ only in their type. The icon repeats one
 * rounded square, 7 units wide, from four starting corners.
 */
const workbench = {
  title: () => t("工作台"),
  icon: ["M3 3", "M14 3", "M14 14", "M3 14"]
    .map((corner) => `${corner}m1 0h5a1 1 0 0 1 1 1v5a1 1 0 0 1-1 1h-5a1 1 0 0 1-1-1v-5a1 1 0 0 1 1-1`)
    .join(""),
  logType: LogType.LOGTYPE_WORKBENCH_REPORT,
};

export const tabs: Record<TabName, Tab> = {
  message: {
    title: () => t("消息"),
    icon: "M22 17a2 2 0 0 1-2 2H6.828a2 2 0 0 0-1.414.586l-2.202 2.202A.71.71 0 0 1 2 21.286V5a2 2 0 0 1 2-2h16a2 2 0 0 1 2 2zM7 11h10M7 15h6M7 7h8",
    logType: LogType.LOGTYPE_TAB_MSG_REPORT,
  },
  contact: {
    title: () => t("通讯录"),
    icon: "M18 21a8 8 0 0 0-16 0M15 8A5 5 0 1 1 5 8a5 5 0 0 1 10 0M22 20c0-3.370-2-6.500-4-8a5 5 0 0 0-.450-8.300",
    logType: LogType.LOGTYPE_TAB_CONTACTS_REPORT,
  },
  workbench: { ...workbench, workbench: WorkbenchType.local },
  h5WorkbenchInline: { ...workbench, workbench: WorkbenchType.h5 },
  tabH5AppInline: {
    title: () => t("应用"),
    icon: "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0H2M12 2a14.500 14.500 0 0 0 0 20 14.500 14.500 0 0 0 0-20",
    logType: LogType.LOGTYPE_TAB_TABAPP_REPORT,
    workbench: WorkbenchType.tab,
  },
};

export const tabNames = Object.keys(tabs) as TabName[];

export const pathOf = (tab: TabName) => `/home/${tab}`;

/**
 * Needs the exact path: "/home/contact" gives contact, while a longer path or an unknown name
 * gives undefined.
 */
export function tabOf(path: string): TabName | undefined {
  return tabNames.find((tab) => pathOf(tab) === path);
}

export const isWebTab = (tab: TabName): tab is WebTabName => tab === "h5WorkbenchInline" || tab === "tabH5AppInline";

const ROUND: TabName[] = ["message", "contact", "workbench"];

/** The tab to which Ctrl+Tab leads, or with Shift the one before. Some tabs can be skipped. */
export function tabBeside(tab: TabName | undefined, step: 1 | -1, isPassed: (tab: TabName) => boolean): TabName {
  // The current tab stays in the round even if it would be skipped, since the step is counted from
  // its position.
  const round = ROUND.filter((other) => other === tab || !isPassed(other));
  // Wraps at both ends: with three tabs, 2 + 1 gives 0, and 0 - 1 gives -1, which at() reads as
  // the last. From a tab outside the round it leads to the first one, so at least one must then
  // remain.
  return round.at(tab && round.includes(tab) ? (round.indexOf(tab) + step) % round.length : 0)!;
}
