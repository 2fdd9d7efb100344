import { randomUUID } from "node:crypto";
import type { DevTools } from "../devtools.ts";
import type { XWindow } from "../xConnection.ts";
import { KEEPER_ORIGIN } from "./webBrowser.ts";

/** Windows without tabs say at their top where their page is, unless they are of the browser's usual session. */
export const ADDRESS_HEIGHT = 35;

/** A page with its window, by the names that the browser and the display have for them. */
export interface PageWindow {
  target: string;
  session: string;
  window: XWindow;
  /** In pixels, of what the window has above its page. */
  barHeight: number;
  /** By the browser's name, those that were opened last. */
  tools?: string;
}

interface Surroundings {
  devtools: DevTools;
  windowCalled(title: string): Promise<XWindow>;
  /** The browser has this page, and lets it go on only when it hears all that it has to. */
  equipped(target: string): Promise<string>;
}

export type PageWindows = Awaited<ReturnType<typeof createPageWindows>>;

/**
 * Makes windows for foreign pages. Any page may open windows at the same moment, so each of ours gets a name that no
 * page can guess: both its address and its title.
 */
export async function createPageWindows({ devtools, windowCalled, equipped }: Surroundings) {
  const targets = new Map<string, (target: string) => void>();
  let spare: Promise<PageWindow> | undefined;

  const { targetInfos } = await devtools.send("Target.getTargets", {});
  const first = targetInfos.find(({ type }) => type === "page");
  if (!first) throw new Error("The browser of foreign pages has no window");
  const keeper = await equipped(first.targetId);

  /** Gives the way to the page that comes to be there. */
  function nameAddress() {
    const name = randomUUID();
    const created = new Promise<string>((resolve) => targets.set(name, resolve));
    return { name, url: `${KEEPER_ORIGIN}/${name}`, created };
  }

  /** From a page of ours: one that has no tabs, so that whatever its page opens gets a window of its own. */
  async function make(from = keeper): Promise<PageWindow> {
    const { name, url, created } = nameAddress();
    const window = windowCalled(name);
    const expression = `void window.open("${url}", "_blank", "popup,noopener,width=800,height=600")`;
    await devtools.send("Runtime.evaluate", { expression, userGesture: true }, from);
    const target = await created;
    const session = await equipped(target);
    return { target, session, window: await window, barHeight: 0 };
  }

  /** Another session's first page can only be had with tabs. It goes when it has opened the one that is wanted. */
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

  /** Its first page was asked for before we could answer. */
  function start() {
    const name = randomUUID();
    targets.set(name, () => {});
    return devtools.send("Page.navigate", { url: `${KEEPER_ORIGIN}/${name}` }, keeper);
  }

  return {
    start,
    /** Where memory runs out any page may go, also one that nobody sees. */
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
    /** The next page need not wait for its window. */
    keepSpare() {
      spare ??= make();
      spare.catch(() => {}); // the browser has gone
    },
    /** The document of one of our own empty pages, when it is one that we have opened. */
    documentFor(path: string, frame: string): string | undefined {
      const name = path.slice(1);
      const opened = targets.get(name);
      targets.delete(name);
      opened?.(frame);
      return opened && `<!doctype html><title>${name}</title>`;
    },
  };
}
