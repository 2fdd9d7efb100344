import { randomUUID } from "node:crypto";
import { rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";

/** What does not fit on the disk leaves the file alone that it was to replace, and nothing of itself. */
export async function writeWhole(destination: () => string, write: (part: string) => Promise<void>): Promise<void> {
  const part = join(dirname(destination()), `.${randomUUID()}.part`);
  try {
    await write(part);
    await rename(part, destination());
  } finally {
    await rm(part, { force: true, recursive: true });
  }
}
