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

/** Copies that could not be made. Another try would take as long, and a chat asks whenever it is opened. */
const failed = new Set<string>();

/** One at a time, because the whole picture is decoded into memory. */
const inTurn = createQueue(1);

/** Makes a smaller copy in a format that the browser can show. Throws if the file is no picture. */
export function makeThumbnail(source: string, target: string, size: ThumbnailSize = "card"): Promise<void> {
  return inTurn(async () => {
    if (hasContent(target)) return;
    if (failed.has(target)) throw new Error(`Failed before: ${source}`);
    const options = { timeout: MADE_WITHIN_MS, killSignal: "SIGKILL" } as const; // others wait for the decoder
    const make = (part: string) =>
      promisify(execFile)(process.execPath, [MAKER, source, part, size], options).catch((error) => {
        // A fault that names the copy is one of the disk, not of the picture.
        if (!error.stderr.includes(part)) failed.add(target);
        throw error;
      });
    await mkdir(dirname(target), { recursive: true });
    await writeWhole(target, make);
  });
}
