import type { VisitStorage } from "../../bridge/webView.ts";
import type { DevTools } from "../devtools.ts";

/** The next document gets it before it runs anything, if it is of that site. Gives the way to forget it. */
export async function handOver(devtools: DevTools, session: string, { origin, items }: VisitStorage) {
  const source = `if (top === self && location.origin === ${JSON.stringify(origin)})
    for (const [key, value] of Object.entries(${JSON.stringify(items)})) sessionStorage.setItem(key, value);`;
  const { identifier } = await devtools.send("Page.addScriptToEvaluateOnNewDocument", { source }, session);
  return async () => {
    // Answered by a document that has run it.
    await devtools.send("Runtime.evaluate", { expression: "0" }, session);
    await devtools.send("Page.removeScriptToEvaluateOnNewDocument", { identifier }, session);
  };
}
