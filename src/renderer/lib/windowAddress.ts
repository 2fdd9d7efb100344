import { ipcInvokeSync } from "../../bridge/pageHelpers.ts";
import type { SharedData } from "../../bridge/sharedData.ts";
import { pageHash } from "../../common/windowConfig.ts";

/** Whether this is any window but the main one. The host knows it too, but would answer late. */
export const isPooled = (): boolean => location.hash === pageHash.pooled;

let baseUrl: SharedData["winURL"] | undefined;

/** Read once: the host's address changes with the language setting, but a page keeps its language. */
export function getBaseWinUrl(): string {
  baseUrl ??= ipcInvokeSync("get_global_attribute", "sharedObject.winURL") as SharedData["winURL"];
  return baseUrl;
}

export function getDialogWinUrl(): string {
  return getBaseWinUrl() + pageHash.dialog;
}

export function getLoginWinUrl(): string {
  return getBaseWinUrl() + pageHash.login;
}
