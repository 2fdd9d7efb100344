import type { VisitStorage } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";

/**
 * Gives the next document of this site its stored items before it runs any script of its own. Returns a function that
 * ends this.
 */
export async function handOver(devtools: DevTools, session: string, { origin, items }: VisitStorage) {
  const source = `if (top === self && location.origin === ${JSON.stringify(origin)})
    for (const [key, value] of Object.entries(${JSON.stringify(items)})) sessionStorage.setItem(key, value);`;
  const { identifier } = await devtools.send("Page.addScriptToEvaluateOnNewDocument", { source }, session);
  return async () => {
    // Resolves only when a document has run the script.
    await devtools.send("Runtime.evaluate", { expression: "0" }, session);
    await devtools.send("Page.removeScriptToEvaluateOnNewDocument", { identifier }, session);
  };
}
