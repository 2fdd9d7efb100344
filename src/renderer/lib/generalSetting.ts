import type { SettingsCommands } from "../../bridge/commands/profileSettings.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { ResultOf } from "../../bridge/native.ts";
import { ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import type { GeneralSetting } from "../../bridge/settings.ts";
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { KB_IN_MB, toMegabytes } from "../../common/downloadSize.ts";
import { corpConfig } from "./corpConfig.ts";
import { requestInTime } from "./requestInTime.ts";
import { getItem, setItem } from "./userSetting.ts";

type Operation = SettingsCommands["profile/OperationGeneralSetting"]["args"]["operation"];
export type GeneralChange = Exclude<Operation, "get">;

const SUGGESTED_MB = 3;

/** Changes one value. For other windows the host keeps a copy of the record, also if this one closes at once. */
export function updateSettingGenery<Key extends keyof GeneralSetting>(
  operation: GeneralChange,
  key: Key,
  value: GeneralSetting[Key],
): Promise<ResultOf<"profile/OperationGeneralSetting">>;
export function updateSettingGenery(operation: GeneralChange, key: keyof GeneralSetting, value: unknown) {
  const answer = requestInTime("profile/OperationGeneralSetting", { operation, [key]: value });
  // The main window downloads files automatically by these two values. It asks the engine after this change.
  if (key === "isAutoDownload" || key === "autoDownloadSize") corpConfig.refreshForAllWindows(FeatureSwitchKey[key]);
  return answer;
}

/**
 * The person's settings with the size in MB. A new rule of the organisation for automatic downloads is applied once;
 * after that the person decides. Nothing when the engine does not answer.
 */
export async function updateFileDownLoadSetting(): Promise<GeneralSetting | undefined> {
  const { code, data } = await request("profile/OperationGeneralSetting", { operation: "get" });
  if (code !== 0) return undefined;
  const { isAutoDownloadFromAdmin } = data;

  const isNews = (await getItem("isAutoDownloadFromAdmin", true)) !== isAutoDownloadFromAdmin;
  const isAutoDownload = isNews ? isAutoDownloadFromAdmin : data.isAutoDownload;
  const autoDownloadSize = isNews ? SUGGESTED_MB : toMegabytes(data.autoDownloadSize);
  if (isNews) {
    await setItem("isAutoDownloadFromAdmin", isAutoDownloadFromAdmin);
    corpConfig.refreshForAllWindows(FeatureSwitchKey.isAutoDownload);
  }

  if (data.isAutoDownload !== isAutoDownload) {
    await updateSettingGenery("modifyAutoDownload", "isAutoDownload", isAutoDownload);
  }
  const sizeInEngine = autoDownloadSize * KB_IN_MB;
  if (data.autoDownloadSize !== sizeInEngine) {
    updateSettingGenery("modifyAutoDownloadSize", "autoDownloadSize", sizeInEngine);
  }
  return { ...data, isAutoDownload, autoDownloadSize };
}

/** After a sign-in: gives all windows the person's settings and folders. */
export async function shareGeneralSetting(): Promise<void> {
  const setting = await updateFileDownLoadSetting();
  if (!setting) return;
  const { basePath = "", dataPath = "", logPath = "" } = setting;
  await Promise.all([
    ipcSetGlobalAttr("homeDir", basePath),
    ipcSetGlobalAttr("dataDir", dataPath),
    ipcSetGlobalAttr("logDir", logPath),
    setItem("OperationGeneralSetting", setting),
  ]);
}
