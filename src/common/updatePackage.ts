import { machInfoOf } from "./machInfos.ts";
import { type Manifest, manifest } from "./manifest.ts";

/** Folder for update packages, inside the client's own folder. */
export const UPDATE_FOLDER = "updateFile";

const PREFIX = "DezazIduze_";

/** File name of an update package. `version` must be valid (`isVersion`), because it becomes a part of the name. */
export function updatePackageName(
  version: string,
  agencyName: string,
  platform: NodeJS.Platform,
  { build }: Manifest = manifest,
): string {
  const { buildVersion = "", extraMetadata } = build;
  const { channelId, packageType } = extraMetadata;
  const name = PREFIX + (packageType === "common" ? "" : `${agencyName.replace(/[^\w-]/g, "")}_`) + version;
  if (platform === "darwin") return `${name}.${buildVersion}.dmg`;
  if (platform === "win32") return version.split(".").length < 4 ? `${name}.${buildVersion}.exe` : `${name}.exe`;
  const machine = machInfoOf(channelId);
  if (!machine) return `${name}.deb`;
  return `${name}.${buildVersion}${channelId}.${machine.instruct}.${machine.os_identifier}.deb`;
}
