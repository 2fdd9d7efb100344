import type { UserId } from "../ids.ts";
import type { AppId, WorkbenchApp, WorkbenchGroup } from "../workbench.ts";

export interface Launch {
  type: "single_voip" | "multi_voip";
  /** Empty when the application named nobody of the organisation. */
  vid: UserId | "";
  user_id: string;
  multi_users: { user_id: string; vid: UserId | "" }[];
  agentid: string;
}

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
  /** Makes an address of the organisation's own ready for this person. Others are refused: no ticket may reach them. */
  "workbench/replaceUrl": { args: { userId: UserId; url: string }; data: { url: string; st: string; vid: UserId } };
  /** Whom a web application wants called. The code was given to it, and soon runs out. */
  "workbench/checkLaunchCode": { args: { launch_code: string }; data: Launch };
  "workbench/syncCorpApp": { args: void; data: void };
}
