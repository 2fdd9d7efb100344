/** Web pages inside a client. They have a browser of their own, into which only the window that shows them can look. */
import type { Page } from "playwright-core";
import { vi } from "vitest";
import type { WebViewId, WebViewState } from "../src/bridge/webView.ts";

/** The first page starts a browser, and that of each client on a busy machine at once. */
const PATIENCE = { timeout: 60_000, interval: 100 };

declare global {
  var foreignPages: Map<WebViewId, WebViewState>;
}

export interface ForeignPage {
  /** Waits until the page has what the script looks for. */
  read(script: string): Promise<unknown>;
  click(selector: string): Promise<void>;
  fill(selector: string, text: string): Promise<void>;
}

/** Those that open in this window from now on, by a part of their address. */
export async function followPages(window: Page): Promise<(address: string) => ForeignPage> {
  await window.evaluate(() => {
    globalThis.foreignPages = new Map();
    ipcOn("webViewEvent", (id, state) => void foreignPages.set(id, state));
  });
  const run = (address: string, script: string) =>
    window.evaluate(
      async ([address, script]) => {
        const [id] = [...foreignPages].findLast(([, { url }]) => url.includes(address)) ?? [];
        if (id === undefined) throw new Error(`No page is at ${address}`);
        return ipcInvoke("web_view", id, ["run", script]);
      },
      [address, script] as const,
    );
  // Before that its own scripts do not hear of clicks.
  const whenLoaded = (script: string) =>
    `if (document.readyState !== "complete") throw new Error("It is still loading"); ${script}`;
  return (address) => {
    const read = (script: string) => vi.waitFor(() => run(address, whenLoaded(script)), PATIENCE);
    const element = (selector: string) => `document.querySelector(${JSON.stringify(selector)})`;
    return {
      read,
      click: async (selector) => void (await read(`${element(selector)}.click()`)),
      fill: async (selector, text) => void (await read(`${element(selector)}.value = ${JSON.stringify(text)}`)),
    };
  };
}
