import type { PostedForm } from "../../bridge/webView.ts";
import { customizationConfig } from "../../common/customizationConfig.ts";
import type { DevTools } from "../devtools.ts";
import type { PageWindows } from "./pageWindows.ts";
import type { Targets } from "./targets.ts";
import type { followVerdicts } from "./verdicts.ts";
import { tell, type View, viewOfTarget } from "./views.ts";
import { KEEPER_ORIGIN } from "./webBrowser.ts";

interface Surroundings {
  devtools: DevTools;
  targets: Targets;
  pageWindows(): PageWindows | undefined;
  verdicts: ReturnType<typeof followVerdicts>;
  viewOfFrame(frame: string): View | undefined;
}

/** Looks at every document before it is asked for. */
export async function judgeRequests({ devtools, targets, pageWindows, verdicts, viewOfFrame }: Surroundings) {
  devtools.on("Fetch.requestPaused", ({ requestId, frameId, request, resourceType }) => {
    const { url, method, headers } = request;
    const { origin, pathname } = new URL(url);
    if (origin === KEEPER_ORIGIN) return answerKeeper(requestId, pageWindows()?.documentFor(pathname, frameId));
    const view = viewOfTarget(frameId);
    if (!view && targets.isPage(frameId)) return refusePopUp(requestId, frameId, url, postedForm(request));
    const isPage = resourceType === "Document";
    const kind = !isPage ? "script" : view ? "page" : "document";
    const isSide = viewOfFrame(frameId)?.options.session === "side";
    const asked = { requestId, url: url + (request.urlFragment ?? ""), kind, method, headers, isSide } as const;
    if (isPage || isScriptSdk(url)) verdicts.obeyHost(asked, view);
    else verdicts.goOn(asked);
  });

  function answerKeeper(requestId: string, document: string | undefined) {
    const responseHeaders = [{ name: "Content-Type", value: "text/html" }];
    const answer = document === undefined ? undefined : Buffer.from(document).toString("base64");
    const done =
      answer === undefined
        ? devtools.send("Fetch.failRequest", { requestId, errorReason: "AccessDenied" })
        : devtools.send("Fetch.fulfillRequest", { requestId, responseCode: 200, responseHeaders, body: answer });
    done.catch(() => {}); // it was given up
  }

  /** A page wants a new window. The client opens it, in the way in which it opens everything. */
  function refusePopUp(requestId: string, target: string, url: string, post: PostedForm | undefined) {
    devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" }).catch(() => {});
    devtools.send("Target.closeTarget", { targetId: target }).catch(() => {});
    // It may have been opened by one that nobody has seen yet.
    let opener = targets.openerOf(target);
    while (opener && !viewOfTarget(opener)) opener = targets.openerOf(opener);
    const view = viewOfTarget(opener);
    if (view) tell(view, "newWindow", { url, post, opener: view.state.url });
  }

  /** To hold one costs some milliseconds: all are held only where all have to be changed. */
  async function hold(isAll: boolean): Promise<void> {
    const sdk = { urlPattern: `*://${customizationConfig.scriptSdkHost}/*`, resourceType: "Script" };
    const few = [{ urlPattern: `${KEEPER_ORIGIN}/*` }, { urlPattern: "*", resourceType: "Document" }, sdk];
    await devtools.send("Fetch.enable", { patterns: isAll ? [{ urlPattern: "*" }] : few, handleAuthRequests: true });
  }
  await hold(false);
  return hold;
}

/** Pages written for the public service take the script by which they call the client from there. */
function isScriptSdk(url: string): boolean {
  const { host, pathname } = new URL(url);
  return host === customizationConfig.scriptSdkHost && pathname.startsWith("/open/js/");
}

interface Request {
  method: string;
  headers: Record<string, string>;
  postDataEntries?: { bytes?: string }[];
}

function postedForm({ method, headers, postDataEntries = [] }: Request): PostedForm | undefined {
  if (method !== "POST") return undefined;
  const body = Buffer.concat(postDataEntries.map(({ bytes = "" }) => Buffer.from(bytes, "base64")));
  const contentType = headers["Content-Type"] ?? "application/x-www-form-urlencoded";
  return { body: body.toString("base64"), contentType };
}
