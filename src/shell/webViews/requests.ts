import { readFile } from "node:fs/promises";
import { customizationConfig } from "../../common/customizationConfig.ts";
import { isLocalId, LOCAL_ID_PREFIX } from "../../common/localIds.ts";
import type { DevTools } from "../devtools.ts";
import type { followFileForms, Response } from "./fileForms.ts";
import type { PageWindows } from "./pageWindows.ts";
import { refusePopUps } from "./popUps.ts";
import { hasFiles, postedForm } from "./postedForms.ts";
import type { Targets } from "./targets.ts";
import type { followVerdicts } from "./verdicts.ts";
import { leadOut, tell, type View, viewOfTarget } from "./views.ts";
import { KEEPER_ORIGIN } from "./webBrowser.ts";
import type { WrittenWindows } from "./writtenWindows.ts";

/**
 * The headers for any kind of picture. Browsers detect the real format themselves, and with these headers never run the
 * content as a script.
 */
const PICTURE = { "Content-Type": "image/png", "X-Content-Type-Options": "nosniff", "Cache-Control": "no-store" };

interface Surroundings {
  devtools: DevTools;
  fileForms: ReturnType<typeof followFileForms>;
  targets: Targets;
  written: WrittenWindows;
  pageWindows(): PageWindows | undefined;
  verdicts: ReturnType<typeof followVerdicts>;
  viewOfFrame(frame: string): View | undefined;
  /** The path of the file that a frame may currently show under an address of ours. */
  grantedFile(frame: string, address: string): string | undefined;
}

/** Checks all documents before they are requested. */
export async function judgeRequests(surroundings: Surroundings) {
  const { devtools, fileForms, targets, written, pageWindows, verdicts, viewOfFrame, grantedFile } = surroundings;
  const refusePopUp = refusePopUps({ devtools, fileForms, targets, written });
  devtools.on("Fetch.requestPaused", (paused) => {
    const { requestId, frameId, request, resourceType, responseStatusCode, responseErrorReason } = paused;
    if (responseStatusCode !== undefined || responseErrorReason) {
      if (fileForms.isSending(frameId)) return fileForms.hear(frameId, requestId, paused);
      return followAnswer(requestId, frameId, request.url, paused);
    }
    const { url, method, headers } = request;
    if (isLocalId(url)) return showFile(requestId, grantedFile(frameId, url));
    const { origin, pathname } = new URL(url);
    if (origin === KEEPER_ORIGIN) return answerKeeper(requestId, pageWindows()?.documentFor(pathname, frameId));
    const view = viewOfTarget(frameId);
    if (!view && targets.isPage(frameId)) return refusePopUp(paused);
    const isPage = resourceType === "Document";
    if (view?.holdsForm && isPage && method === "POST") return holdForm(requestId, view);
    const kind = !isPage ? "script" : view ? "page" : "document";
    const isSide = (viewOfFrame(frameId)?.options.session ?? "webview") !== "webview";
    const form = isPage && !hasFiles(request) ? postedForm(request) : undefined;
    const asked = { requestId, url: url + (request.urlFragment ?? ""), kind, method, headers, form, isSide } as const;
    if (isPage || isScriptSdk(url)) verdicts.obeyHost(asked, view);
    else verdicts.goOn(asked);
  });

  /** Refuses to send a form again and keeps the current page. */
  function holdForm(requestId: string, view: View) {
    view.holdsForm = false;
    // the request was given up
    devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" }).catch(() => {});
    tell(view, "formHeld");
  }

  /**
   * Refuses redirects to addresses of other programs and reports them. The browser would show a question of its own.
   */
  function followAnswer(
    requestId: string,
    frameId: string,
    asked: string,
    { responseStatusCode, responseHeaders }: Response,
  ) {
    const isRedirect = Math.floor((responseStatusCode ?? 0) / 100) === 3;
    const location = responseHeaders?.find(({ name }) => name.toLowerCase() === "location")?.value ?? "";
    const next = isRedirect ? URL.parse(location, asked) : null;
    const isOfPages = !next || /^https?:$/.test(next.protocol);
    const done = isOfPages
      ? devtools.send("Fetch.continueRequest", { requestId })
      : devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    done.catch(() => {}); // the request was given up
    const view = viewOfTarget(frameId);
    const from = { isPage: true, origin: new URL(asked).origin, isClicked: false };
    if (view && next && !isOfPages) leadOut(view, next.href, from);
  }

  function answerKeeper(requestId: string, document: string | undefined) {
    const body = document === undefined ? undefined : Buffer.from(document).toString("base64");
    answerWith(requestId, { "Content-Type": "text/html" }, body);
  }

  /** Answers a request. Without a body it is refused. */
  function answerWith(requestId: string, headers: Record<string, string>, body: string | undefined) {
    const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }));
    const done =
      body === undefined
        ? devtools.send("Fetch.failRequest", { requestId, errorReason: "AccessDenied" })
        : devtools.send("Fetch.fulfillRequest", { requestId, responseCode: 200, responseHeaders, body });
    done.catch(() => {}); // the request was given up
  }

  async function showFile(requestId: string, path: string | undefined) {
    const picture = path && (await readFile(path, "base64").catch(() => undefined));
    answerWith(requestId, PICTURE, picture || undefined);
  }

  /**
   * Chooses which requests are held for a decision. Each takes some milliseconds longer, so all of them are held only
   * if each has to be changed.
   */
  async function hold(isAll: boolean): Promise<void> {
    const sdk = { urlPattern: `*://${customizationConfig.scriptSdkHost}/*`, resourceType: "Script" };
    const local = { urlPattern: `${LOCAL_ID_PREFIX.toLowerCase()}*` };
    const few = [{ urlPattern: `${KEEPER_ORIGIN}/*` }, { urlPattern: "*", resourceType: "Document" }, sdk, local];
    const answers = { urlPattern: "*", resourceType: "Document", requestStage: "Response" };
    const patterns = [...(isAll ? [{ urlPattern: "*" }] : few), answers];
    await devtools.send("Fetch.enable", { patterns, handleAuthRequests: true });
  }
  await hold(false);
  return hold;
}

/**
 * Whether the address is the public service's script for calling the client. Pages that were written for that service
 * load it from there.
 */
function isScriptSdk(url: string): boolean {
  const { host, pathname } = new URL(url);
  return host === customizationConfig.scriptSdkHost && pathname.startsWith("/open/js/");
}
