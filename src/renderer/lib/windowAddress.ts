import { ipcInvokeSync } from "../../bridge/pageHelpers.ts";
import type { SharedData } from "../../bridge/sharedData.ts";
import { pageHash } from "../../common/windowConfig.ts";

let baseUrl: SharedData["winURL"] | undefined;

/** The host's address follows the language setting; a page keeps the language that it began with. */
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
