import type { Locale } from "../common/texts.ts";
import type { Bounds, Size } from "./geometry.ts";
import type { UserId } from "./ids.ts";

/** What the client stores on this machine: values of the installation, and one record for each person. */
export type SettingsDocument = Partial<InstallationSettings> & {
  [user: UserId]: Partial<PersonalSettings> | undefined;
};

export interface InstallationSettings {
  lastLoginUserId: UserId;
  /** The bounds of the main window when it is not maximised. */
  mainWinSize: Size & { winX: number; winY: number; isMaximized?: boolean };
  /**
   * The accelerator of each action, empty for none. A person's own choice is marked by 1 under the action's name with
   * "_set".
   */
  hotKeys: Record<string, string | 1>;
  /** "1": Enter sends. "2": Ctrl+Enter sends. */
  sendMessageKey: "1" | "2";
  verifyCodeRecord: Record<string, VerifyCodeEntry>;
  homeChat: number;
  homeEditor: number;
  homeSideBar: number;
  homeSearchList: number;
  workbanch: number;
  historySearch: number;
}

export interface PersonalSettings {
  userInfo: { userId: UserId };
  /** The engine's record when it was last read. One of an older client may lack fields. */
  OperationGeneralSetting: Partial<GeneralSetting>;
  isAutoDownloadFromAdmin: boolean;
  isNocheckMobile: boolean | "true";
  langSetting: "system" | Locale;
  isShowTips: boolean;
  isShowMsgSummary: boolean;
  containExternalImportantContact: boolean;
  isRevokeFuncUsed: boolean;
  isReditFuncUsed: boolean;
  isCloudUpdateTipsShow: boolean;
  "history:message_key": string;
  /** Of the window for web pages that was closed last. For one that filled the screen, the size with which it had opened. */
  browserWinSize: Bounds & { isMaximized?: boolean };
  /** Ids of received files that the safety check has stopped. */
  heldBackFiles: string[];
  interface_debug_favorite_List: DebugCommandEntry[];
  interface_debug_history_List: DebugCommandEntry[];
}

export interface GeneralSetting {
  /** In MB here, in KB in the engine. */
  autoDownloadSize: number;
  fileDownloadPath: string;
  fontSize: 0 | 1 | 2 | 3;
  isAutoDownload: boolean;
  isAutoLogin: boolean;
  isAutoStart: boolean;
  isShowRemote: boolean;
  isCloseExit: boolean;
  isLeftBubleMode: boolean;
  isAutoDownloadFromAdmin: boolean;
  isExistAutoDownloadFileSetting: boolean;
  basePath?: string;
  dataPath?: string;
  logPath?: string;
}

/**
 * Requests for a code to one number or address: the time of the last one, and their number since the last day without
 * any.
 */
export interface VerifyCodeEntry {
  date: number;
  count: number;
}

export interface DebugCommandEntry {
  invoke: string;
  params: string;
}
