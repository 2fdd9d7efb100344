import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { DevTools, TargetInfo } from "../devtools.ts";
import type { XWindow } from "../xConnection.ts";
import type { PageWindow } from "./pageWindows.ts";
import { report } from "./report.ts";
import { viewOfTarget } from "./views.ts";

/** Of windows with a tool bar, before the display's scale. */
const BAR_HEIGHT = 87;
/** By then a window that goes to an address of its own has asked for that. */
const STAYS_AFTER_MS = 300;
/** However busy the display is. Without its window a page could not be shown, but the one that opens it goes on. */
const FOUND_WITHIN_MS = 10_000;

export type WrittenWindows = ReturnType<typeof createWrittenWindows>;

/** No server is asked for such an address. */
export const isWritten = (url: string): boolean => /^(?:$|about:blank|blob:)/.test(url);

/**
 * Windows in which the page that has opened them writes itself, such as a bill to be printed. Both share their scripts:
 * a box that waits there unseen would hold up the page too. So the window's page goes into a view as it stands.
 */
export function createWrittenWindows(devtools: DevTools, windowCalled: (title: string) => Promise<XWindow>) {
  /** By the page that opens one next. */
  const addresses = new Map<string, string>();
  const pages = new Map<string, Promise<PageWindow>>();

  async function pageOf(target: string, session: string): Promise<PageWindow> {
    const name = randomUUID();
    const window = windowCalled(name);
    const expression = `document.title = "${name}", locationbar.visible ? devicePixelRatio : 0`;
    const { result } = await devtools.send("Runtime.evaluate", { expression, returnByValue: true }, session);
    const found = { target, session, window: await window, barHeight: Math.round(BAR_HEIGHT * Number(result.value)) };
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
      const url = addresses.get(openerId);
      const view = viewOfTarget(openerId);
      if (type !== "page" || url === undefined || !view) return;
      addresses.delete(openerId);
      const page = pageOf(targetId, session);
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
