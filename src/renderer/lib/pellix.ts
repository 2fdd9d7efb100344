import type { BrowserChoice } from "../../bridge/hostRequests.ts";
import { request } from "../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { SERVER_PLACEHOLDER } from "../../common/serverHost.ts";
import { withoutQuery } from "../../common/urlHelper.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";
import { log } from "./log.ts";

/**
 * Opens files and addresses in other programs. Rejects when no program takes them; answers false when nothing was
 * given.
 */
export const pellix = { openExternal, openFile, openItem: openFile, showItemInFolder };

/** Opens an address in the named browser, or else in the default program for it. */
async function openExternal(url: string, browser?: BrowserChoice | ""): Promise<boolean> {
  log(`[openExternal] url ${withoutQuery(url)} ${browser ?? ""}`);
  if (!url) return nothingFor("openExternal");
  await ipcInvoke("open_external", { url: await knownOutside(url), browser: browser || undefined });
  return true;
}

/** Pages of the organisation have other addresses outside, where nobody knows the placeholder for its server. */
async function knownOutside(url: string): Promise<string> {
  if (!url.includes(SERVER_PLACEHOLDER) && !url.startsWith("http://127.")) return url;
  return (await request("profile/replaceAdminIpOrDomain", { url, isForOutside: true })).data.url;
}

async function openFile(path: string): Promise<boolean> {
  if (!path) return nothingFor("openFile");
  await ipcInvoke("open_file", relativeToAbsolute(path));
  return true;
}

async function showItemInFolder(path: string): Promise<void> {
  if (path) await ipcInvoke("show_item_in_folder", relativeToAbsolute(path));
  else nothingFor("showItemInFolder");
}

function nothingFor(operation: string): false {
  log(`[pellix]${operation} invalid params！`);
  return false;
}
