import type { ValueOf } from "../valueOf.ts";

/** Settings of an organisation that have a value. */
export const CorpInfoKey = {
  noEditFields: "noEditFields",
  isOpenContactWatermark: "isOpenContactWatermark",
  IsOpenRoomWaterMark: "IsOpenRoomWaterMark",
  isOpenImageWatermark: "isOpenImageWatermark",
  isOpenCalendarWatermark: "isOpenCalendarWatermark",
  customWaterMarkingWording: "customWaterMarkingWording",
  chatTitleInfo: "chatTitleInfo",
  maxTransferFileSize: "maxTransferFileSize",
  waterMarkDisplayField: "waterMarkDisplayField",
} as const;
export type CorpInfoKey = ValueOf<typeof CorpInfoKey>;

/** Features that an organisation switches on or off. */
export const FeatureSwitchKey = {
  isOpenFileCheck: "isOpenFileCheck",
  useCustomAtOrder: "qz27_custom_at_order",
  isReadReceiptMode: "isReadReceiptMode",
  playCustomSound: "qz255_play_custom_sound",
  qz247_government: "qz247_government",
  serviceVersion: "kCurrentVersionKey",
  useragentAddAgency: "qz254_useragent_add_agency",
  hiddenOrganizationMemberCount: "qz256_hide_organization_memeber_count",
  showMarkUnread: "qz255_show_mark_unread",
  isAutoDownload: "qz244_download_files_automatically",
  autoDownloadSize: "autoDownloadSize",
  partyencryption3rd: "qz140_3rd_partyencryption",
  organization100w: "qz240_100wOrganization",
  nocheckMobile: "qz244_nocheck_mobile",
  queryLimit: "qz170_room_online_query_limit",
  statusInterval: "qz170_query_online_status_interval",
  translateVoiceMenu: "kQZ160VoiceToText",
  isNickNameHasPriority: "isNickNameHasPriority",
  pcFocusTab: "qz256_pc_focus_tab",
  externalShareTips: "external_share_tips",
  externalConvTips: "qz254_external_conversation_tips",
  externalConvTipsUrl: "qz254_external_conversation_tips_url",
  forbidQuitRoom: "qz244_forbidden_quitroom",
  revokeTimeSetting: "qz254_revoke_time_setting",
  saasServiceLoginOpt: "qz255_saas_service_login_optimization",
  supportMaxChatCount: "qz256_5000_crowd_chat",
  showGroupAdminManage: "qz220_multi_group_manager",
  externalGroupManagement: "qz220_external_group_management",
  qz254_unit_arch: "qz254_unit_arch",
  isOpenAssitant: "qz210_remote_assistance",
  messageReceipt: "qz160_message_receipt",
  applyNewDevice: "qz160ApplyNewDevice",
} as const;
export type FeatureSwitchKey = ValueOf<typeof FeatureSwitchKey>;

/** Places with a watermark that are named by a number instead of a `CorpInfoKey`. */
export const WatermarkScene = {
  OPEN_WEBVIEW_WATERMARKING: 128,
  OPEN_USER_AVATAR_WATERMARKING: 256,
} as const;
export type WatermarkScene = ValueOf<typeof WatermarkScene>;

export type CorpConfigKey = FeatureSwitchKey | CorpInfoKey | WatermarkScene;

/** Why a part of the directory cannot be read. */
export const DirectoryRefusal = {
  /** The unit is being loaded. A push tells when it is there. */
  loading: 100,
  /** The directory is hidden from this person. */
  hidden: 200,
} as const;
