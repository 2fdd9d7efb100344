import type { VisitStorage } from "../../../bridge/webView.ts";
import type { WebViewHandle, WebviewOption } from "./webPage.ts";

const LONGEST_TEXT = 2000;
const SMALLEST_PICTURE = 320;
const TICKET = ["st", "vid", "cst", "deviceid"];
const SIGN_IN_CODE = "code";

const SUMMARY = `String(document.getElementsByName("description")[0]?.content || document.body.innerText)`;
const PICTURE = `String(
  [...document.images].find(({ naturalWidth }) => naturalWidth >= ${SMALLEST_PICTURE})?.src ??
    Iterator.from(document.querySelectorAll("*"))
      .map((element) => getComputedStyle(element).backgroundImage.replace(/^url\\("?|"?\\)$/g, ""))
      .find((address) => /^(?:https?|ftp):/.test(address)) ??
    "",
)`;

/** What a page says of itself, for whoever passes it on or keeps it. Strangers write it: it is text and no more. */
export function pageFacts(view: () => WebViewHandle | null, option: WebviewOption, firstAddress: () => string) {
  async function textOf(script: string): Promise<string> {
    // In place of a page that cannot be had there is one of the browser's own.
    const text = await view()
      ?.run(`location.protocol === "chrome-error:" ? "" : ${script}.slice(0, ${LONGEST_TEXT})`)
      .catch(() => "");
    return typeof text === "string" ? text : "";
  }

  /** One that opens for others too: the first page may have come by way of a sign-in, and with somebody's ticket. */
  function address(): string {
    const held = view();
    const current = held?.canGoBack() ? held.currentUrl() : "";
    const url = current === firstAddress() ? null : URL.parse(current);
    if (url && wasPutIn("deviceid", url)) for (const name of TICKET) url.searchParams.delete(name);
    if (url && wasPutIn(SIGN_IN_CODE, url)) url.searchParams.delete(SIGN_IN_CODE);
    return url?.href || option.url;
  }

  /** Sites may pass on what the client, or the sign-in, has put into the first address. Others use the same names. */
  function wasPutIn(name: string, { searchParams }: URL): boolean {
    const valueIn = (address: string) => URL.parse(address)?.searchParams.get(name);
    const value = valueIn(firstAddress());
    return Boolean(value) && value !== valueIn(option.url) && value === searchParams.get(name);
  }

  /** Nothing when another site stands there by now: what that has kept is none of this one's business. */
  async function storageOf(origin: string): Promise<VisitStorage | undefined> {
    const found = await view()
      ?.run("({ origin: location.origin, items: Object.entries(sessionStorage).map((item) => item.map(String)) })")
      .catch(() => undefined); // sites may keep it shut
    const { origin: readAt, items } = (found ?? {}) as { origin?: unknown; items?: unknown };
    return readAt === origin && Array.isArray(items) ? { origin, items: Object.fromEntries(items) } : undefined;
  }

  return {
    address,
    storageOf,
    title: async () =>
      option.showFixedTitle ? option.title : (await textOf("String(document.title)")) || option.title,
    async summary(): Promise<string> {
      const text = option.description || (await textOf(SUMMARY));
      const { protocol, host } = URL.parse(address()) ?? {};
      return text && (option.description || !text.includes("Loaded")) ? text : host ? `${protocol}//${host}` : "";
    },
    picture: async () => option.previewImageUrl || (await textOf(PICTURE)),
  };
}
