import type { UserId } from "../../bridge/ids.ts";
import type { ResultOf } from "../../bridge/native.ts";
import { getUrlWithoutHash } from "../../common/urlHelper.ts";
import type { WebCookie } from "../../shell/webSession.ts";
import type { NativeBridge } from "../nativeBridge.ts";

/** Cookies of earlier versions, which are removed. */
const FORMER = ["qzapp.diviceid", "qzapp.sessionkey"];
const OVER = 1;

/**
 * Keeps the tickets that sign a person in at the organisation's own sites. Each is only sent to the address for which
 * the engine has made it.
 */
export class Tickets {
  readonly #invoke: NativeBridge["addonInvoke"];
  readonly #cookies = new Map<string, WebCookie[]>();
  readonly #hosts = new Set<string>();
  #userId: UserId | undefined;

  constructor(invoke: NativeBridge["addonInvoke"]) {
    this.#invoke = invoke;
  }

  /** Keeps the ticket in an answer of the engine. */
  keep(userId: UserId, { code, data }: ResultOf<"workbench/replaceUrl">): void {
    this.#userId = userId;
    const address = code === 0 ? URL.parse(data.url) : null;
    if (!address) return;
    const values = {
      "qzapp.vid": data.vid,
      "qzapp.st": data.st,
      "qzapp.cst": address.searchParams.get("cst") ?? "",
      "qzapp.deviceid": address.searchParams.get("deviceid") ?? "",
      "qzapp.seesionKey": "",
    };
    const own = Object.entries(values).map(([name, value]) => ({ name, value, url: address.origin, path: "/" }));
    const former = FORMER.map((name) => ({ name, value: "", url: address.origin, path: "/", expires: OVER }));
    this.#hosts.add(address.host);
    this.#cookies.set(getUrlWithoutHash(address.href), [...former, ...own]);
  }

  /**
   * The address with a new ticket for the person who has opened the last page. Addresses of foreign sites do not
   * change.
   */
  async prepare(url: string): Promise<string> {
    const userId = this.#userId;
    if (!userId) return url;
    const answer = await this.#invoke("workbench/replaceUrl", { userId, url });
    this.keep(userId, answer);
    return answer.code === 0 ? answer.data.url : url;
  }

  /** The cookies for an address. They are given once; after that the site has its own session. */
  take(url: string): WebCookie[] {
    const address = getUrlWithoutHash(url);
    const cookies = this.#cookies.get(address) ?? [];
    this.#cookies.delete(address);
    return cookies;
  }

  /** Whether the site belongs to the organisation. */
  isOwn(url: string): boolean {
    return this.#hosts.has(URL.parse(url)?.host ?? "");
  }

  clear(): void {
    this.#userId = undefined;
    this.#cookies.clear();
    this.#hosts.clear();
  }
}
