import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { SettingsDocument } from "../../bridge/settings.ts";

export const kvname = {
  userSetting: "ELECTRON_userSetting",
  inviteReason: "ELECTRON_inviteReason",
  forwardInfo: "ELECTRON_forwardInfo",
  readInfoMessage: "ELECTRON_readInfoMessage",
  loginAuthTypeKey: "kLoginAuthTypeKey",
  thirdAuthModifyPwdUrl: "kThirdAuthTypeModifyPwdUrl",
} as const;

/** What lies under each key of the engine's key-value store, as JSON. */
export interface StoredValues {
  ELECTRON_userSetting: SettingsDocument;
  ELECTRON_inviteReason: {
    message: string;
    reason: string;
    placeholder: string;
    conversationId: ConversationId;
    userIdArr: UserId[];
  };
  /** Nobody writes these two: they are only removed. */
  ELECTRON_forwardInfo: never;
  ELECTRON_readInfoMessage: never;
  kLoginAuthTypeKey: number;
  kThirdAuthTypeModifyPwdUrl: string;
  has_show_translate_info_dialog: true;
  lastInstallDialogData: { lastShowVersion: string; showCount: number; date: number };
  statistic_can_report: true;
  statistic_report_time: number;
}
