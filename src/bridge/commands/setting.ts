import type { LogType, ReportStringType } from "../../common/codes/statistics.ts";
import type { VersionData } from "../update.ts";

export interface SettingCommands {
  "setting/getProxyInfo": {
    args: void | object;
    data: ProxySettings & {
      proxyType: "" | ProxyType;
      /** The organisation has a proxy of its own for web apps. */
      proxyHasSmartProxy: boolean;
      proxySamrtServerAddress: string;
      proxySmartServerPort: number;
      proxyHeaderSmartProxyFlag: string;
    };
  };
  "setting/setProxy": { args: ProxySettings & { proxyType: "none" | ProxyType }; data: void };
  /** An empty address and port 0 when the desktop uses none. */
  "settings/getSystemBrowserProxy": { args: object; data: { ip: string; port: number } };

  /** The address of the organisation's site, its terms of use or its privacy rules. */
  "setting/getAdminConfigUrl": { args: { suffix: "/" | "/eula" | "/privacy" }; data: { url: string } };
  "setting/hasMaps": { args: void; data: { hasMaps: boolean } };
  /** One tile of a map, by the numbers that map services use. */
  "setting/getMapPicture": { args: { zoom: number; x: number; y: number }; data: { path: string } };
  "setting/getPCTabAppInfo": { args: void | object; data: TabApp };
  "setting/getPCH5WorkbenchTabInfo": { args: void | object; data: WebWorkbench };
  "setting/enableConsoleLog": { args: { enableConsoleLog: boolean }; data: void };

  "setting/getUpdateInfo": { args: void; data: VersionData };
  /** The next download starts from the beginning. */
  "setting/resetCheckUpdateState": { args: void; data: void };

  "restricted/getNetStatus": { args: void | object; data: { netStatus: number } };
  "restricted/getRestrictedType": { args: void | object; data: MessageRestrictions };

  "statistic/report": { args: { reportStringType: ReportStringType }; data: void };
  "statistic/reportNetworkLog": { args: { logType: LogType }; data: void };
}

export type ProxyType = "http" | "sock5s";

export interface ProxySettings {
  proxyUseBrowser: boolean;
  proxyServerAddress: string;
  /** 0 when there is no proxy. */
  proxyServerPort: number;
  proxyAccount: string;
  proxyPassword: string;
  /** These four choose what uses the proxy: messages, the built-in browser, calls and cloud services. */
  proxyIm: boolean;
  proxyInnerBrowser: boolean;
  proxyVoip: boolean;
}

/** A web application with a tab of its own in the main window. */
export interface TabApp {
  show: boolean;
  appId: string;
  content_url: string;
  tab_title: string;
  isCustomSetting: boolean;
  select_icon: string;
  default_icon: string;
}

/** A web application that is shown instead of the workbench. Both texts are empty when there is none. */
export interface WebWorkbench {
  appId: string;
  content_url: string;
}

/** What must not be sent from the inner to the outer network, and the other way. */
export interface MessageRestrictions {
  in2out: RestrictionRules;
  out2in: RestrictionRules;
}

export interface RestrictionRules {
  restrictedVideo: boolean;
  restrictedImage: boolean;
  restrictedVoice: boolean;
  restrictedAllFile: boolean;
  /** File extensions without a dot. */
  restrictedFileType: string[];
  clickTips: string;
}
