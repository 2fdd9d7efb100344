/*
 * Opens addresses for pages, in a window of the client or in the system's browser. `openUrl` takes
 * web addresses alone, while `openDefaultBrowser` also accepts other schemes if the organisation
 * allows them and the person agrees.
 */
import { BrowserFromType } from "../../../../common/browserWindows.ts";
import { getUrlSchema } from "../../../../common/urlHelper.ts";
import { openBrowser } from "../../../lib/browserWindows.ts";
import { openSystemBrowser } from "../../../lib/links/addresses.ts";
import { tellFailure } from "../../../lib/links/clicks.ts";
import { pellix } from "../../../lib/pellix.ts";
import { isAllowedScheme } from "../followScheme.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textOf } from "./fields.ts";

const SYSTEM_BROWSER = 1;

/**
 * Text that is no address gives null from `URL.parse`, and so false. Relative addresses fail too,
 * as no base is given.
 */
const isOfWeb = (url: string) => /^https?:$/.test(URL.parse(url)?.protocol ?? "");

export async function openUrl({ params }: ScriptCall): Promise<ScriptAnswer> {
  const url = textOf(params.url);
  if (!isOfWeb(url)) return failed("invalid_url");
  if (params.type === SYSTEM_BROWSER) await pellix.openExternal(url);
  // Delayed, so that the page gets its answer before another one covers it.
  else setTimeout(() => openBrowser({ url, from: BrowserFromType.webview }).catch(tellFailure));
  return ok();
}

/** Opens an address in the system's browser, or in a program that the organisation allows. */
export async function openDefaultBrowser({ params, origin }: ScriptCall, { view }: ScriptHost): Promise<ScriptAnswer> {
  const url = textOf(params.url);
  if (!isOfWeb(url)) {
    // The scheme is checked before the person is asked, so nobody has to decide about an address
    // that would be refused anyway.
    if (!URL.canParse(url) || !(await isAllowedScheme(getUrlSchema(url)))) return failed("invalid_url");
    if (!(await view()?.mayUse(origin, "programs"))) return failed();
  }
  await openSystemBrowser(url);
  return ok();
}
