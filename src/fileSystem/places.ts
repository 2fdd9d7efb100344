import { existsSync, statSync } from "node:fs";
import { basename, dirname, extname, join } from "node:path";

/** Whether there is a file that is not empty. A power failure can leave an empty one. */
export function hasContent(file: string): boolean {
  const found = statSync(file, { throwIfNoEntry: false });
  return found?.isFile() === true && found.size > 0;
}

/** For files that may be missing: does nothing then. */
export function ifThere(use: () => void): void {
  try {
    use();
  } catch (error) {
    if (!(error instanceof Error && "code" in error && error.code === "ENOENT")) throw error;
  }
}

/** Whether this can be the name of one file or folder, and leads nowhere else. */
export function isPlainName(name: string): boolean {
  return !["", ".", ".."].includes(name) && !/[/\0]/.test(name);
}

/**
 * The path of something inside a folder. Ids and names come from other people and programs, and "../" in one of them
 * would lead out of the folder: each has to be a plain name.
 */
export function placeIn(folder: string, ...names: string[]): string {
  for (const name of names) if (!isPlainName(name)) throw new Error(`Not the name of a file: ${JSON.stringify(name)}`);
  return join(folder, ...names);
}

/** The path itself, or one with a number if it is taken. */
export function freePlace(wanted: string): string {
  const extension = extname(wanted);
  const stem = join(dirname(wanted), basename(wanted, extension));
  let place = wanted;
  for (let count = 1; existsSync(place); count++) place = `${stem}(${count})${extension}`;
  return place;
}
