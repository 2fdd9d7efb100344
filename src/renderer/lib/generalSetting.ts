import type { SettingsCommands } from "../../bridge/commands/profileSettings.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { ResultOf } from "../../bridge/native.ts";
import { ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import type { GeneralSetting } from "../../bridge/settings.ts";
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { corpConfig } from "./corpConfig.ts";
import { requestInTime } from "./requestInTime.ts";
import { getItem, setItem } from "./userSetting.ts";

type Answer = ResultOf<"profile/OperationGeneralSetting">;
type Operation = SettingsCommands["profile/OperationGeneralSetting"]["args"]["operation"];
export type GeneralChange = Exclude<Operation, "get">;

export const KB_IN_MB = 1024;
const SUGGESTED_MB = 3;

/** The engine counts in KB, people in MB. Old clients have stored MB, so a very small number is taken for MB. */
function toMegabytes(size: number): number {
  return size < KB_IN_MB ? size : size / KB_IN_MB;
}

/**
 * Reads the record with "get", otherwise changes one value of it. The result is stored in the settings document for
 * other windows. Returns the answer to the change.
 */
export async function updateSettingGenery(operation: "get"): Promise<Answer>;
export async function updateSettingGenery<Key extends keyof GeneralSetting>(
  operation: GeneralChange,
  key: Key,
  value: GeneralSetting[Key],
): Promise<Answer>;
export async function updateSettingGenery(
  operation: Operation,
  key?: keyof GeneralSetting,
  value?: unknown,
): Promise<Answer> {
  const answer = await requestInTime("profile/OperationGeneralSetting", { operation, ...(key && { [key]: value }) });
  // The main window downloads files automatically by these two values.
  if (key === "isAutoDownload" || key === "autoDownloadSize") corpConfig.refreshForAllWindows(FeatureSwitchKey[key]);
  if (answer.code !== 0) return answer;
  const { code, data } = key ? await requestInTime("profile/OperationGeneralSetting", { operation: "get" }) : answer;
  if (code !== 0 || !data) return answer;
  const autoDownloadSize = toMegabytes(data.autoDownloadSize);
  await setItem("OperationGeneralSetting", { ...data, autoDownloadSize }, true);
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
