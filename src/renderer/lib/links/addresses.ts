import { request } from "../../../bridge/ipcBridge.ts";
import { fileInLocal } from "../filePathUtil.ts";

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
