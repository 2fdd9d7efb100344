import { execFile } from "node:child_process";
import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { createQueue } from "../common/queue.ts";
import { hasContent } from "./places.ts";
import { writeWhole } from "./wholeFile.ts";

const MAKER = join(import.meta.dirname, "makeThumbnail.ts");
const MADE_WITHIN_MS = 30_000;

/** For a message, for a window that shows the picture alone, or a PNG for other programs. */
export type ThumbnailSize = "card" | "window" | "whole";

/** One at a time, because the whole picture is decoded into memory. */
const inTurn = createQueue(1);

/** Makes a smaller copy in a format that the browser can show. Throws if the file is no picture. */
export function makeThumbnail(source: string, target: string, size: ThumbnailSize = "card"): Promise<void> {
  return inTurn(async () => {
    if (hasContent(target)) return;
    const make = (part: string) =>
      promisify(execFile)(process.execPath, [MAKER, source, part, size], { timeout: MADE_WITHIN_MS });
    await mkdir(dirname(target), { recursive: true });
    await writeWhole(target, make);
  });
}
