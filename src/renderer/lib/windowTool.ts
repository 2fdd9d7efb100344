import type { Bounds } from "../../bridge/geometry.ts";
import type { HotKeyAction } from "../../bridge/hotKeys.ts";
import type { WindowId } from "../../bridge/ids.ts";
import { ipcGetCurrentWinId, ipcInvoke, ipcInvokeMainWindow, ipcInvokeWindow } from "../../bridge/pageHelpers.ts";
import type { HomeBounds } from "../../bridge/sharedData.ts";
import { defaultValue } from "../../common/layout.ts";
import type { ValueOf } from "../../common/valueOf.ts";
import { getItem, getWith, setItem, setWith } from "./userSetting.ts";

export const defaultHotKeys: Record<HotKeyAction, string> = {
  screenShot: "Shift+Alt+A",
  openMainWindow: "Shift+Alt+S",
  focusSearch: "Alt+S",
};

/** The keys of sizes in the settings document. */
export const resizeViewType = {
  mainWinSize: "mainWinSize",
  browserWinSize: "browserWinSize",
  homeSideBar: "homeSideBar",
  homeEditor: "homeEditor",
  homeChat: "homeChat",
  homeSearchList: "homeSearchList",
  workbanch: "workbanch",
  historySearch: "historySearch",
  /** Both editors share one height. */
  workbenchEditor: "homeEditor",
} as const;

type Pane = Exclude<ValueOf<typeof resizeViewType>, "mainWinSize" | "browserWinSize">;
type PaneWithDefault = Pane & keyof typeof defaultValue;

const defaults: { [Key in Pane]?: number } = defaultValue;
const memValue = new Map<Pane, number>();

/** Width or height of a pane. */
export function getValue(key: PaneWithDefault): Promise<number>;
export function getValue(key: Pane): Promise<number | undefined>;
export async function getValue(key: Pane): Promise<number | undefined> {
  if (!memValue.get(key)) {
    const stored = await getWith(key);
    // A value that was saved in the meantime is newer.
    if (stored && !memValue.get(key)) memValue.set(key, stored);
  }
  return getValueFromCache(key);
}

/** For drawing at once: the default until the size has been read. */
export function getValueFromCache(key: PaneWithDefault): number;
export function getValueFromCache(key: Pane): number | undefined;
export function getValueFromCache(key: Pane): number | undefined {
  return memValue.get(key) || defaults[key];
}

export async function initChatLayoutConfig(): Promise<void> {
  await Promise.all([getValue("homeEditor"), getValue("homeChat"), getValue("homeSideBar")]);
}

export function saveLayoutSize(key: Pane, value: number): Promise<void> {
  memValue.set(key, value);
  return setWith(key, value);
}

/** Used by the host at the next start. */
export async function saveWinBounds(key: "mainWinSize", bounds: HomeBounds | undefined): Promise<void> {
  if (!bounds) return;
  const { x, y, width, height } = bounds.unmaximized ?? bounds;
  await setWith(key, { width, height, winX: x, winY: y, isMaximized: bounds.unmaximized !== undefined }, true);
}

export async function setWinBounds(key: "browserWinSize", bounds: Bounds | undefined): Promise<void> {
  if (!bounds) return;
  const { x, y, width, height } = bounds;
  await setItem(key, { width, height, x, y });
}

export async function getWinBounds(key: "browserWinSize"): Promise<Partial<Bounds>> {
  return (await getItem(key)) ?? {};
}

/** Bounds of this size, centred in a window. Nothing when that window is closed. */
export async function buildBoundsOnBase(id: WindowId, width: number, height: number): Promise<Bounds | undefined> {
  const base = await ipcInvokeWindow(id, "getBounds");
  if (!base) return undefined;
  const centred = (start: number, room: number, length: number) =>
    Math.max(0, Math.trunc(start + Math.max(0, room - length) / 2));
  return { x: centred(base.x, base.width, width), y: centred(base.y, base.height, height), width, height };
}

export function getCurrentWinId(): Promise<WindowId> {
  return ipcGetCurrentWinId();
}

export function isValidWin(id: WindowId | undefined, isPageId?: boolean): Promise<boolean> {
  return ipcInvoke("is_validWin", id, isPageId);
}

/** A window that is visible stays where it is: somebody may have turned to another one meanwhile. */
export async function showMainWindow(how: "show" | "showInactive" = "show"): Promise<void> {
  if (!(await ipcInvokeMainWindow("isVisible"))) await ipcInvokeMainWindow(how);
}
