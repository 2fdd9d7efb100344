import type { ScriptApi } from "./api.ts";
import {
  closeWindow,
  hideItems,
  hideMenuItems,
  hideWatermark,
  openRealNameVerifyPage,
  showItems,
  showMenuItems,
  showOptionMenu,
  showWatermark,
} from "./viewApis.ts";

const free = { isFree: true, statusIn: "errMsg" } as const;

/** All that web pages can have the client do, by the names that they know. What is not here fails. */
export const scriptApis: Readonly<Record<string, ScriptApi>> = {
  showWatermark: { ...free, run: showWatermark },
  hideWatermark: { ...free, run: hideWatermark },
  hideOptionMenu: { ...free, run: hideItems },
  showOptionMenu: { ...free, run: showOptionMenu },
  hideMenuItems: { ...free, run: hideMenuItems },
  showMenuItems: { ...free, run: showMenuItems },
  hideAllNonBaseMenuItem: { ...free, run: hideItems },
  showAllNonBaseMenuItem: { ...free, run: showItems },
  closeWindow: { ...free, run: closeWindow },
  "qzapp.openRealNameVerifyPage": { ...free, run: openRealNameVerifyPage },
  /** Accepted, and never told. */
  onHistoryBack: free,
};
