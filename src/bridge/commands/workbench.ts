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

/** What a page says that is signed with the secret of its application. The address is the page's own. */
export interface SignedPage {
  timestamp: string | number;
  noncestr: string;
  url: string;
  signature: string;
}

/** Lets somebody in at one of the organisation's own sites, for a while. */
export interface SiteTicket {
  userId: UserId;
  st: string;
  cst: string;
  deviceid: string;
}

export type AppEvent =
  /** Somebody opens an application. `landingType`: 1 its conversation, 2 its page. */
  | { appId: AppId; eventType: 3; landingType: 1 | 2 }
  /** Somebody presses an item of its menu: its answer comes into its conversation, like any message. */
  | { appId: AppId; eventType: 1; key: string };

export interface WorkbenchCommands {
  /** What this person may see, in the order shown. Those that the person has chosen are in `commonAppList` too. */
  "workbench/getWorkbenchApps": {
    args: void | object;
    data: {
      appGroupList: WorkbenchGroup[];
      groupAppMap: Record<string, WorkbenchApp[]>;
      commonAppList: WorkbenchApp[];
    };
  };
  /** Refused for an application that this person may not use. */
  "workbench/getCorpAppInfo": { args: { appid: AppId | string }; data: WorkbenchApp };
  "workbench/getCorpAppInfoWithAgentId": { args: { agentId: number }; data: WorkbenchApp };
  /** Which of these script functions the application may use. Refused when the page is not its own. */
  "workbench/checkJsAPI": {
    args: SignedPage & { appid: AppId | string; jsapilist: string[] };
    data: { jsAPIList: string[] };
  };
  /** Which application a page belongs to. */
  "workbench/checkJsAppConf": { args: SignedPage & { agentid: string; corpid: string }; data: { appid: AppId } };
  /** For the page at this address, which has to lie on a site of the organisation's own: others are refused. */
  "workbench/exchangeSt": { args: { url: string }; data: SiteTicket };
  /** People as the application knows them. Each of them comes back in one of the lists. */
  "workbench/checkAgentUsersVisible": {
    args: { userList: string[]; agentId: number | string };
    data: { visible_list: string[]; invisible_list: string[]; invalid_list: string[] };
  };
  /** Keeps a file of this machine for web applications. */
  "workbench/jsApiUploadMedia": { args: { path: string }; data: { mediaId: string } };
  /** Answers the absolute path at which the file lies then. */
  "workbench/jsApiDownloadMedia": { args: { meidaId: string }; data: { mediaId: string } };
  /** 1: in the group of those that the person has chosen. */
  "workbench/reportAppClick": { args: { isCommonApp: 0 | 1 }; data: void };
  "workbench/reportAppEvent": { args: AppEvent; data: void };
  /** Whether an address has to pass the organisation's sign-in first, and where that is. */
  "workbench/checkOAuth": { args: { url: string }; data: { needOAuth: boolean; redirectUrl: string } };
  /** Makes an address of the organisation's own ready for this person. Others are refused: no ticket may reach them. */
  "workbench/replaceUrl": { args: { userId: UserId; url: string }; data: { url: string; st: string; vid: UserId } };
  /** Whom a web application wants called. The code was given to it, and soon runs out. */
  "workbench/checkLaunchCode": { args: { launch_code: string }; data: Launch };
  /** Looks whether anything differs from what this client knows. Then "workbench/appChange" tells it. */
  "workbench/syncCorpApp": { args: void; data: void };
}
