import packageFile from "../../package.json" with { type: "json" };

/** The fields of `package.json` that the client uses. */
export interface Manifest {
  name: string;
  version: string;
  description: string;
  build: {
    buildVersion?: string;
    extraMetadata: {
      /** Empty in a general build, otherwise a channel from `machInfos`. */
      channelId: string;
      packageType: string;
    };
  };
  /** "1": no hardware acceleration. "2": no software rendering of 3D content either. */
  disableGpuAccelerate: string;
}

export const manifest: Manifest = packageFile;

/** The version as the about window shows it. */
export function versionText({ version, build }: Manifest, platform: NodeJS.Platform): string {
  const { buildVersion = "", extraMetadata } = build;
  if (platform === "darwin" || platform === "win32") return buildVersion ? `${version}(${buildVersion})` : version;
  return extraMetadata.channelId ? `${version}.${buildVersion}${extraMetadata.channelId}` : version;
}
