import { request } from "../../../bridge/ipcBridge.ts";
import { toast } from "../appHelper.ts";
import { fileInLocal } from "../filePathUtil.ts";
import { t } from "../translator.ts";
import { windowManager } from "../windowManager.ts";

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

/** Shows a file without downloading it, where the organisation offers that. */
export async function previewFileOnline({ fileId = "" }: { fileId?: string } = {}): Promise<void> {
  const { code, data } = await request("conversation/getPreviewFileUrl", { fileId });
  if (code === 0 && data.result) await windowManager.showBrowserWin({ url: data.result });
  else toast(t("暂时无法预览该文件"));
}
