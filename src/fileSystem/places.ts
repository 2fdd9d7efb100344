import { existsSync, statSync } from "node:fs";
import { basename, dirname, extname, join } from "node:path";

/** A power cut can leave a file without any. */
export function hasContent(file: string): boolean {
  const found = statSync(file, { throwIfNoEntry: false });
  return found?.isFile() === true && found.size > 0;
}

/** This one, or a similar name when there is a file. */
export function freePlace(wanted: string): string {
  const extension = extname(wanted);
  const stem = join(dirname(wanted), basename(wanted, extension));
  let place = wanted;
  for (let count = 1; existsSync(place); count++) place = `${stem}(${count})${extension}`;
  return place;
}
