/*
 * Builds the engine's start record from the manifest, the system's release and a path two folders
 * above this module.
 */
import { release } from "node:os";
import { join } from "node:path";
import type { Manifest } from "../common/manifest.ts";

/** The data with which the engine is started. */
export function startRecord({ name, version, build }: Manifest, crashDir: string) {
  // "2.7.91102" gives 2, 7 and 91102; a fourth part is dropped, a missing one stays undefined.
  const [major, minor, revision] = version.split(".").map(Number);
  return {
    applicationVersion: {
      major,
      minor,
      revision,
      build: Number.parseInt(build.buildVersion ?? "", 10) || 0,
      isDevEnvironment: false,
      osVersion: release(),
      channelId: build.extraMetadata.channelId,
      crashReportPath: `${crashDir}/completed/`,
      appName: name,
      corvixConfigPath: join(import.meta.dirname, "../../corvix_config.json"),
    },
  };
}
