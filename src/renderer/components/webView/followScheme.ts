import { request } from "../../../bridge/ipcBridge.ts";
import { getUrlSchema } from "../../../common/urlHelper.ts";
import { ask } from "../../lib/appHelper.ts";
import { isForPhones, tellForPhones } from "../../lib/browserWindows.ts";
import { caboraIpc } from "../../lib/drive/caboraIpc.ts";
import { openUrl } from "../../lib/links/clicks.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";
import type { WebViewHandle } from "./webPage.ts";

/**
 * Handles an address of another program, to which the site `origin` leads. Answers whether the drive has taken it, so
 * that the page can be closed.
 */
export async function followScheme(url: string, origin: string, view: WebViewHandle | null): Promise<boolean> {
  const scheme = getUrlSchema(url);
  if (!scheme || scheme === "about") return false;
  if (!(await isAllowedScheme(scheme))) {
    if (view?.isShown()) await explain(url);
    return false;
  }
  // This also counts for links to the client itself, which would come back to it as if the person had opened them.
  if (!(await view?.mayUse(origin, "programs"))) return false;
  if (scheme === "dezaziduze") {
    // The drive expects the address in quotes.
    const { code } = await caboraIpc.tryHandleScheme(`"${url.replaceAll('"', "%22")}"`);
    if (code === 0) return true;
  }
  await openUrl(url);
  return false;
}

async function explain(url: string): Promise<void> {
  if (isForPhones(url)) return tellForPhones();
  const buttons = [t("确定")];
  const message = t("不支持跳转第三方协议");
  await ask({ type: "info", title: t("提示"), message, buttons, showClose: true, showMask: true });
}

/** Whether the organisation allows web pages to open the program for this scheme. */
export async function isAllowedScheme(scheme: string): Promise<boolean> {
  if (useUser().protocolWhitelist.includes(scheme)) return true;
  const { code, data } = await request("profile/getCorpInfo", { corpInfo_key: "urlProtocolWhitelist" });
  return code === 0 && (data.urlProtocolWhitelist ?? []).includes(scheme);
}
