import type { Locale } from "../../common/texts.ts";
import type { UserId } from "../ids.ts";
import type { GeneralSetting } from "../settings.ts";

type GeneralOperation =
  | "get"
  | "modifyAutoStart"
  | "modifyAutoLogin"
  | "modifyCloseExit"
  | "modifyLeftBubleMode"
  | "modifyFontSize"
  | "modifyFileDownloadPath"
  | "modifyAutoDownload"
  | "modifyAutoDownloadSize";

export interface SettingsCommands {
  /** `autoDownloadSize` is in KB. */
  "profile/OperationGeneralSetting": {
    args: { operation: GeneralOperation } & Partial<GeneralSetting>;
    data: Required<GeneralSetting>;
  };
  "profile/OperationMessageSetting": {
    args: {
      operation: "get" | "modifyShowMessageTips" | "modifyShowMessage";
      isShowTips?: boolean;
      isShowSummary?: boolean;
    };
    data: { isShowTips: boolean; isShowSummary: boolean; containExternalImportantContact: boolean };
  };
  /** Every operation answers the whole list. */
  "profile/OperationImportantContacts": {
    args: { operation: "get" | "query" | "add" | "delete" | "update"; userIds?: UserId[] };
    data: { userIdList: UserId[]; isImportantContact?: boolean };
  };
  "profile/getPackageName": { args: void; data: { packageName: string } };
  "profile/setPreferedLanguage": { args: { lang: Locale }; data: void };
  "profile/isOpenRemoteAssist": { args: void; data: { isOpen: boolean } };
  "profile/setOpenRemoteAssist": { args: { isOpen: boolean }; data: void };
  "profile/getCorpInfo": { args: { corpInfo_key: CorpInfoName }; data: CorpInfo };
  "profile/syncCorpConfig": { args: void; data: void };
  "profile/CanLoginAdminBackground": { args: void; data: { result: number }; beside: { result: number } };
  /** The address of the administration console, for those who may use it. */
  "message/getAdminUrl": { args: { messageType: number; url: string; loginType: string }; data: { url: string } };
  "profile/changeOlineStatus": { args: { status: number }; data: void };
  /** The states come as the push `users/onlineStatusChange`. */
  "conversation/queryUsersOnlineStatus": { args: { userIds: UserId[] }; data: void };
  "profile/rest": { args: { state: "restNone" | "restShort" | "restOffDuty" }; data: void };
  "profile/isResting": { args: void; data: { isResting: boolean } };
  "profile/activeMainWindow": { args: { isActive: number }; data: void };
}

/** Values of the organisation. `profile/getCorpInfo` answers each key with fields of its own. */
export type CorpInfo = Partial<{
  noEditDefaultFields: number[];
  noEditCustomFields: string[];
  noEditFields: { noEditDefaultFields: number[]; noEditCustomFields: string[] };
  maxTransferFileSize: number;
  urlProtocolWhitelist: string[];
  isOpenContactWatermark: boolean;
  IsOpenRoomWaterMark: boolean;
  isOpenImageWatermark: boolean;
  isOpenCalendarWatermark: boolean;
  customWaterMarkingWording: string;
  waterMarkDisplayFields: number[];
  waterMarkDisplayField: number[];
  waterMarkDisplayField_ids: string[];
  isShowMobile: boolean;
  isShowTel: boolean;
  isShowEmail: boolean;
  isShowParty: boolean;
  isShowDuty: boolean;
}>;

export type CorpInfoName =
  | "noEditFields"
  | "maxTransferFileSize"
  | "urlProtocolWhitelist"
  | "isOpenContactWatermark"
  | "IsOpenRoomWaterMark"
  | "isOpenImageWatermark"
  | "isOpenCalendarWatermark"
  | "customWaterMarkingWording"
  | "waterMarkDisplayField"
  | "chatTitleInfo";
