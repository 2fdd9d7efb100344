import { request } from "../../../bridge/ipcBridge.ts";
import { getUrlSchema } from "../../../common/urlHelper.ts";
import { ask } from "../../lib/appHelper.ts";
import { isForPhones, tellForPhones } from "../../lib/browserWindows.ts";
import { caboraIpc } from "../../lib/drive/caboraIpc.ts";
import { openUrl } from "../../lib/links/clicks.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";

/** Handles an address of another program. Answers whether the drive has taken it, so that the page can be closed. */
export async function followScheme(url: string): Promise<boolean> {
  const scheme = getUrlSchema(url);
  if (!scheme || scheme === "about") return false;
  if (scheme === "dezaziduze") {
    // The drive expects the address in quotes.
    const { code } = await caboraIpc.tryHandleScheme(`"${url.replaceAll('"', "%22")}"`);
    if (code === 0) return true;
  }
  if (await isAllowedScheme(scheme)) await openUrl(url);
  else if (isForPhones(url)) await tellForPhones();
  else {
    const buttons = [t("确定")];
    const message = t("不支持跳转第三方协议");
    await ask({ type: "info", title: t("提示"), message, buttons, showClose: true, showMask: true });
  }
  return false;
}

/** Whether the organisation allows web pages to open the program for this scheme. */
export async function isAllowedScheme(scheme: string): Promise<boolean> {
  if (useUser().protocolWhitelist.includes(scheme)) return true;
  const { code, data } = await request("profile/getCorpInfo", { corpInfo_key: "urlProtocolWhitelist" });
  return code === 0 && (data.urlProtocolWhitelist ?? []).includes(scheme);
}
