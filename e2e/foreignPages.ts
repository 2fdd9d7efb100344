/**
 * Access to web pages inside a client. They run in a separate browser and can be reached only through the window that
 * shows them.
 */
import type { Page } from "playwright-core";
import type { WebViewId, WebViewState } from "../src/bridge/webView.ts";
import { eventually } from "./eventually.ts";

declare global {
  var foreignPages: Map<WebViewId, WebViewState>;
}

export interface ForeignPage {
  /** Waits until the script returns something. */
  read(script: string): Promise<unknown>;
  click(selector: string): Promise<void>;
  fill(selector: string, text: string): Promise<void>;
}

/** Pages that open in this window from now on. They are found by a part of their address. */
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
  return (address) => foreignPage((script) => run(address, script));
}

/** The only page of a window, even if it is open already. */
export function onlyPageIn(window: Page): ForeignPage {
  return foreignPage((script) =>
    window.evaluate(async (script) => {
      // The ids of views are consecutive numbers, and each view answers only its own window. So all are tried.
      const tries = Array.from({ length: 50 }, (_, id) => ipcInvoke("web_view", id, ["run", script]));
      return Promise.any(tries);
    }, script),
  );
}

function foreignPage(run: (script: string) => Promise<unknown>): ForeignPage {
  // Before the page is loaded, its scripts do not react to clicks.
  const whenLoaded = (script: string) =>
    `if (document.readyState !== "complete") throw new Error("It is still loading"); ${script}`;
  const read = (script: string) => eventually(() => run(whenLoaded(script)));
  const element = (selector: string) => `document.querySelector(${JSON.stringify(selector)})`;
  return {
    read,
    click: async (selector) => void (await read(`${element(selector)}.click()`)),
    fill: async (selector, text) => void (await read(`${element(selector)}.value = ${JSON.stringify(text)}`)),
  };
}
