import { constants } from "node:fs";
import { access, mkdir, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, isAbsolute, join, resolve, sep } from "node:path";
import type { ShellDialogs } from "../shell/types.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import type { RequestTable } from "./requestTable.ts";

interface Surroundings {
  table: RequestTable;
  dialogs: Pick<ShellDialogs, "askForFiles">;
  invoke: NativeBridge["addonInvoke"];
  log: (text: string) => void;
}

/** Where the client puts what a person downloads. Pages may open all of it, so no page says where that is. */
export function serveDownloads({ table, dialogs, invoke, log }: Surroundings): void {
  table.answer({
    async choose_download_folder({ window }, shown) {
      const [chosen] = await dialogs.askForFiles(window, { kind: "folder", path: shown });
      if (!chosen) return undefined;
      const named = await invoke("profile/getPackageName");
      if (named.code !== 0) throw new Error("the engine does not answer");
      const { packageName } = named.data;
      const folder = basename(chosen) === packageName ? chosen : join(chosen, packageName);
      await mkdir(folder, { recursive: true });
      await access(folder, constants.W_OK);
      const change = { operation: "modifyFileDownloadPath", fileDownloadPath: folder } as const;
      const { code } = await invoke("profile/OperationGeneralSetting", change);
      if (code !== 0) throw new Error("the engine has not stored it");
      return folder;
    },

    /** Whoever leaves a shared machine takes along what the client has stored for them. */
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
