import type { UserId } from "../../bridge/ids.ts";
import type { ResultOf } from "../../bridge/native.ts";
import { getUrlWithoutHash } from "../../common/urlHelper.ts";
import type { WebCookie } from "../../shell/webSession.ts";
import type { NativeBridge } from "../nativeBridge.ts";

/** Names that were in use once. */
const FORMER = ["qzapp.diviceid", "qzapp.sessionkey"];
const OVER = 1;

/** What signs a person in at the organisation's own sites. It goes where the engine has made it for, and nowhere else. */
export class Tickets {
  readonly #invoke: NativeBridge["addonInvoke"];
  readonly #cookies = new Map<string, WebCookie[]>();
  readonly #hosts = new Set<string>();
  #userId: UserId | undefined;

  constructor(invoke: NativeBridge["addonInvoke"]) {
    this.#invoke = invoke;
  }

  /** Whenever the engine has made an address ready for somebody. */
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

  /** The same address, ready for whoever has opened a page last. That of a stranger stays as it is. */
  async prepare(url: string): Promise<string> {
    const userId = this.#userId;
    if (!userId) return url;
    const answer = await this.#invoke("workbench/replaceUrl", { userId, url });
    this.keep(userId, answer);
    return answer.code === 0 ? answer.data.url : url;
  }

  /** Once: then the site knows the person by its own means. */
  take(url: string): WebCookie[] {
    const address = getUrlWithoutHash(url);
    const cookies = this.#cookies.get(address) ?? [];
    this.#cookies.delete(address);
    return cookies;
  }

  /** Whether it is a site of the organisation's. */
  isOwn(url: string): boolean {
    return this.#hosts.has(URL.parse(url)?.host ?? "");
  }

  clear(): void {
    this.#userId = undefined;
    this.#cookies.clear();
    this.#hosts.clear();
  }
}
