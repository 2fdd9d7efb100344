import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { DevTools } from "../devtools.ts";
import type { XWindow } from "../xConnection.ts";
import type { PageWindow } from "./pageWindows.ts";

const CALLED_EVERY_MS = 200;

interface Surroundings {
  devtools: DevTools;
  windowCalled(title: string): Promise<XWindow>;
  show(window: XWindow): void;
}

/** Opens the browser's developer tools. They are the only windows of this browser that are shown beside ours. */
export function createPageTools({ devtools, windowCalled, show }: Surroundings) {
  /** Finds the window of the developer tools by a random title, because other windows could have any other title. */
  async function windowOf(targetId: string): Promise<XWindow> {
    const name = randomUUID();
    const found = windowCalled(name);
    const { sessionId } = await devtools.send("Target.attachToTarget", { targetId, flatten: true });
    const call = (title: string) =>
      devtools.send("Runtime.evaluate", { expression: `void (document.title = "${title}")` }, sessionId);
    let window: XWindow | undefined;
    while (window === undefined) {
      await call(name); // repeated, because the tools change their title while they load
      window = await Promise.race([found, sleep(CALLED_EVERY_MS, undefined)]);
    }
    await call("DevTools");
    return window;
  }

  return {
    async open(page: PageWindow): Promise<void> {
      const { targetId } = await devtools.send("Target.openDevTools", { targetId: page.target });
      if (page.tools === targetId) return; // they are open already
      page.tools = targetId;
      show(await windowOf(targetId));
    },
    async close({ tools }: PageWindow): Promise<void> {
      // the person may have closed them
      if (tools) await devtools.send("Target.closeTarget", { targetId: tools }).catch(() => {});
    },
  };
}
