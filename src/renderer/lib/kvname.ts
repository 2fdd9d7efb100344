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

/** The values in the engine's key-value store, stored as JSON. */
export interface StoredValues {
  ELECTRON_userSetting: SettingsDocument;
  ELECTRON_inviteReason: {
    message: string;
    reason: string;
    placeholder: string;
    conversationId: ConversationId;
    userIdArr: UserId[];
  };
  /** These two are only removed, never written. */
  ELECTRON_forwardInfo: never;
  ELECTRON_readInfoMessage: never;
  kLoginAuthTypeKey: number;
  kThirdAuthTypeModifyPwdUrl: string;
  has_show_translate_info_dialog: true;
  lastInstallDialogData: { lastShowVersion: string; showCount: number; date: number };
  statistic_can_report: true;
  statistic_report_time: number;
}
