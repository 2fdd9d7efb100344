import { defaultValue } from "../../../common/layout.ts";

const { homeChat, mainWinSize } = defaultValue;

/** The list can use a fifth of the width beyond that of the smallest window. */
export function widestList(pageWidth: number): number {
  return 340 + 0.2 * Math.max(pageWidth - mainWinSize.width, 0);
}

/** When the window gets narrower, a wide list is narrowed first. */
export function listInNarrowerWindow(listWidth: number, windowWidth: number): number {
  const share = windowWidth <= mainWinSize.width ? homeChat : Math.round(0.26 * windowWidth);
  return Math.max(homeChat, Math.min(listWidth, share));
}
