import { defaultValue } from "../../../common/layout.ts";

const { homeChat, mainWinSize } = defaultValue;

/** The list gets a fifth of what a page has beyond the smallest window. */
export function widestList(pageWidth: number): number {
  return 340 + 0.2 * Math.max(pageWidth - mainWinSize.width, 0);
}

/** A window that gets narrower takes its room from a wide list first. */
export function listInNarrowerWindow(listWidth: number, windowWidth: number): number {
  const share = windowWidth <= mainWinSize.width ? homeChat : Math.round(0.26 * windowWidth);
  return Math.max(homeChat, Math.min(listWidth, share));
}
