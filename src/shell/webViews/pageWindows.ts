import { randomUUID } from "node:crypto";
import type { DevTools } from "../devtools.ts";
import type { XWindow } from "../xConnection.ts";
import { KEEPER_ORIGIN } from "./webBrowser.ts";

/** A page with its window, by the names that the browser and the display have for them. */
export interface PageWindow {
  target: string;
  session: string;
  window: XWindow;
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

  async function make(): Promise<PageWindow> {
    const name = randomUUID();
    const created = new Promise<string>((resolve) => targets.set(name, resolve));
    const window = windowCalled(name);
    const expression = `void window.open("${KEEPER_ORIGIN}/${name}", "_blank", "popup,noopener,width=800,height=600")`;
    await devtools.send("Runtime.evaluate", { expression, userGesture: true }, keeper);
    const target = await created;
    return { target, session: await equipped(target), window: await window };
  }

  return {
    /** Its first page was asked for before we could answer. */
    start() {
      const name = randomUUID();
      targets.set(name, () => {});
      return devtools.send("Page.navigate", { url: `${KEEPER_ORIGIN}/${name}` }, keeper);
    },
    async take(): Promise<PageWindow> {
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
