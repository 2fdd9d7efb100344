import type { WebViewCookie } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";
import type { View } from "./views.ts";

/**
 * Gives views a session of their own, whose cookies and storage are removed when the view closes. They are separate
 * because a new view may open before the last one has closed.
 */
export function createSideSessions(devtools: DevTools, limit: (context: string) => Promise<unknown>) {
  const contexts = new Map<View, Promise<string>>();

  async function begin({ options }: View): Promise<string> {
    // An identity provider may only be reachable without the proxy.
    const proxy = options.session === "side" ? { proxyServer: "direct://" } : {};
    const { browserContextId } = await devtools.send("Target.createBrowserContext", proxy);
    await limit(browserContextId);
    return browserContextId;
  }

  return {
    contextOf(view: View): Promise<string> {
      const context = contexts.get(view) ?? begin(view);
      contexts.set(view, context);
      return context;
    },
    async cookiesOf(view: View): Promise<WebViewCookie[]> {
      const browserContextId = await contexts.get(view);
      if (!browserContextId) return [];
      const { cookies } = await devtools.send("Storage.getCookies", { browserContextId });
      return cookies.map(({ name, value, domain, path, secure, httpOnly, sameSite = "", expires, session }) => ({
        name,
        value,
        domain,
        path,
        secure,
        httpOnly,
        url: `http${secure ? "s" : ""}://${domain.replace(/^\./, "")}${path}`,
        sameSite: sameSite === "None" ? "no_restriction" : sameSite.toLowerCase(),
        expirationDate: session ? undefined : expires,
      }));
    },
    async end(view: View): Promise<void> {
      const context = await contexts.get(view);
      contexts.delete(view);
      if (context) await devtools.send("Target.disposeBrowserContext", { browserContextId: context });
    },
  };
}
