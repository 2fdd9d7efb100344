/*
 * Decides whether an offered version is newer than the running client, works out where its package
 * lies on disk, and downloads it or finds it there. A version that fails `isVersion` is never
 * newer and gets an empty path. The path from `getUpgradePackagePath` is both where a download is
 * saved and where the file is looked for afterwards, so the two must stay the same. Where the file
 * turns out to be missing, the check state is reset before anything else is tried.
 */
import type { UpdatePackageRequest } from "../../bridge/commands/features.ts";
import { request } from "../../bridge/ipcBridge.ts";
import { ipcGetGlobalAttr, ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import type { VersionData } from "../../bridge/update.ts";
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { type Manifest, manifest } from "../../common/manifest.ts";
import { UPDATE_FOLDER, updatePackageName } from "../../common/updatePackage.ts";
import { isVersion } from "../../common/versions.ts";
import { isFileExist } from "./files.ts";
import { log } from "./log.ts";
import { compareVersion } from "./permission/util.ts";
import { isMac, isWin32 } from "./platform.ts";
import { requestInTime } from "./requestInTime.ts";
import { getSwitch } from "./switches.ts";

type Downloaded = { isThere: true } | { isThere: false; reason?: string };

const MOST_ATTEMPTS = 2;
const FORCED = 1;

export const isForced = ({ type }: VersionData): boolean => type === FORCED;

/** The notes of a version, with line breaks. */
export const notesOf = ({ tips = "" }: VersionData): string => tips.replaceAll("↵", "\n");

/** Whether the offer is newer than this client. A version with three parts stands for its first build. */
export function pushVersionIsBeyoundVersion(offer: VersionData | undefined, running: Manifest = manifest): boolean {
  if (!offer || !isVersion(offer.version)) return false;
  const offered = offer.version.split(".");
  // "2.7.91102" becomes 2.7.91102.0 and so is not newer than build 42 of the same version. "2.8"
  // becomes 2.8.0, which still has three parts, so the running build stays out of the comparison.
  if (offered.length < 4) offered.push("0");
  const present = running.version.split(".");
  if (present.length < offered.length) present.push(running.build.buildVersion ?? "");
  // The first differing part decides, compared as a number: for 2.6.99999.99 against 2.7.91102
  // that is 6 against 7, and the later parts no longer matter. Equal versions give -1 and are not
  // newer.
  const place = present.findIndex((part, at) => Number(part) !== Number(offered[at] ?? 0));
  return place >= 0 && Number(offered[place] ?? 0) > Number(present[place]);
}

/** Without `versionData` the check has failed. */
export async function checkUpdate(): Promise<{ versionData?: VersionData; needUpdate: boolean }> {
  const { code, data } = await requestInTime("setting/getUpdateInfo");
  if (code !== 0) return { needUpdate: false };
  // The server's word alone is not enough: an offer that is not above the running version needs no
  // update.
  return { versionData: data, needUpdate: data.hasNewVersion && pushVersionIsBeyoundVersion(data) };
}

/** The path of a version's package. Empty if the version is not made of digits and dots. */
export async function getUpgradePackagePath(version: string): Promise<string> {
  // The version becomes part of a file name, so one like "2.7/../../x" would lead out of the
  // update folder.
  if (!isVersion(version)) return "";
  const platform = isMac() ? "darwin" : isWin32() ? "win32" : "linux";
  const separator = isWin32() ? "\\" : "/";
  const name = updatePackageName(version, await agencyName(), platform);
  return [await ipcGetGlobalAttr("homeDir"), UPDATE_FOLDER, name].join(separator);
}

async function agencyName(): Promise<string> {
  const { code, data } = await request("profile/getAdminServerConfig");
  return code === 0 ? data.agencyName : "";
}

/** Whether the package of this version is downloaded. */
export async function isPackageReady(version: string): Promise<boolean> {
  const { code, data } = await request("features/getValue", { key: "UpdateVersion" });
  // The recorded version must be the one asked for, because a package of another version is of no
  // use here. An empty version is never ready, even if the recorded value is empty too.
  if (!version || code !== 0 || data.value !== version) return false;
  if (await isFileExist(await getUpgradePackagePath(version), false)) return true;
  await request("setting/resetCheckUpdateState");
  return false;
}

/** Downloads a package. If the file is missing afterwards, it is tried once more. */
export async function downloadPackage(
  offer: VersionData,
  command: "features/downloadUpdatePackage" | "features/silentDownloadUpdatePackage",
): Promise<Downloaded> {
  // Built once, so that both attempts save to the very path that is looked at after each of them.
  const asked = await packageRequest(offer);
  for (let attempt = 1; attempt <= MOST_ATTEMPTS; attempt++) {
    const { code, message } = await request(command, asked);
    log(`[upgrade] download ${attempt} of ${offer.version}: ${code}`);
    // An error code ends the loop at once. Only a download that reports success without leaving a
    // file gets the second attempt, and if that fails too, the result has no reason.
    if (code !== 0) return { isThere: false, reason: message };
    if (await isFileExist(asked.save_file_path, false)) return { isThere: true };
    await request("setting/resetCheckUpdateState");
  }
  return { isThere: false };
}

async function packageRequest(offer: VersionData): Promise<UpdatePackageRequest> {
  // An empty `url` gives way to `file_url`. A size that is missing or not a number is sent as 0,
  // and fractions are cut off.
  const { version, url, file_url = "", fileId = "", fileSize } = offer;
  return {
    file_url: url || file_url,
    file_id: fileId,
    file_size: Math.trunc(Number(fileSize) || 0),
    version,
    save_file_path: await getUpgradePackagePath(version),
  };
}

export async function getDownloadState(): Promise<boolean> {
  // An attribute that was never set counts as no download.
  return (await ipcGetGlobalAttr("upgradepack_downloading")) === true;
}

export function setDownloadState(isDownloading: boolean): Promise<void> {
  return ipcSetGlobalAttr("upgradepack_downloading", isDownloading);
}

/** Cancels the download that the person has started. */
export async function abortCurrentTask(): Promise<void> {
  const taskId = await ipcGetGlobalAttr("currentDownloadTaskId");
  log(`[upgrade] abort task ${taskId}`);
  // An empty id or "0" means that there is nothing to abort.
  if (taskId && taskId !== "0") await request("utils/abortTask", { taskId });
}

/** Whether the organisation's server is new enough for the cloud service. */
export async function isCloudServerVersion(): Promise<boolean> {
  return compareVersion(String((await getSwitch(FeatureSwitchKey.serviceVersion)) || ""));
}
