import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { needAuth } from "../../../common/webSignIn.ts";
import { fileInLocal } from "../filePathUtil.ts";
import { pellix } from "../pellix.ts";

/** What a card or an avatar names, as a page can load it. Secure addresses are reached on the usual port, whatever they say. */
export function escapePortInUrl(url: string | undefined): string {
  if (!url) return "";
  if (!url.includes("http")) return fileInLocal(url) ?? "";
  if (!url.includes("https")) return url;
  const address = new URL(url);
  address.port = "";
  return address.href;
}

/** The organisation's server has one address inside and another one outside: gives the one that is set here. */
export async function replaceAdminIpOrDomain(url: string): Promise<string> {
  const { code, data } = await request("profile/replaceAdminIpOrDomain", { url });
  if (code !== 0) throw new Error(`No address for ${url}`);
  return data.url;
}

/** The organisation's sign-in page when the address has to pass it first, else the address. */
export async function checkOAuth(url: string): Promise<string> {
  const { data } = await request("workbench/checkOAuth", { url });
  return (data.needOAuth && data.redirectUrl) || url;
}

/** For a page that shows inside the client already: there it needs a sign-in of its own, if it has one. */
export async function openSystemBrowser(url: string): Promise<void> {
  const address = needAuth(url) ? await checkOAuth(url) : url;
  await pellix.openExternal(await replaceAdminIpOrDomain(address));
}

/** As the person's web view asks for it: on the organisation's own server it says who is there. */
export async function addressFor(userId: UserId, url: string): Promise<string> {
  const address = await replaceAdminIpOrDomain(url);
  const { code, data } = await request("workbench/replaceUrl", { userId, url: address });
  const made = (code === 0 && data.url) || address;
  return /^\d/.test(made) ? `http://${made}` : made;
}
