import type { Locale } from "../common/texts.ts";
import type { Bounds, Size } from "./geometry.ts";
import type { UserId } from "./ids.ts";

/** What the client remembers on this machine: values of the installation, and one record for each person. */
export type SettingsDocument = Partial<InstallationSettings> & {
  [user: UserId]: Partial<PersonalSettings> | undefined;
};

export interface InstallationSettings {
  lastLoginUserId: UserId;
  /** Where the main window is when it does not fill the screen. */
  mainWinSize: Size & { winX: number; winY: number; isMaximized?: boolean };
  /** Accelerator of each action; 1 under the action's name with "_set" when a person chose it, an empty one too. */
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
  /** The engine's record as it was last read; an older one may lack fields. */
  OperationGeneralSetting: Partial<GeneralSetting>;
  isAutoDownloadFromAdmin: boolean;
  isNocheckMobile: boolean | "true";
  langSetting: "system" | Locale;
  isShowTips: boolean;
  isShowMsgSummary: boolean;
  containExternalImportantContact: boolean;
  importantContactUserIds: UserId[];
  isRevokeFuncUsed: boolean;
  isReditFuncUsed: boolean;
  isCloudUpdateTipsShow: boolean;
  "history:message_key": string;
  browserWinSize: Bounds;
  interface_debug_favorite_List: DebugCommandEntry[];
  interface_debug_history_List: DebugCommandEntry[];
}

export interface GeneralSetting {
  /** MB here, KB in the engine. */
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

/** Requests for a code to one number or address: the latest one's time, and how many since a day without any. */
export interface VerifyCodeEntry {
  date: number;
  count: number;
}

export interface DebugCommandEntry {
  invoke: string;
  params: string;
}
