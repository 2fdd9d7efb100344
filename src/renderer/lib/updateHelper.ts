import { request } from "../../bridge/ipcBridge.ts";
import { ipcGetGlobalAttr, ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import type { VersionData } from "../../bridge/update.ts";
import { machInfoOf } from "../../common/machInfos.ts";
import { type Manifest, manifest } from "../../common/manifest.ts";
import { isVersion } from "../../common/versions.ts";
import { isMac, isWin32 } from "./platform.ts";

const PREFIX = "DezazIduze_";

/** A version of three parts stands for its first build, a running one for the build that it is. */
export function pushVersionIsBeyoundVersion(offer: VersionData | undefined, running: Manifest = manifest): boolean {
  if (!offer || !isVersion(offer.version)) return false;
  const offered = offer.version.split(".");
  if (offered.length < 4) offered.push("0");
  const present = running.version.split(".");
  if (present.length < offered.length) present.push(running.build.buildVersion ?? "");
  const place = present.findIndex((part, at) => Number(part) !== Number(offered[at] ?? 0));
  return place >= 0 && Number(offered[place] ?? 0) > Number(present[place]);
}

export async function checkUpdate(): Promise<{ versionData?: VersionData; needUpdate: boolean }> {
  const { code, data } = await request("setting/getUpdateInfo");
  if (code !== 0) return { needUpdate: false };
  return { versionData: data, needUpdate: data.hasNewVersion && pushVersionIsBeyoundVersion(data) };
}

/** Where the package of a version is kept. The empty text for anything else than digits and dots. */
export async function getUpgradePackagePath(version: string): Promise<string> {
  if (!isVersion(version)) return "";
  const separator = isWin32() ? "\\" : "/";
  return [await ipcGetGlobalAttr("homeDir"), "updateFile", await packageName(version)].join(separator);
}

async function packageName(version: string): Promise<string> {
  const { buildVersion = "", extraMetadata } = manifest.build;
  const { channelId, packageType } = extraMetadata;
  const name = PREFIX + (packageType === "common" ? "" : `${await agencyName()}_`) + version;
  if (isMac()) return `${name}.${buildVersion}.dmg`;
  if (isWin32()) return version.split(".").length < 4 ? `${name}.${buildVersion}.exe` : `${name}.exe`;
  const machine = machInfoOf(channelId);
  if (!machine) return `${name}.deb`;
  return `${name}.${buildVersion}${channelId}.${machine.instruct}.${machine.os_identifier}.deb`;
}

/** Becomes part of a file's name. */
async function agencyName(): Promise<string> {
  const { code, data } = await request("profile/getAdminServerConfig");
  return code === 0 ? data.agencyName.replace(/[^\w-]/g, "") : "";
}

export async function getDownloadState(): Promise<boolean> {
  return (await ipcGetGlobalAttr("upgradepack_downloading")) === true;
}

export function setDownloadState(isDownloading: boolean): Promise<void> {
  return ipcSetGlobalAttr("upgradepack_downloading", isDownloading);
}
