import type { AppId, WorkbenchApp, WorkbenchGroup } from "../workbench.ts";

export interface WorkbenchCommands {
  /** What this person may see, in the order shown. The applications used most are in `commonAppList` too. */
  "workbench/getWorkbenchApps": {
    args: void | object;
    data: {
      appGroupList: WorkbenchGroup[];
      groupAppMap: Record<string, WorkbenchApp[]>;
      commonAppList: WorkbenchApp[];
    };
  };
  "workbench/getCorpAppInfo": { args: { appid: AppId | string }; data: WorkbenchApp };
  /** Whether an address has to pass the organisation's sign-in first, and where that is. */
  "workbench/checkOAuth": { args: { url: string }; data: { needOAuth: boolean; redirectUrl: string } };
  "workbench/syncCorpApp": { args: void; data: void };
}
