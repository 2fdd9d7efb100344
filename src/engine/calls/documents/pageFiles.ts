import { writeFile } from "node:fs/promises";
import { join } from "node:path";

/** Of a page in pixels: what a view shows at first, and half as much again for those who look closely. */
export const PAGE_WIDTH = 1552;
/** A page may be as narrow as a receipt, and a hundred times as long. */
export const MOST_PIXELS = 16_000_000;
export const MOST_PAGES = 500;

export class TooLarge extends Error {}
/** The program that reads such documents is not installed. */
export class ProgramMissing extends Error {}

/** How the process that makes the pages says why there are none. */
export const EXIT = { tooLarge: 45, programMissing: 46, other: 1 } as const;

/** Takes the pictures of all pages in their order, as JPEG. */
export type KeepPage = (picture: Uint8Array) => Promise<void>;

export const pageFile = (folder: string, pageIndex: number) => join(folder, `${pageIndex}.jpg`);

export function pageKeeper(folder: string): KeepPage {
  let pages = 0;
  return async (picture) => {
    if (pages === MOST_PAGES) throw new TooLarge();
    await writeFile(pageFile(folder, pages), picture);
    pages += 1;
  };
}
