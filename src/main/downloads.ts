import { constants } from "node:fs";
import { access, mkdir } from "node:fs/promises";
import { basename, join } from "node:path";
import type { ShellDialogs } from "../shell/types.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import type { RequestTable } from "./requestTable.ts";

interface Surroundings {
  table: RequestTable;
  dialogs: Pick<ShellDialogs, "askForFiles">;
  invoke: NativeBridge["addonInvoke"];
}

/** Manages the folder for downloads. Pages may open all files in it, so only the host decides which folder it is. */
export function serveDownloads({ table, dialogs, invoke }: Surroundings): void {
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
  });
}
