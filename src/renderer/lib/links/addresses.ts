import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { needAuth } from "../../../common/webSignIn.ts";
import { fileInLocal } from "../filePathUtil.ts";
import { pellix } from "../pellix.ts";

/**
 * The address of a card's picture or an avatar, as a page can load it. Secure addresses always use the default port.
 */
export function escapePortInUrl(url: string | undefined): string {
  if (!url) return "";
  if (!url.includes("http")) return fileInLocal(url) ?? "";
  if (!url.includes("https")) return url;
  const address = new URL(url);
  address.port = "";
  return address.href;
}

/** Replaces the placeholder for the organisation's server by its address, which differs inside and outside. */
export async function replaceAdminIpOrDomain(url: string): Promise<string> {
  const { code, data } = await request("profile/replaceAdminIpOrDomain", { url });
  if (code !== 0) throw new Error(`No address for ${url}`);
  return data.url;
}

/** The address of the organisation's sign-in page if the page needs it first, otherwise the address itself. */
export async function checkOAuth(url: string): Promise<string> {
  const { data } = await request("workbench/checkOAuth", { url });
  return (data.needOAuth && data.redirectUrl) || url;
}

/** For a page that is open inside the client: in the system's browser it may need a sign-in of its own. */
export async function openSystemBrowser(url: string): Promise<void> {
  const address = needAuth(url) ? await checkOAuth(url) : url;
  await pellix.openExternal(await replaceAdminIpOrDomain(address));
}

/** The address with the person's ticket, if it is on the organisation's server. */
export async function addressFor(userId: UserId, url: string): Promise<string> {
  const address = await replaceAdminIpOrDomain(url);
  const { code, data } = await request("workbench/replaceUrl", { userId, url: address });
  const made = (code === 0 && data.url) || address;
  return /^\d/.test(made) ? `http://${made}` : made;
}
