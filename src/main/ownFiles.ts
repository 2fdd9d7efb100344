import { rm } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, isAbsolute, join, resolve, sep } from "node:path";
import type { NativeBridge } from "./nativeBridge.ts";
import type { RequestTable } from "./requestTable.ts";

/** Whoever leaves a shared machine takes along what the client has stored for them. */
export function serveOwnFiles(
  table: RequestTable,
  invoke: NativeBridge["addonInvoke"],
  log: (text: string) => void,
): void {
  table.answer({
    async remove_own_files(_, cloudUserId) {
      const [setting, named] = await Promise.all([
        invoke("profile/OperationGeneralSetting", { operation: "get" }),
        invoke("profile/getPackageName"),
      ]);
      if (setting.code !== 0 || named.code !== 0) throw new Error("the engine does not say where they are");
      const { fileDownloadPath, dataPath } = setting.data;
      const folders = [
        clientsFolder(fileDownloadPath, named.data.packageName),
        dataPath && isPlainName(cloudUserId) && join(dataPath, "saas_service", cloudUserId, "Cache"),
      ];
      const left: string[] = [];
      for (const folder of folders) {
        if (!folder) continue;
        // Links go, what they lead to stays.
        await rm(folder, { recursive: true, force: true }).catch((error) => {
          log(`[app] files of the person who leaves: ${error}`);
          left.push(folder);
        });
      }
      return left;
    },
  });
}

/** The folder of the client among the downloads, and never one in which a person keeps files of their own. */
export function clientsFolder(downloads: string, packageName: string, home = homedir()): string | undefined {
  if (!isAbsolute(downloads) || !isPlainName(packageName)) return undefined;
  const folder = resolve(downloads);
  const holdsHome = join(home, sep).startsWith(join(folder, sep));
  return basename(folder) === packageName && !holdsHome ? folder : join(folder, packageName);
}

const isPlainName = (name: string) => /^[\w-][\w.-]*$/.test(name);
