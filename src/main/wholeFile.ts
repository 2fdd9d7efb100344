import { randomUUID } from "node:crypto";
import { rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";

/**
 * Writes a file under a temporary name and renames it when it is complete. After a failure, such as a full disk, the
 * old file is unchanged and nothing else is left.
 */
export async function writeWhole(destination: () => string, write: (part: string) => Promise<void>): Promise<void> {
  const part = join(dirname(destination()), `.${randomUUID()}.part`);
  try {
    await write(part);
    await rename(part, destination());
  } finally {
    await rm(part, { force: true, recursive: true });
  }
}
