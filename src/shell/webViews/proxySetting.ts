import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { DevTools } from "../devtools.ts";
import type { WebProxy } from "../webSession.ts";

const EXTENSION = join(import.meta.dirname, "proxy");
const LOOK_AGAIN_MS = 20;
const TRIES = 250;
/**
 * Pages are never enlarged. Keys that would do it are kept from the browser, but while a page is still white it acts on
 * them, and none leads back.
 */
const KEEP_SIZE = `void chrome.tabs.onZoomChange.addListener(({ tabId, newZoomFactor }) => {
  if (newZoomFactor !== 1) chrome.tabs.setZoom(tabId, 1);
})`;

/** Changes the proxy of the running browser, beginning with the next request. Only an extension can do this. */
export function createProxySetting(devtools: DevTools) {
  let script: Promise<string> | undefined;

  async function startScript(): Promise<string> {
    const { id } = await devtools.send("Extensions.loadUnpacked", { path: EXTENSION });
    let session: string | undefined;
    for (let tries = 0; tries < TRIES; tries++) {
      // The browser does not end the extension while a session is attached.
      session ??= await attach(`chrome-extension://${id}/`);
      if (session && (await hasStarted(session))) {
        await devtools.send("Runtime.evaluate", { expression: KEEP_SIZE }, session);
        return session;
      }
      await sleep(LOOK_AGAIN_MS);
    }
    throw new Error("The browser has not started our extension");
  }

  async function attach(address: string): Promise<string | undefined> {
    const { targetInfos } = await devtools.send("Target.getTargets", {});
    const { targetId } = targetInfos.find(({ url }) => url.startsWith(address)) ?? {};
    return targetId && (await devtools.send("Target.attachToTarget", { targetId, flatten: true })).sessionId;
  }

  async function hasStarted(session: string): Promise<boolean> {
    const asked = { expression: "typeof chrome === 'object'", returnByValue: true };
    return (await devtools.send("Runtime.evaluate", asked, session)).result.value === true;
  }

  return async function setProxy(proxy: WebProxy): Promise<void> {
    script ??= startScript();
    const expression = `chrome.proxy.settings.set(${JSON.stringify({ value: settingFor(proxy), scope: "regular" })})`;
    const { exceptionDetails } = await devtools.send(
      "Runtime.evaluate",
      { expression, awaitPromise: true },
      await script,
    );
    if (exceptionDetails)
      throw new Error(
        `The browser does not take the proxy: ${exceptionDetails.exception?.description ?? exceptionDetails.text}`,
      );
  };
}

function settingFor(proxy: WebProxy) {
  if (proxy.mode !== "server") return { mode: proxy.mode };
  const { scheme, host, port } = proxy;
  return { mode: "fixed_servers", rules: { singleProxy: { scheme, host, port } } };
}
