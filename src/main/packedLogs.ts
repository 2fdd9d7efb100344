import { mkdir, readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { manifest } from "../common/manifest.ts";
import type { RequestTable } from "./requestTable.ts";

/** How long a package is kept. The person has sent it by then. */
const KEPT_MS = 7 * 86_400_000;

/** Packs the client's logs into one file that can be sent. Other users of the machine cannot read it. */
export function servePackedLogs(table: RequestTable, logDir: string, folder: string): void {
  table.answer({
    async packLogs() {
      const { pack } = await import("../fileSystem/packing.ts"); // loaded late to keep the start quick
      await mkdir(folder, { recursive: true, mode: 0o700 });
      await removeOld(folder);
      const path = join(folder, `${manifest.name}_LOG_${Date.now() / 1000}.zip`);
      try {
        await pack(logDir, path, () => {}, new AbortController().signal);
      } catch (error) {
        await rm(path, { force: true });
        throw error;
      }
      return path;
    },
  });
}

async function removeOld(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    if (Date.now() - (await stat(path)).mtimeMs > KEPT_MS) await rm(path, { force: true });
  }
}
