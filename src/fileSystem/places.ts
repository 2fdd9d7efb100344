import { existsSync, statSync } from "node:fs";
import { basename, dirname, extname, join } from "node:path";

/** Whether there is a file that is not empty. A power failure can leave an empty one. */
export function hasContent(file: string): boolean {
  const found = statSync(file, { throwIfNoEntry: false });
  return found?.isFile() === true && found.size > 0;
}

/** The path itself, or one with a number if it is taken. */
export function freePlace(wanted: string): string {
  const extension = extname(wanted);
  const stem = join(dirname(wanted), basename(wanted, extension));
  let place = wanted;
  for (let count = 1; existsSync(place); count++) place = `${stem}(${count})${extension}`;
  return place;
}
