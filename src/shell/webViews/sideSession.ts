import type { DevTools } from "../devtools.ts";
import type { View } from "./views.ts";

/** What its page leaves behind goes with each side view: the next may open before the last has closed. No proxy. */
export function createSideSessions(devtools: DevTools, limit: (context: string) => Promise<unknown>) {
  const contexts = new Map<View, Promise<string>>();

  async function begin(): Promise<string> {
    const { browserContextId } = await devtools.send("Target.createBrowserContext", { proxyServer: "direct://" });
    await limit(browserContextId);
    return browserContextId;
  }

  return {
    contextOf(view: View): Promise<string> {
      const context = contexts.get(view) ?? begin();
      contexts.set(view, context);
      return context;
    },
    async end(view: View): Promise<void> {
      const context = await contexts.get(view);
      contexts.delete(view);
      if (context) await devtools.send("Target.disposeBrowserContext", { browserContextId: context });
    },
  };
}
