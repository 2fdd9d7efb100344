import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import { mkdir, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import type { Context } from "../context.ts";
import { hasContent } from "../data/mending.ts";
import { safeName } from "./files.ts";

const MAKER = join(import.meta.dirname, "makeThumbnail.ts");
const MADE_WITHIN_MS = 30_000;

/** For a chat, or for a window of its own. */
export type ThumbnailSize = "card" | "window";

/** One at a time: each takes the memory of its whole picture. */
let last: Promise<unknown> = Promise.resolve();

export function thumbnailPlace({ dataDir, me }: Context, id: string): string {
  return join(dataDir, "people", me, "thumbnails", `${safeName(id)}.webp`);
}

/** A smaller copy in a format that every browser shows. Fails when the file is no picture. */
export function makeThumbnail(source: string, target: string, size: ThumbnailSize = "card"): Promise<void> {
  const made = last.then(() => (hasContent(target) ? undefined : make(source, target, size)));
  last = made.catch(() => {});
  return made;
}

async function make(source: string, target: string, size: ThumbnailSize): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  const part = `${target}.${randomUUID()}.part`;
  try {
    await promisify(execFile)(process.execPath, [MAKER, source, part, size], { timeout: MADE_WITHIN_MS });
    await rename(part, target);
  } finally {
    await rm(part, { force: true });
  }
}
