import type { ValueOf } from "./valueOf.ts";

/** Each has tabs of its own. */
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
  /** They tell people what concerns them in the drive and in documents. */
  cabora: 10081,
  notaro: 10082,
} as const;

/** By which web applications name those that open in a way of their own. */
export const WorkbenchAgentId = {
  notaro: 3010079,
  cabora: 3010081,
  meeting: 3010085,
  /** Behind it the organisation's help desk answers. */
  assistant: 1999000,
} as const;

/** The group of those that a person uses most. */
export const COMMON_GROUP = -1;

/** How the applications of a group are drawn. */
export const WorkbenchGroupType = {
  customKeyData: 1,
  customImage: 2,
  customList: 3,
  customWebview: 4,
} as const;
export type WorkbenchGroupType = ValueOf<typeof WorkbenchGroupType>;
