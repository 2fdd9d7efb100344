import { ipcInvokeSync } from "../../bridge/pageHelpers.ts";
import type { SharedData } from "../../bridge/sharedData.ts";
import { pageHash } from "../../common/windowConfig.ts";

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
