import { customizationConfig } from "../../common/customizationConfig.ts";
import { SCRIPT_SDK_PATH, SERVER_PLACEHOLDER } from "../../common/serverHost.ts";
import { needAuth } from "../../common/webSignIn.ts";
import type { WebCookie, WebRequest, WebVerdict } from "../../shell/webSession.ts";
import type { NativeBridge } from "../nativeBridge.ts";
import type { createClicks } from "./clicks.ts";
import type { Tickets } from "./tickets.ts";

/**
 * The code by which the sign-in check says that an address never needs a sign-in. Such sites should not see the
 * messenger's name in the user agent.
 */
const NEEDS_NO_SIGN_IN = 75;
const MESSENGER_MARK = " Quillet/1.0.0";
/** Parameters in addresses of the organisation's own sites that can sign a person in. */
const SIGN_IN_VALUES = ["st", "vid", "cst", "deviceid", "code"];

const isOnThisMachine = (url: string) => new URL(url).hostname.startsWith("127.");

interface Surroundings {
  invoke: NativeBridge["addonInvoke"];
  tickets: Tickets;
  setCookies(cookies: readonly WebCookie[]): Promise<void>;
  openOutside(url: string): Promise<void>;
  /** Whether the site belongs to the organisation or to one of its applications. */
  isTrusted(origin: string): Promise<boolean>;
  spendClick: ReturnType<typeof createClicks>;
  log(text: string): void;
}

/** Decides what happens to the requests of web pages: they are allowed, changed, redirected or refused. */
export function createJudge({ invoke, tickets, setCookies, openOutside, isTrusted, spendClick, log }: Surroundings) {
  /** Where a site of the organisation is now. It may have had another port before. */
  async function presentAddress(url: string, isForOutside = false): Promise<string> {
    const { code, data } = await invoke("profile/replaceAdminIpOrDomain", { url, isForOutside });
    if (code !== 0) throw new Error(`No address for ${url}`);
    return data.url;
  }

  /** Addresses of the organisation's own sites are kept with a placeholder for their host and port. */
  const realAddress = async (url: string) => (url.includes(SERVER_PLACEHOLDER) ? presentAddress(url) : url);

  /** The organisation's sign-in page if the address needs one. It is opened with the person's ticket. */
  async function signInFor(url: string): Promise<{ page?: string; isNeverNeeded?: boolean }> {
    const { code, data } = await invoke("workbench/checkOAuth", { url });
    if (!data?.needOAuth) return { isNeverNeeded: code === NEEDS_NO_SIGN_IN };
    // Without a sign-in page the site asks for the password itself. Redirecting the request to its own address would
    // never end.
    return data.redirectUrl ? { page: await tickets.prepare(await realAddress(data.redirectUrl)) } : {};
  }

  async function leave(url: string): Promise<void> {
    const signIn = needAuth(url) ? await invoke("workbench/checkOAuth", { url }) : undefined;
    await openOutside(await presentAddress((signIn?.data?.needOAuth && signIn.data.redirectUrl) || url, true));
  }

  /**
   * Whether the page that is shown may lead to the person's own browser. Strangers may do so once for each click. The
   * first address of a view is what the person has just opened.
   */
  async function mayLeave({ view, currentUrl, uses, isUsed, isInSight }: WebRequest): Promise<boolean> {
    if (currentUrl === "" || (isUsed && isInSight && spendClick(view, uses))) return true;
    return isTrusted(new URL(currentUrl).origin);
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

  /** A shorter `Referer` for requests that have none or one that contains sign-in data. It names only the site. */
  function refererFor({ headers, currentUrl }: WebRequest): string | undefined {
    const from = URL.parse(headers.Referer ?? currentUrl);
    const saysTooMuch = tickets.isOwn(from?.href ?? "") && SIGN_IN_VALUES.some((name) => from?.searchParams.has(name));
    if (headers.Referer && !saysTooMuch) return undefined;
    return from?.protocol.startsWith("http") ? `${from.origin}/` : undefined;
  }

  /** All sites of the organisation have the same port, each on a loopback address of its own. */
  async function isOwnSite(url: string): Promise<boolean> {
    return (
      isOnThisMachine(url) && new URL(url).port === new URL(await realAddress(`http://${SERVER_PLACEHOLDER}/`)).port
    );
  }

  async function judge(request: WebRequest): Promise<WebVerdict> {
    const { url, kind, headers } = request;
    if (kind === "script") {
      const own = await realAddress(`http://${SERVER_PLACEHOLDER}${SCRIPT_SDK_PATH}`);
      return { kind: "answer", contentType: "text/javascript", body: await (await fetch(own)).text() };
    }
    if (kind === "page" && new URL(url).searchParams.get("target") === "out") {
      if (!(await mayLeave(request))) return { kind: "refuse" };
      leave(url).catch((error) => log(`[webSession] a page that leads out does not open: ${error}`));
      return { kind: "refuse", closesView: true };
    }
    // A page that has been open since before the sites moved is loaded again.
    const present = kind === "page" && isOnThisMachine(url) ? await presentAddress(url) : url;
    if (present !== url) return { kind: "redirect", url: present, isMoved: true };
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
  }

  return { judge, isOwnSite, realAddress };
}
