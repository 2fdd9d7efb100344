import type { LoadOptions, PostedForm } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";
import type { WebRequest, WebVerdict } from "../webSession.ts";
import type { followFileForms } from "./fileForms.ts";
import { askHost } from "./hostQuestions.ts";
import { isUsed, tell, type View } from "./views.ts";

const GO_ON: WebVerdict = { kind: "goOn" };

interface Asked extends Pick<WebRequest, "url" | "kind" | "headers"> {
  requestId: string;
  method: string;
  form: PostedForm | undefined;
  /**
   * Whether the request belongs to a separate session, to which neither decisions of the host nor the proxy's mark
   * apply.
   */
  isSide: boolean;
}

interface Surroundings {
  devtools: DevTools;
  fileForms: ReturnType<typeof followFileForms>;
  /** The text with which requests are marked for the current proxy. */
  mark(): string | undefined;
  /** Whether the address leads to a server that no page may reach. */
  isBarred(url: string, isSide: boolean): Promise<boolean>;
  /** Called when the view goes to another site. */
  leaving(view: View): void;
}

/** Asks the host about each held request and carries out its decision. */
export function followVerdicts({ devtools, fileForms, mark, isBarred, leaving }: Surroundings) {
  const ignore = () => {}; // the request was given up

  function answer(requestId: string, responseCode: number, headers: Record<string, string>, text = "") {
    const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }));
    const body = Buffer.from(text).toString("base64");
    devtools.send("Fetch.fulfillRequest", { requestId, responseCode, responseHeaders, body }).catch(ignore);
  }

  function goOn({ requestId, method, headers, isSide }: Asked, { post, headers: given }: LoadOptions = {}, own = {}) {
    if (post?.sentBy) return fileForms.answer(requestId, post.sentBy);
    const flag = isSide ? undefined : mark();
    const marks = flag && { "Smart-Proxy-Key": flag, "User-Agent": `${headers["User-Agent"] ?? ""} ${flag}` };
    const posted = post && { "Content-Type": post.contentType, ...(post.origin && { Origin: post.origin }) };
    const changes = { ...given, ...posted, ...own, ...marks };
    if (Object.keys(changes).length === 0) return devtools.send("Fetch.continueRequest", { requestId }).catch(ignore);
    // Headers that are set here are also sent after a redirect, even to other sites. So the `Referer` contains only the
    // origin.
    const from = URL.parse(headers.Referer ?? "");
    const all = { ...headers, ...(from && { Referer: `${from.origin}/` }), ...changes };
    const changed = {
      headers: Object.entries(all).map(([name, value]) => ({ name, value })),
      method: post ? "POST" : method,
      postData: post?.body,
    };
    return devtools.send("Fetch.continueRequest", { requestId, ...changed }).catch(ignore);
  }

  const hasAccount = new Set<string>();
  devtools.on("Fetch.authRequired", async ({ requestId, authChallenge: { source, origin } }) => {
    // A second question means that the proxy has refused the account. Sites get no account at all and show their own
    // message.
    const isFirst = source === "Proxy" && !hasAccount.delete(requestId);
    const account = isFirst ? await askHost("proxyAccount", origin).catch(() => undefined) : undefined;
    if (account) hasAccount.add(requestId);
    const authChallengeResponse = account
      ? ({ response: "ProvideCredentials", ...account } as const)
      : ({ response: "CancelAuth" } as const);
    devtools.send("Fetch.continueWithAuth", { requestId, authChallengeResponse }).catch(ignore);
  });

  async function obeyHost(asked: Asked, view: View | undefined): Promise<void> {
    const { requestId, url, kind, headers, form } = asked;
    const { movedForm } = view ?? {};
    if (view) view.movedForm = undefined;
    const loads = movedForm?.url === url ? movedForm : view?.loads;
    const currentUrl = view?.state.url ?? "";
    const used = { uses: view?.uses ?? 0, isUsed: view !== undefined && isUsed(view), isInSight: false };
    const request = { view: view?.id, url, kind, headers, currentUrl, ...used };
    const [verdict, isRefused] = await Promise.all([
      asked.isSide ? GO_ON : askHost("judge", request).catch(() => GO_ON),
      isBarred(url, asked.isSide),
    ]);
    switch (verdict.kind) {
      case "redirect":
        if (view && verdict.isMoved && form?.origin === new URL(url).origin) {
          view.movedForm = { url: verdict.url, post: { ...form, origin: new URL(verdict.url).origin } };
        }
        // Status 303 makes the browser load the page without sending the form there. Only a form of the site itself is
        // sent again, as one of its present address: that refuses those of others.
        return answer(requestId, 303, { Location: verdict.url });
      case "answer": {
        const fields = { "Content-Type": verdict.contentType, "Access-Control-Allow-Origin": "*" };
        return answer(requestId, 200, fields, verdict.body);
      }
      case "refuse":
        devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" }).catch(ignore);
        if (view && verdict.closesView) tell(view, "closeAsked");
        return;
    }
    // The browser protects this machine from requests inside a page, but not from a page that is opened directly.
    if (isRefused)
      return devtools.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" }).catch(ignore);
    if (view && URL.parse(currentUrl)?.origin !== new URL(url).origin) leaving(view);
    if (view) view.sentForm = loads?.post && !loads.post.sentBy ? loads : undefined;
    if (view?.loads === loads && view) view.loads = undefined;
    goOn(asked, loads ?? {}, verdict.headers);
  }

  return { obeyHost, goOn };
}
