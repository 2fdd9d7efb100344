import { mkdir, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { writeWhole } from "../fileSystem/wholeFile.ts";
import type { RequestTable } from "./requestTable.ts";

const PNG = "data:image/png;base64,";

/** Stores the watermark that pages draw over their content, so that each window need not draw it again. */
export function serveWatermarks(table: RequestTable, folder: string): void {
  table.answer({
    async keep_watermark(_, name, picture) {
      if (!/^[0-9a-f]{64}$/.test(name)) throw new Error("Not the name of a watermark");
      const path = join(folder, `watermarkimg_${name}.png`);
      if (picture === undefined) {
        await stat(path);
        return path;
      }
      if (!picture.startsWith(PNG)) throw new Error("Not a picture");
      await mkdir(folder, { recursive: true });
      // Several windows may write and read the file at the same time.
      return writeWhole(path, (part) => writeFile(part, picture.slice(PNG.length), "base64"));
    },
  });
}
