import { randomUUID } from "node:crypto";
import type { DevTools } from "../devtools.ts";
import type { XWindow } from "../xConnection.ts";
import { KEEPER_ORIGIN } from "./webBrowser.ts";

/**
 * The height of the address bar. The browser shows one in windows without tabs that do not belong to its default
 * session.
 */
export const ADDRESS_HEIGHT = 35;

/** A page and its window, with the ids that browser and display use for them. */
export interface PageWindow {
  target: string;
  session: string;
  window: XWindow;
  /** The height in pixels of what the window shows above the page. */
  barHeight: number;
  /** The browser's id of the page's developer tools that were opened last. */
  tools?: string;
}

interface Surroundings {
  devtools: DevTools;
  windowCalled(title: string): Promise<XWindow>;
  /**
   * Resolves with the page's session when all scripts have been added to it. The page waits for that before it runs.
   */
  equipped(target: string): Promise<string>;
}

export type PageWindows = Awaited<ReturnType<typeof createPageWindows>>;

/**
 * Makes windows for foreign pages. Pages can open windows at the same time, so each of ours has a random name as
 * address and title by which it is recognised.
 */
export async function createPageWindows({ devtools, windowCalled, equipped }: Surroundings) {
  const targets = new Map<string, (target: string) => void>();
  let spare: Promise<PageWindow> | undefined;

  const { targetInfos } = await devtools.send("Target.getTargets", {});
  const first = targetInfos.find(({ type }) => type === "page");
  if (!first) throw new Error("The browser of foreign pages has no window");
  const keeper = await equipped(first.targetId);

  /** A new random address, with a promise for the page that is opened there. */
  function nameAddress() {
    const name = randomUUID();
    const created = new Promise<string>((resolve) => targets.set(name, resolve));
    return { name, url: `${KEEPER_ORIGIN}/${name}`, created };
  }

  /**
   * Opens a window from one of our own pages. Such a window has no tabs, so that each page that is opened from it gets
   * its own window.
   */
  async function make(from = keeper): Promise<PageWindow> {
    const { name, url, created } = nameAddress();
    const window = windowCalled(name);
    const expression = `void window.open("${url}", "_blank", "popup,noopener,width=800,height=600")`;
    await devtools.send("Runtime.evaluate", { expression, userGesture: true }, from);
    const target = await created;
    const session = await equipped(target);
    return { target, session, window: await window, barHeight: 0 };
  }

  /**
   * Opens a window in another session. Its first page can only be opened in a window with tabs, which is closed again
   * after it has opened the real one.
   */
  async function makeIn(browserContextId: string): Promise<PageWindow> {
    const { url, created } = nameAddress();
    await devtools.send("Target.createTarget", { url, browserContextId, newWindow: true });
    const targetId = await created;
    const page = await make(await equipped(targetId));
    await devtools.send("Target.closeTarget", { targetId });
    const asked = { expression: "devicePixelRatio", returnByValue: true };
    const { result } = await devtools.send("Runtime.evaluate", asked, page.session);
    return { ...page, barHeight: Math.round(ADDRESS_HEIGHT * Number(result.value)) };
  }

  /** Loads the first page again, because the browser asked for it before requests were answered here. */
  function start() {
    const name = randomUUID();
    targets.set(name, () => {});
    return devtools.send("Page.navigate", { url: `${KEEPER_ORIGIN}/${name}` }, keeper);
  }

  return {
    start,
    /** To be called when a page has crashed. If memory runs out, this can happen to hidden pages too. */
    async crashed(target: string): Promise<void> {
      if (target === first.targetId) await start();
      else if ((await spare)?.target === target) spare = undefined;
    },
    async take(context?: string): Promise<PageWindow> {
      if (context) return makeIn(context);
      const taken = spare ?? make();
      spare = undefined;
      return taken;
    },
    /** Prepares a window in advance, so that the next page opens at once. */
    keepSpare() {
      spare ??= make();
      spare.catch(() => {}); // fails when the browser has ended
    },
    /** The document for one of our own empty pages. Nothing for an address that was not made here. */
    documentFor(path: string, frame: string): string | undefined {
      const name = path.slice(1);
      const opened = targets.get(name);
      targets.delete(name);
      opened?.(frame);
      return opened && `<!doctype html><title>${name}</title>`;
    },
  };
}
