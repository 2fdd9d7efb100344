import type { AppId, WorkbenchApp, WorkbenchGroup, WorkbenchTag } from "../../../../bridge/workbench.ts";
import type { WorkbenchMode, WorkbenchType } from "../../../../common/workbench.ts";

export interface AppGroup extends WorkbenchGroup {
  isCommonApp?: boolean;
  /** How its applications are drawn: the style of the first one. */
  groupType: WorkbenchApp["customStyleType"];
}

export interface WorkbenchState {
  appGroupList: AppGroup[];
  /** The applications of each group, by the group's id. */
  appGroupMap: Record<string, WorkbenchApp[]>;
  appMap: Record<AppId, WorkbenchApp>;
  /** The local address of each icon that has been fetched. */
  iconMaps: Record<string, string>;
  corpAppInfoMap: Record<AppId, WorkbenchApp>;
  currentWorkbench: WorkbenchType | null;
  currentTagMap: Partial<Record<WorkbenchType, WorkbenchTag | null>>;
  /** The tab that was closed last, one for each workbench. */
  justCloseTagMap: Partial<Record<WorkbenchType, WorkbenchTag | null>>;
  workbenchTagsMap: Partial<Record<WorkbenchType, WorkbenchTag[]>>;
  /** Where each workbench is shown: in the main window unless set here. */
  workbenchModeMap: Partial<Record<WorkbenchType, WorkbenchMode>>;
}

export function startState(): WorkbenchState {
  return {
    appGroupList: [],
    appGroupMap: {},
    iconMaps: {},
    corpAppInfoMap: {},
    appMap: {},
    currentWorkbench: null,
    currentTagMap: {},
    justCloseTagMap: {},
    workbenchTagsMap: {},
    workbenchModeMap: {},
  };
}
