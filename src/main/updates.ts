import { execFile } from "node:child_process";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import type { UpdateOutcome } from "../bridge/hostRequests.ts";
import type { VersionData } from "../bridge/update.ts";
import { UPDATE_FOLDER, updatePackageName } from "../common/updatePackage.ts";
import { isVersion } from "../common/versions.ts";
import { isOfferedPackage } from "../fileSystem/offeredPackage.ts";
import { showInFolder } from "./localFiles.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import { takes } from "./openExternal.ts";
import type { RequestTable } from "./requestTable.ts";

interface Surroundings {
  table: RequestTable;
  dataDir: string;
  invoke: NativeBridge["addonInvoke"];
  log: (text: string) => void;
}

/** The organisation may have withdrawn its offer. Then size and checksum of this package are unknown. */
const undescribed: Partial<VersionData> = {};
const PACKAGE_TYPE = "application/vnd.debian.binary-package";

/**
 * Opens the downloaded package of a newer client with the desktop's installer, if it is the one that the organisation
 * offers.
 */
export function serveUpdates({ table, dataDir, invoke, log }: Surroundings): void {
  async function install(version: string): Promise<UpdateOutcome> {
    if (!isVersion(version)) throw new Error(`No version: ${version}`);
    const [offer, server] = await Promise.all([
      invoke("setting/getUpdateInfo"),
      invoke("profile/getAdminServerConfig"),
    ]);
    if (offer.code !== 0) throw new Error("Nobody can say what the package has to be");
    if (offer.data.hasNewVersion && offer.data.version !== version) return "replaced";
    const agencyName = server.code === 0 ? server.data.agencyName : "";
    const file = join(dataDir, UPDATE_FOLDER, updatePackageName(version, agencyName, process.platform));
    const { fileSize, sha256 } = offer.data.version === version ? offer.data : undescribed;

    if (!(await isOfferedPackage(file, { fileSize, sha256 }).catch(() => false))) {
      await rm(file, { force: true });
      return "spoilt";
    }
    if (!sha256) return explain(file, "unchecked");
    if (!(await hasInstaller())) return explain(file, "noInstaller");
    return (await takes("xdg-open", file)) ? "taken" : explain(file, "refused");
  }

  table.answer({
    install_update: async (_, version) => {
      const outcome = await install(version);
      log(`[upgrade] the package of ${version}: ${outcome}`);
      return outcome;
    },
  });
}

/** Shows the package in its folder, so that the person can install it by hand. */
async function explain(file: string, outcome: UpdateOutcome): Promise<UpdateOutcome> {
  await showInFolder(file).catch(() => {}); // there may be no file manager
  return outcome;
}

/**
 * Whether a program for packages is installed. Without one the desktop would open the package in a browser and report
 * success.
 */
async function hasInstaller(): Promise<boolean> {
  const asked = promisify(execFile)("xdg-mime", ["query", "default", PACKAGE_TYPE]);
  return (await asked.then(({ stdout }) => stdout.trim()).catch(() => "")) !== "";
}
