import { request } from "../../bridge/ipcBridge.ts";
import { toast } from "./appHelper.ts";
import { openBrowser } from "./browserWindows.ts";
import { openUrl } from "./links/clicks.ts";
import { error } from "./log.ts";
import { t } from "./translator.ts";

/** The organisation's page for questions and complaints. */
export async function openHelp(): Promise<void> {
  const { url } = await request("profile/HelpfeedbackUrl");
  if (!url) return toast(t("暂无帮助页面，请联系管理员"));
  await openBrowser({ url, title: t("帮助与反馈") }).catch(() => toast(t("无法打开此链接")));
}

/** The organisation's own page, its terms of service, or what it says about privacy. */
export async function openAgreement(suffix: "/" | "/eula" | "/privacy"): Promise<void> {
  const { data } = await request("setting/getAdminConfigUrl", { suffix });
  await openWebPage(data?.url);
}

/** For addresses that a server names: no other program than the browser starts on its word. */
export async function openWebPage(url = ""): Promise<void> {
  if (/^https?:$/.test(URL.parse(url)?.protocol ?? "")) await openUrl(url);
  else error("[openWebPage] the server named no web address");
}
