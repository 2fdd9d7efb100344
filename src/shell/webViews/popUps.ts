import type { Protocol } from "devtools-protocol";
import type { NewWebWindow } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";
import type { followFileForms } from "./fileForms.ts";
import { hasFiles, postedForm } from "./postedForms.ts";
import type { Targets } from "./targets.ts";
import { tell, type View, viewOfTarget } from "./views.ts";
import { KEEPER_ORIGIN } from "./webBrowser.ts";
import { isWritten, type WrittenWindows } from "./writtenWindows.ts";

const LONGEST_NAME = 200;
/** The most entries that are kept, because many windows never load their address. */
const MOST_WAITING = 20;

interface Surroundings {
  devtools: DevTools;
  fileForms: Awaited<ReturnType<typeof followFileForms>>;
  targets: Targets;
  written: WrittenWindows;
}

/**
 * Handles new windows that pages want to open. The browser's own window is refused, and the client opens the address in
 * a view instead.
 */
export function refusePopUps({ devtools, fileForms, targets, written }: Surroundings) {
  /**
   * The wanted size and title for each address, until the new window asks for it. They are stored by address because
   * other windows may open in between.
   */
  const said = new Map<string, NewWebWindow["wants"]>();
  /**
   * The view in which a link was clicked with the middle button or with a modifier key, by the link's address. The
   * browser does not name the opener of such a window.
   */
  const clicked = new Map<string, View>();
  devtools.on("Page.frameRequestedNavigation", ({ url, disposition }, session) => {
    const view = viewOfTarget(targets.pageOf(session));
    if (!view || !disposition.startsWith("new")) return;
    clicked.set(url, view);
    if (clicked.size > MOST_WAITING) clicked.delete(clicked.keys().next().value!);
  });
  devtools.on("Page.windowOpen", ({ url, windowName, windowFeatures }, session) => {
    if (isWritten(url)) written.openedBy(targets.pageOf(session), url);
    const numberOf = (name: string) => {
      const feature = windowFeatures.find((feature) => feature.startsWith(`${name}=`));
      return feature ? Number(feature.slice(name.length + 1)) : undefined;
    };
    const bounds = {
      x: numberOf("left"),
      y: numberOf("top"),
      width: numberOf("width"),
      height: numberOf("height"),
    };
    const title = windowName.startsWith("_") ? undefined : windowName.slice(0, LONGEST_NAME);
    said.set(url, { ...bounds, title });
    if (said.size > MOST_WAITING) said.delete(said.keys().next().value!);
  });

  /**
   * The browser begins the request for a clicked link before it can be held. If a service worker has answered it, the
   * window shows the page already, or has begun to download a file, which is cancelled there.
   */
  function openAgain(target: string, url: string): void {
    // Except for the window with which a session starts, all others have an opener.
    if (!targets.isPage(target) || targets.openerOf(target)) return;
    if (!/^https?:/.test(url) || url.startsWith(KEEPER_ORIGIN)) return;
    // After a redirect the address is another one than that of the link.
    const view = clicked.get(url) ?? [...clicked.values()].at(-1);
    clicked.delete(url);
    devtools.send("Target.closeTarget", { targetId: target }).catch(() => {});
    if (view) tell(view, "newWindow", { url, opener: view.state.url });
  }
  devtools.on("Page.frameNavigated", ({ frame }) => openAgain(frame.id, frame.url + (frame.urlFragment ?? "")));
  devtools.on("Browser.downloadWillBegin", ({ frameId, url }) => openAgain(frameId, url));

  return ({ requestId, frameId: target, request }: Protocol.Fetch.RequestPausedEvent) => {
    written.forget(target);
    // The opener may be a window that was never shown. Then the window is assigned to the page that had opened that
    // one.
    let opener = targets.openerOf(target);
    while (opener && !viewOfTarget(opener)) opener = targets.openerOf(opener);
    const url = request.url + (request.urlFragment ?? "");
    const view = viewOfTarget(opener) ?? clicked.get(url);
    clicked.delete(url);
    const post = postedForm(request);
    if (view && post && hasFiles(request)) {
      const userAgent = view.userAgent ?? request.headers["User-Agent"] ?? "";
      post.sentBy = target;
      fileForms.send(target, requestId, request.url, { ...request.headers, "User-Agent": userAgent });
    } else {
      devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" }).catch(() => {});
      devtools.send("Target.closeTarget", { targetId: target }).catch(() => {});
    }
    const wants = said.get(url);
    said.delete(url);
    if (view) tell(view, "newWindow", { url, post, opener: view.state.url, wants });
  };
}
