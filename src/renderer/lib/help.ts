import { request } from "../../bridge/ipcBridge.ts";
import { appHelper } from "./appHelper.ts";
import { t } from "./translator.ts";
import { windowManager } from "./windowManager.ts";

/** The organisation's page for questions and complaints. */
export async function openHelp(): Promise<void> {
  const { $toast } = appHelper.getContext();
  const { url } = await request("profile/HelpfeedbackUrl");
  if (!url) return $toast({ tips: t("暂无帮助页面，请联系管理员") });
  await windowManager
    .showBrowserWin({ url, title: t("帮助与反馈") })
    .catch(() => $toast({ tips: t("无法打开此链接") }));
}
