import type { ValueOf } from "./valueOf.ts";

/** Kinds of workbenches. Each has its own tabs. */
export const WorkbenchType = {
  /** A browser window that was opened for one page. */
  default: "default",
  local: "local",
  h5: "h5",
  tab: "tab",
} as const;
export type WorkbenchType = ValueOf<typeof WorkbenchType>;

export const WorkbenchMode = {
  /** In the main window. */
  inlineMode: 0,
  singleMode: 1,
} as const;
export type WorkbenchMode = ValueOf<typeof WorkbenchMode>;

/** Applications that every organisation has. */
export const WorkbenchAppId = {
  KELVOAPPHome: "appIdHome",
  KELVOCalendar: 10049,
  KELVOMailAppId: 10004,
  KELVOMeetingAppId: 10085,
  /** Sends people news about the drive and online documents. */
  cabora: 10081,
  notaro: 10082,
} as const;

/** Numbers that web applications use for applications that are opened in a special way. */
export const WorkbenchAgentId = {
  notaro: 3010079,
  cabora: 3010081,
  meeting: 3010085,
  /** The organisation's help desk. */
  assistant: 1999000,
} as const;

/** Id of the group with a person's pinned applications. */
export const COMMON_GROUP = -1;

/** Layouts for the applications of a group. */
export const WorkbenchGroupType = {
  customKeyData: 1,
  customImage: 2,
  customList: 3,
  customWebview: 4,
} as const;
export type WorkbenchGroupType = ValueOf<typeof WorkbenchGroupType>;
