import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { DevTools } from "../devtools.ts";
import { tell, type View, viewOfSession } from "./views.ts";
import { KEEPER_ORIGIN } from "./webBrowser.ts";

/**
 * Reads the name of the failure from the browser's error page, also from those about certificates. The page is reported
 * before it is complete, so the script waits for the name. It looks at the time, because hidden pages wait longer.
 */
const ERROR_NAME = `new Promise((found) => {
  const end = performance.now() + 2000;
  const look = () => {
    const name = document.querySelector(".error-code, #error-code")?.textContent;
    if (name || performance.now() > end) found(name);
    else setTimeout(look, 10);
  };
  look();
})`;
/** Finds the icons of a page. If it names none, its site may have one at the usual address. */
const ICONS = `(() => {
  const named = [...document.querySelectorAll("link[rel~=icon i]")].map(({ href }) => href).slice(-8);
  return named.length > 0 || !/^https?:/.test(origin) ? named : [origin + "/favicon.ico"];
})()`;

/** Reports how the pages of views are loaded. */
export function followLoading(devtools: DevTools, shownAgain: (view: View) => void) {
  const ofTop = (frame: string, session: string | undefined) => {
    const view = viewOfSession(session);
    return view?.page?.target === frame ? view : undefined;
  };
  const read = async (view: View, expression: string): Promise<unknown> => {
    const asked = devtools.send(
      "Runtime.evaluate",
      { expression, returnByValue: true, awaitPromise: true },
      view.page?.session,
    );
    return asked.then(({ result }) => result.value).catch(() => undefined); // the page has gone meanwhile
  };

  devtools.on("Page.frameStartedNavigating", ({ frameId, navigationType }, session) => {
    const view = ofTop(frameId, session);
    if (view) view.isLeaving = !/sameDocument/i.test(navigationType);
    if (view && navigationType === "reload") view.sendsForm = view.isAnswer;
    else if (view) view.holdsForm = false;
  });

  devtools.on("Page.frameStartedLoading", ({ frameId }, session) => {
    const view = ofTop(frameId, session);
    if (view && view.shows !== "nothing") tell(view, "loadStarted");
  });

  devtools.on("Page.frameNavigated", ({ frame }, session) => {
    const view = ofTop(frame.id, session);
    if (!view || frame.url.startsWith(KEEPER_ORIGIN)) return;
    view.isLeaving = false;
    view.shows = frame.unreachableUrl === undefined ? "page" : "failure";
    view.usesBefore = view.uses;
    view.isAnswer = view.sendsForm;
    view.sendsForm = false;
    shownAgain(view);
    if (frame.unreachableUrl !== undefined) return failed(view, frame.unreachableUrl);
    view.state = { ...view.state, url: frame.url };
    view.arrival = view.arrival
      .then(() => readHistory(view))
      .catch(() => {}) // the page has gone meanwhile
      .then(() => tell(view, "committed", frame.url));
  });

  async function failed(view: View, url: string) {
    view.state = { ...view.state, url };
    const [name] = await Promise.all([read(view, ERROR_NAME), readHistory(view)]);
    tell(view, "loadFailed", { name: netName(String(name ?? "")), url });
  }

  devtools.on("Page.navigatedWithinDocument", async ({ frameId, url }, session) => {
    const view = ofTop(frameId, session);
    if (!view) return;
    view.state = { ...view.state, url };
    await readHistory(view);
    tell(view, "navigatedInPage", url);
  });

  // A page counts as arrived once its history is read. A small one can be complete sooner, so the steps below wait for
  // that: listeners rely on their order.

  devtools.on("Page.domContentEventFired", async (_, session) => {
    const view = viewOfSession(session);
    if (view?.shows !== "page") return;
    await view.arrival;
    tell(view, "ready");
  });

  devtools.on("Page.loadEventFired", async (_, session) => {
    const view = viewOfSession(session);
    if (view?.shows !== "page") return;
    await view.arrival;
    tell(view, "loadFinished");
    const icons = await read(view, ICONS);
    if (Array.isArray(icons) && icons.length > 0) tell(view, "faviconChanged", icons.map(String));
  });

  devtools.on("Page.frameStoppedLoading", async ({ frameId }, session) => {
    const view = ofTop(frameId, session);
    if (view) view.isLeaving = false; // it may be a download, or nothing at all
    if (view?.shows !== "page" && view?.shows !== "failure") return;
    await view.arrival;
    await readHistory(view);
    tell(view, "loadStopped");
  });

  async function readHistory(view: View) {
    const { currentIndex, entries } = await historyOf(view);
    const canGoBack = currentIndex > 0;
    if (canGoBack && entries[0]?.url.startsWith(KEEPER_ORIGIN)) {
      // Our own empty page is removed from the history, so that the person cannot go back to it.
      await devtools.send("Page.resetNavigationHistory", {}, view.page?.session).catch(() => {});
      return readHistory(view);
    }
    view.state = { ...view.state, canGoBack, canGoForward: currentIndex < entries.length - 1 };
  }

  /** The page's history. The browser adds a document only after it has reported it, so this waits until it is there. */
  async function historyOf(view: View, triesLeft = 50): Promise<Protocol.Page.GetNavigationHistoryResponse> {
    const asked = devtools.send("Page.getNavigationHistory", {}, view.page?.session);
    const history = await asked.catch(() => ({ currentIndex: 0, entries: [] }));
    const isThere = history.entries[history.currentIndex]?.url.startsWith(view.state.url);
    if (isThere || triesLeft === 0) return history;
    await sleep(10);
    return historyOf(view, triesLeft - 1);
  }
}

/**
 * The name of the failure in one form. In some places the browser writes "net::" before it, and for an unknown site
 * name it shows the state of its own diagnosis.
 */
function netName(written: string): string {
  if (written.startsWith("DNS_PROBE")) return "ERR_NAME_NOT_RESOLVED";
  return written.replace("net::", "").trim() || "ERR_FAILED";
}
