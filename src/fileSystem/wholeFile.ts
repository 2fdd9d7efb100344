import { randomUUID } from "node:crypto";
import { renameSync } from "node:fs";
import { rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { freePlace } from "./places.ts";

interface Options {
  /** Adds a number to the name if there is such a file already, instead of replacing it. */
  sparesOthers?: boolean;
}

/**
 * Writes a file under a temporary name and renames it when it is complete. After a failure, such as a full disk, nothing
 * of it is left, and a file that it was to replace is unchanged. The folder has to exist. Returns the path of the file.
 */
export async function writeWhole(
  wanted: string,
  write: (part: string) => Promise<unknown>,
  { sparesOthers = false }: Options = {},
): Promise<string> {
  // Not the file's name with an ending: that could be too long for the file system.
  const part = join(dirname(wanted), `.${randomUUID()}.part`);
  try {
    await write(part);
    // Nothing may come between choosing the name and using it: another file may want the same one.
    const place = sparesOthers ? freePlace(wanted) : wanted;
    renameSync(part, place);
    return place;
  } finally {
    await rm(part, { force: true, recursive: true });
  }
}
