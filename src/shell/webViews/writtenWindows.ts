import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { DevTools } from "../devtools.ts";
import type { XWindow } from "../xConnection.ts";
import { ADDRESS_HEIGHT, type PageWindow } from "./pageWindows.ts";
import { report } from "./report.ts";
import { type View, viewOfTarget } from "./views.ts";

/** The height in units of what a window with tabs shows above the page. */
const BAR_HEIGHT = 87;
/** How long to wait before a new window is reported. If it loads an address of its own, it has asked for it by then. */
const STAYS_AFTER_MS = 300;
/**
 * How long the opening page waits for the new window to be found. On a busy display this can take long, and without its
 * window the new page could not be shown.
 */
const FOUND_WITHIN_MS = 10_000;
/** How long the browser's mark on the opening page may stay after that goes on. */
const MARKED_FOR_MS = 200;

export type WrittenWindows = ReturnType<typeof createWrittenWindows>;

/** Addresses that are not requested from a server. */
const WRITTEN = /^(?:$|about:blank|blob:)/;
export const isWritten = (url: string): boolean => WRITTEN.test(url);

/**
 * Makes the browser open such pages in separate windows. Otherwise it could open them as tabs, which cannot be moved
 * into a view. The function is sent to the browser as text and runs before the page's own scripts.
 */
function openApart(written: RegExp) {
  window.open = new Proxy(window.open, {
    apply(open, self, [url = "", name, features]) {
      const wanted = written.test(String(url)) ? [features, "popup"].filter(Boolean).join() : features;
      return Reflect.apply(open, self, [url, name, wanted]);
    },
  });

  function follow(event: MouseEvent) {
    const link = event.composedPath().find((one) => one instanceof HTMLAnchorElement && one.hasAttribute("href"));
    if (event.defaultPrevented || !(link instanceof HTMLAnchorElement)) return;
    if (link.hasAttribute("download") || !written.test(link.href)) return;
    const isBeside = event.button === 1 || event.ctrlKey || event.shiftKey;
    if (event.button === 2 || (!isBeside && ["", "_self", "_parent", "_top"].includes(link.target))) return;
    event.preventDefault();
    // During a click with a modifier key the browser always opens a tab, so the window opens after the click.
    setTimeout(() => window.open(link.href, isBeside ? "_blank" : link.target));
  }
  addEventListener("click", follow);
  addEventListener("auxclick", follow);
}

const SCRIPT = `(${openApart})(${WRITTEN})`;

/**
 * Handles windows whose content is written by the page that opens them, such as a bill for printing. Both pages run on
 * one thread, so a message box in a hidden window would also block the opener. Therefore the new window itself is moved
 * into a view.
 */
export function createWrittenWindows(
  devtools: DevTools,
  windowCalled: (title: string) => Promise<XWindow>,
  keepPicture: (view: View) => () => void,
) {
  /** The address that each page is about to open. */
  const addresses = new Map<string, string>();
  const pages = new Map<string, Promise<PageWindow>>();

  async function pageOf(target: string, session: string, ofSide: boolean): Promise<PageWindow> {
    const name = randomUUID();
    const window = windowCalled(name);
    const withoutTabs = ofSide ? ADDRESS_HEIGHT : 0;
    const height = `locationbar.visible ? ${BAR_HEIGHT} : ${withoutTabs}`;
    const expression = `document.title = "${name}", devicePixelRatio * (${height})`;
    const { result } = await devtools.send("Runtime.evaluate", { expression, returnByValue: true }, session);
    const found = { target, session, window: await window, barHeight: Math.round(Number(result.value)) };
    const unnamed = `if (document.title === "${name}") document.title = ""`;
    // the page may be blocked by a message box
    devtools.send("Runtime.evaluate", { expression: unnamed }, session).catch(() => {});
    return found;
  }

  return {
    openedBy(page: string | undefined, url: string): void {
      if (page) addresses.set(page, url || "about:blank");
    },
    /** To be called for each page and frame before it runs any script. */
    equip(session: string): void {
      // the page has gone meanwhile
      devtools.send("Page.addScriptToEvaluateOnNewDocument", { source: SCRIPT }, session).catch(() => {});
    },
    /**
     * To be called before the page runs, because its scripts may open a message box later. The page has to wait until
     * this has ended: otherwise it could change its title, by which its window is found.
     */
    async find(session: string, { type, targetId, openerId = "" }: Protocol.Target.TargetInfo): Promise<void> {
      const url = addresses.get(openerId);
      const view = viewOfTarget(openerId);
      if (type !== "page" || url === undefined || !view) return;
      addresses.delete(openerId);
      // While the opening page waits, the browser draws it grey, with a text for developers.
      const drawAgain = keepPicture(view);
      const page = pageOf(targetId, session, view.options.session !== "webview");
      pages.set(targetId, page);
      await Promise.race([page.catch(() => {}), sleep(FOUND_WITHIN_MS)]); // the window may close meanwhile
      setTimeout(drawAgain, MARKED_FOR_MS);
      setTimeout(() => pages.has(targetId) && report("windowWritten", view.id, targetId, url), STAYS_AFTER_MS);
    },
    /** To be called when the window has closed or loads an address of its own. */
    forget: (target: string): void => void pages.delete(target),
    take(target: string): Promise<PageWindow> {
      const page = pages.get(target) ?? Promise.reject(new Error("The window has closed"));
      pages.delete(target);
      return page;
    },
  };
}
