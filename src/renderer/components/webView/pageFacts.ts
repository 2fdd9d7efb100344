import type { MovedPage, VisitStorage } from "../../../bridge/webView.ts";
import { withoutParams } from "../../../common/urlHelper.ts";
import type { WebViewHandle, WebviewOption } from "./webPage.ts";

const LONGEST_TEXT = 2000;
const SMALLEST_PICTURE = 320;
const TICKET = ["st", "vid", "cst", "deviceid"];
const SIGN_IN_CODE = "code";

const SUMMARY = `String(
  document.getElementsByName("description")[0]?.content ||
    document.querySelector("main")?.innerText ||
    document.body.innerText,
)`;
const PICTURE = `String(
  [...document.images].find(({ naturalWidth }) => naturalWidth >= ${SMALLEST_PICTURE})?.src ??
    Iterator.from(document.querySelectorAll("*"))
      .map((element) => getComputedStyle(element).backgroundImage.replace(/^url\\("?|"?\\)$/g, ""))
      .find((address) => /^(?:https?|ftp):/.test(address)) ??
    "",
)`;

/**
 * Title, picture and address of a page, for forwarding it or keeping it. A stranger has written them, so they are used
 * as plain text.
 */
export function pageFacts(
  view: () => WebViewHandle | null,
  option: WebviewOption,
  begun: () => Pick<MovedPage, "askedAddress" | "firstAddress">,
) {
  async function textOf(script: string): Promise<string> {
    // After an error the browser shows a page of its own, whose texts do not count.
    const text = await view()
      ?.run(`location.protocol === "chrome-error:" ? "" : ${script}.slice(0, ${LONGEST_TEXT})`)
      .catch(() => "");
    return typeof text === "string" ? text : "";
  }

  /** An address that works for others. */
  function address(): string {
    const { askedAddress } = begun();
    // A window that began empty has gone on to an address without a way back.
    const hasMoved = view()?.canGoBack() || !/^https?:/.test(askedAddress);
    return hasMoved ? currentAddress() : askedAddress;
  }

  /** Without the sign-in and the person's ticket, which the client adds to an address that it loads. */
  function currentAddress(): string {
    const { askedAddress, firstAddress } = begun();
    const current = view()?.currentUrl() ?? "";
    const url = current === firstAddress ? null : URL.parse(current);
    if (!url) return askedAddress;
    const added = [
      ...(wasPutIn("deviceid", url) ? TICKET : []),
      ...(wasPutIn(SIGN_IN_CODE, url) ? [SIGN_IN_CODE] : []),
    ];
    return withoutParams(url, ...added).href;
  }

  /**
   * Whether the client or the sign-in has added this parameter to the first address. Other sites may use the same name.
   */
  function wasPutIn(name: string, { searchParams }: URL): boolean {
    const { askedAddress, firstAddress } = begun();
    const valueIn = (address: string) => URL.parse(address)?.searchParams.get(name);
    const value = valueIn(firstAddress);
    return Boolean(value) && value !== valueIn(askedAddress) && value === searchParams.get(name);
  }

  /** The session storage of the site. Nothing when the view shows another site by now. */
  async function storageOf(origin: string): Promise<VisitStorage | undefined> {
    const found = await view()
      ?.run("({ origin: location.origin, items: Object.entries(sessionStorage).map((item) => item.map(String)) })")
      .catch(() => undefined); // the site may forbid it
    const { origin: readAt, items } = (found ?? {}) as { origin?: unknown; items?: unknown };
    return readAt === origin && Array.isArray(items) ? { origin, items: Object.fromEntries(items) } : undefined;
  }

  return {
    address,
    currentAddress,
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
