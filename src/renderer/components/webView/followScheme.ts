import { request } from "../../../bridge/ipcBridge.ts";
import { getUrlSchema } from "../../../common/urlHelper.ts";
import { ask } from "../../lib/appHelper.ts";
import { isForPhones, tellForPhones } from "../../lib/browserWindows.ts";
import { caboraIpc } from "../../lib/drive/caboraIpc.ts";
import { openUrl } from "../../lib/links/clicks.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";

/** A page leads to another program. Whether the drive has taken it, and the page is done with. */
export async function followScheme(url: string): Promise<boolean> {
  const scheme = getUrlSchema(url);
  if (!scheme || scheme === "about") return false;
  if (scheme === "dezaziduze") {
    // It reads the address out of quotes.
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

/** Whether the organisation lets web pages open the program that takes such addresses. */
export async function isAllowedScheme(scheme: string): Promise<boolean> {
  if (useUser().protocolWhitelist.includes(scheme)) return true;
  const { code, data } = await request("profile/getCorpInfo", { corpInfo_key: "urlProtocolWhitelist" });
  return code === 0 && (data.urlProtocolWhitelist ?? []).includes(scheme);
}
