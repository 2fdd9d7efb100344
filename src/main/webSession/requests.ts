import { customizationConfig } from "../../common/customizationConfig.ts";
import { SCRIPT_SDK_PATH, SERVER_PLACEHOLDER } from "../../common/serverHost.ts";
import { needAuth } from "../../common/webSignIn.ts";
import type { WebCookie, WebRequest, WebVerdict } from "../../shell/webSession.ts";
import type { NativeBridge } from "../nativeBridge.ts";
import type { Tickets } from "./tickets.ts";

/** The sign-in check says that an address never needs one, and wants no mark of the messenger there. */
const NEEDS_NO_SIGN_IN = 75;
const MESSENGER_MARK = " Quillet/1.0.0";
/** Stand in addresses of the organisation's own sites, and sign somebody in. */
const SIGN_IN_VALUES = ["st", "vid", "cst", "deviceid", "code"];

interface Surroundings {
  invoke: NativeBridge["addonInvoke"];
  tickets: Tickets;
  setCookies(cookies: readonly WebCookie[]): Promise<void>;
  openOutside(url: string): Promise<void>;
  log(text: string): void;
}

/** Decides on what web pages ask servers for. */
export function createJudge({ invoke, tickets, setCookies, openOutside, log }: Surroundings) {
  async function realAddress(url: string): Promise<string> {
    if (!url.includes(SERVER_PLACEHOLDER)) return url;
    return (await invoke("profile/replaceAdminIpOrDomain", { url })).data.url;
  }

  /** The organisation's sign-in page, where an address has to pass it first. It knows the person when they come. */
  async function signInFor(url: string): Promise<{ page?: string; isNeverNeeded?: boolean }> {
    const { code, data } = await invoke("workbench/checkOAuth", { url });
    if (!data?.needOAuth) return { isNeverNeeded: code === NEEDS_NO_SIGN_IN };
    // Where there is no page for it the site asks by itself. Sent to its own address, the request would never end.
    return data.redirectUrl ? { page: await tickets.prepare(await realAddress(data.redirectUrl)) } : {};
  }

  async function leave(url: string): Promise<void> {
    const signIn = needAuth(url) ? await invoke("workbench/checkOAuth", { url }) : undefined;
    await openOutside(await realAddress((signIn?.data?.needOAuth && signIn.data.redirectUrl) || url));
  }

  async function cookiesFor(url: string): Promise<WebCookie[]> {
    const { searchParams, host, hostname: domain } = new URL(url);
    if (searchParams.get("fromCabora") !== "true") return tickets.take(url);
    if (!tickets.isOwn(url) && !customizationConfig.documentHosts.includes(host)) return [];
    const { code, data } = await invoke("cabora/notaroSession");
    if (code !== 0) return [];
    const values = { ndoc_skey: data.skey, ndoc_sid: data.sid, ndoc_vid: data.vid };
    return Object.entries(values).map(([name, value]) => ({ name, value, url, domain, path: "/" }));
  }

  /** For a request that does not say where somebody comes from, or says too much: the address may open an account. */
  function refererFor({ headers, currentUrl }: WebRequest): string | undefined {
    const from = URL.parse(headers.Referer ?? currentUrl);
    const saysTooMuch = tickets.isOwn(from?.href ?? "") && SIGN_IN_VALUES.some((name) => from?.searchParams.has(name));
    if (headers.Referer && !saysTooMuch) return undefined;
    return from?.protocol.startsWith("http") ? `${from.origin}/` : undefined;
  }

  return async (request: WebRequest): Promise<WebVerdict> => {
    const { url, kind, headers } = request;
    if (kind === "script") {
      const own = await realAddress(`http://${SERVER_PLACEHOLDER}${SCRIPT_SDK_PATH}`);
      return { kind: "answer", contentType: "text/javascript", body: await (await fetch(own)).text() };
    }
    if (kind === "page" && new URL(url).searchParams.get("target") === "out") {
      leave(url).catch((error) => log(`[webSession] a page that leads out does not open: ${error}`));
      return { kind: "refuse", closesView: true };
    }
    const changed: Record<string, string> = {};
    if (needAuth(url)) {
      const { page, isNeverNeeded } = await signInFor(url);
      if (page) return { kind: "redirect", url: page };
      if (isNeverNeeded) changed["User-Agent"] = (headers["User-Agent"] ?? "").replace(MESSENGER_MARK, "");
    }
    const cookies = await cookiesFor(url);
    if (cookies.length > 0) await setCookies(cookies);
    const referer = refererFor(request);
    if (referer) changed.Referer = referer;
    return { kind: "goOn", headers: changed };
  };
}
