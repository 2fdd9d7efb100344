/*
 * Tells the operating system from `navigator.platform`, the desktop session from a synchronous
 * question to the host, and the picture density from the display's ratio.
 */
import { ipcInvokeSync } from "../../bridge/pageHelpers.ts";
import { error } from "./log.ts";

export const isMac = () => navigator.platform.startsWith("Mac");
export const isWin32 = () => navigator.platform.startsWith("Win");

export const isGalaxyKylinOs = () => desktopSession() === "ukui";
export const isUos = () => desktopSession() === "deepin";

/** Pictures only exist for these densities. */
export function getDPI(): "1" | "1.5" | "2" {
  if (devicePixelRatio === 1.5) return "1.5";
  return devicePixelRatio === 2 ? "2" : "1";
}

export const getIsDevEnvironment = () => false;

function desktopSession(): string | undefined {
  try {
    return ipcInvokeSync("get_desktop_session");
  } catch (cause) {
    // With `undefined` as the session, both comparisons above give false, so their callers need no
    // error handling.
    error(cause instanceof Error ? cause.message : String(cause));
    return undefined;
  }
}
