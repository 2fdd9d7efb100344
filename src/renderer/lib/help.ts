import { request } from "../../bridge/ipcBridge.ts";
import { toast } from "./appHelper.ts";
import { openBrowser } from "./browserWindows.ts";
import { openUrl } from "./links/clicks.ts";
import { error } from "./log.ts";
import { t } from "./translator.ts";

/** Opens the organisation's page for questions and complaints. */
export async function openHelp(): Promise<void> {
  const { url } = await request("profile/HelpfeedbackUrl");
  if (!url) return toast(t("暂无帮助页面，请联系管理员"));
  await showHelp(url, t("帮助与反馈"));
}

/** In a window of the client. */
export async function showHelp(url: string, title: string): Promise<void> {
  if (isNamedWell(url)) await openBrowser({ url, title }).catch(() => toast(t("无法打开此链接")));
}

/** Opens the organisation's site, its terms of use or its privacy rules. */
export async function openAgreement(suffix: "/" | "/eula" | "/privacy"): Promise<void> {
  const { data } = await request("setting/getAdminConfigUrl", { suffix });
  await openWebPage(data?.url);
}

export async function openWebPage(url = ""): Promise<void> {
  if (isNamedWell(url)) await openUrl(url);
}

/** Only addresses of web pages: a server must not start other programs. */
function isNamedWell(url: string): boolean {
  const isWebAddress = /^https?:$/.test(URL.parse(url)?.protocol ?? "");
  if (!isWebAddress) error("[help] the server named no web address");
  return isWebAddress;
}
