import { writeFile } from "node:fs/promises";
import { placeIn } from "../../../fileSystem/places.ts";

/** Width of a page's picture in pixels: one and a half times that of the view, for zooming in. */
export const PAGE_WIDTH = 1552;
/** Limits the height of long, narrow pages such as receipts. */
export const MOST_PIXELS = 16_000_000;
export const MOST_PAGES = 500;

export class TooLarge extends Error {}
/** The program that can read this kind of document is not installed. */
export class ProgramMissing extends Error {}

/** Exit codes of the process that makes the pages. */
export const EXIT = { tooLarge: 45, programMissing: 46, other: 1 } as const;

/** Called with the picture of each page, in order, as JPEG. */
export type KeepPage = (picture: Uint8Array) => Promise<void>;

export const pageFile = (folder: string, pageIndex: number) => placeIn(folder, `${pageIndex}.jpg`);

export function pageKeeper(folder: string): KeepPage {
  let pages = 0;
  return async (picture) => {
    if (pages === MOST_PAGES) throw new TooLarge();
    await writeFile(pageFile(folder, pages), picture);
    pages += 1;
  };
}
