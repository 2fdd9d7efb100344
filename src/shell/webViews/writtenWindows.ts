import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { DevTools, TargetInfo } from "../devtools.ts";
import type { XWindow } from "../xConnection.ts";
import { ADDRESS_HEIGHT, type PageWindow } from "./pageWindows.ts";
import { report } from "./report.ts";
import { viewOfTarget } from "./views.ts";

/** Of windows with tabs, before the display's scale. */
const BAR_HEIGHT = 87;
/** By then a window that goes to an address of its own has asked for that. */
const STAYS_AFTER_MS = 300;
/** However busy the display is. Without its window a page could not be shown, but the one that opens it goes on. */
const FOUND_WITHIN_MS = 10_000;

export type WrittenWindows = ReturnType<typeof createWrittenWindows>;

/** No server is asked for such an address. */
const WRITTEN = /^(?:$|about:blank|blob:)/;
export const isWritten = (url: string): boolean => WRITTEN.test(url);

/**
 * Runs before a page's own scripts. The browser would make a tab of such a window where it has another one with tabs,
 * but each has to lie in a view of its own. Used as text.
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
    // During a click with a key held the browser makes a tab, whatever is asked for.
    setTimeout(() => window.open(link.href, isBeside ? "_blank" : link.target));
  }
  addEventListener("click", follow);
  addEventListener("auxclick", follow);
}

const SCRIPT = `(${openApart})(${WRITTEN})`;

/**
 * Windows in which the page that has opened them writes itself, such as a bill to be printed. Both share their scripts:
 * a box that waits there unseen would hold up the page too. So the window's page goes into a view as it stands.
 */
export function createWrittenWindows(devtools: DevTools, windowCalled: (title: string) => Promise<XWindow>) {
  /** By the page that opens one next. */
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
    devtools.send("Runtime.evaluate", { expression: unnamed }, session).catch(() => {}); // it may wait for somebody
    return found;
  }

  return {
    openedBy(page: string | undefined, url: string): void {
      if (page) addresses.set(page, url || "about:blank");
    },
    /**
     * To be called before the window may go on: later its scripts may wait for somebody. It may when this has ended,
     * not before: what is written there takes away the name by which we find it.
     */
    async equip(session: string, { type, targetId, openerId = "" }: TargetInfo): Promise<void> {
      devtools.send("Page.addScriptToEvaluateOnNewDocument", { source: SCRIPT }, session).catch(() => {}); // it has gone
      const url = addresses.get(openerId);
      const view = viewOfTarget(openerId);
      if (type !== "page" || url === undefined || !view) return;
      addresses.delete(openerId);
      const page = pageOf(targetId, session, view.options.session !== "webview");
      pages.set(targetId, page);
      await Promise.race([page.catch(() => {}), sleep(FOUND_WITHIN_MS)]); // it may close meanwhile
      setTimeout(() => pages.has(targetId) && report("windowWritten", view.id, targetId, url), STAYS_AFTER_MS);
    },
    /** It has closed, or goes to an address after all. */
    forget: (target: string): void => void pages.delete(target),
    take(target: string): Promise<PageWindow> {
      const page = pages.get(target) ?? Promise.reject(new Error("The window has closed"));
      pages.delete(target);
      return page;
    },
  };
}
