import type { Reader } from "./database.ts";

/** Features that the organisation has switched on, and other settings, as JSON values. */
export const switchTable = `
  CREATE TABLE switches (key TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT, WITHOUT ROWID;
  INSERT INTO switches VALUES
    ('isOpenQZ248CloudService', 'true'),
    ('isOpenFileCheck', 'false'),
    ('isNickNameHasPriority', 'false'),
    ('kQZ160VoiceToText', 'true'),
    ('qz140_3rd_partyencryption', 'false'),
    ('qz160_message_receipt', 'true'),
    ('qz160ApplyNewDevice', 'true'),
    ('qz210_remote_assistance', 'true'),
    ('qz220_external_group_management', 'true'),
    ('qz220_multi_group_manager', 'true'),
    ('qz240_100wOrganization', 'false'),
    ('qz244_disable_device_change_pass', 'false'),
    ('qz244_download_files_automatically', 'true'),
    ('qz244_forbidden_quitroom', 'true'),
    ('qz244_nocheck_mobile', 'true'),
    ('qz247_government', 'false'),
    ('qz254_unit_arch', 'false'),
    ('qz254_useragent_add_agency', 'false'),
    ('qz255_play_custom_sound', 'false'),
    ('qz255_saas_service_login_optimization', 'false'),
    ('qz255_show_mark_unread', 'true'),
    ('qz256_5000_crowd_chat', 'false'),
    ('qz256_hide_organization_memeber_count', 'false'),
    ('qz27_custom_at_order', 'false'),
    ('autoDownloadSize', '3072'),
    ('qz170_query_online_status_interval', '180'),
    ('qz170_room_online_query_limit', '2000'),
    ('qz254_revoke_time_setting', '1440'),
    ('qz256_pc_focus_tab', '0'),
    ('kCurrentVersionKey', '"2.7.0"'),
    ('external_share_tips', '""'),
    ('qz254_external_conversation_tips', '""'),
    ('qz254_external_conversation_tips_url', '""');`;

/** The value, or undefined for an unknown key. */
export function switchValue(organisation: Reader, key: string): boolean | number | string | undefined {
  const stored = organisation.row<{ value: string }>`SELECT value FROM switches WHERE key = ${key}`;
  return stored && JSON.parse(stored.value);
}
