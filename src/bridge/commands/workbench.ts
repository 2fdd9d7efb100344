import type { UserId } from "../ids.ts";
import type { AppId, WorkbenchApp, WorkbenchGroup } from "../workbench.ts";

export interface Launch {
  type: "single_voip" | "multi_voip";
  /** Empty when the named person does not belong to the organisation. */
  vid: UserId | "";
  user_id: string;
  multi_users: { user_id: string; vid: UserId | "" }[];
  agentid: string;
}

/** What a page has signed with its application's secret. The address is that of the page. */
export interface SignedPage {
  timestamp: string | number;
  noncestr: string;
  url: string;
  signature: string;
}

/** A ticket that signs somebody in at one of the organisation's sites. It expires. */
export interface SiteTicket {
  userId: UserId;
  st: string;
  cst: string;
  deviceid: string;
}

export type AppEvent =
  /** An application was opened. `landingType`: 1 its conversation, 2 its page. */
  | { appId: AppId; eventType: 3; landingType: 1 | 2 }
  /** An item of its menu was clicked. The answer comes as a message in its conversation. */
  | { appId: AppId; eventType: 1; key: string };

export interface WorkbenchCommands {
  /**
   * The applications that this person may use, in the order shown. Those that the person has chosen are in
   * `commonAppList` too.
   */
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
  /** Which of these script functions the application may use. Refused for a page that does not belong to it. */
  "workbench/checkJsAPI": {
    args: SignedPage & { appid: AppId | string; jsapilist: string[] };
    data: { jsAPIList: string[] };
  };
  /** The application to which a page belongs. */
  "workbench/checkJsAppConf": { args: SignedPage & { agentid: string; corpid: string }; data: { appid: AppId } };
  /** Gives a ticket to the page at this address. Only for the organisation's own sites. */
  "workbench/exchangeSt": { args: { url: string }; data: SiteTicket };
  /** Finds people by the application's own ids. Each id is in one of the two lists. */
  "workbench/checkAgentUsersVisible": {
    args: { userList: string[]; agentId: number | string };
    data: { visible_list: string[]; invisible_list: string[]; invalid_list: string[] };
  };
  /** Stores a file of this machine for web applications. */
  "workbench/jsApiUploadMedia": { args: { path: string }; data: { mediaId: string } };
  /** Answers the absolute path of the downloaded file. */
  "workbench/jsApiDownloadMedia": { args: { meidaId: string }; data: { mediaId: string } };
  /** 1: the application was in the group of those that the person has chosen. */
  "workbench/reportAppClick": { args: { isCommonApp: 0 | 1 }; data: void };
  "workbench/reportAppEvent": { args: AppEvent; data: void };
  /** Whether an address needs the organisation's sign-in first, and the address of that. */
  "workbench/checkOAuth": { args: { url: string }; data: { needOAuth: boolean; redirectUrl: string } };
  /** Adds the person's ticket to an address of the organisation. Refused for others, which must not get a ticket. */
  "workbench/replaceUrl": { args: { userId: UserId; url: string }; data: { url: string; st: string; vid: UserId } };
  /** The people whom a web application wants to call. The code comes from the application and expires soon. */
  "workbench/checkLaunchCode": { args: { launch_code: string }; data: Launch };
  /** Compares the workbench with what this client knows. A difference comes as the push "workbench/appChange". */
  "workbench/syncCorpApp": { args: void; data: void };
}
