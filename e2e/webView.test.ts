/** Foreign pages inside our windows. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { beforeAll, expect, onTestFinished, test } from "vitest";
import { startApp } from "./app.ts";
import { click } from "./input.ts";
import { pieceOf } from "./pieces.ts";
import type {} from "./webViewPage.ts";

const BOUNDS = { x: 100, y: 100, width: 900, height: 600 };
const MIDDLE = { x: 550, y: 400 };

let piece: { script: string; styles: string };

beforeAll(async () => {
  piece = await pieceOf("e2e/webViewPage.ts");
});

interface Answer {
  headers?: Record<string, string>;
  body?: string;
}

/** A site on an address of its own. Gives its origin. */
async function site(pages: Record<string, string | Answer>): Promise<string> {
  const server = createServer(({ url = "/" }, response) => {
    const page = pages[new URL(url, "http://site").pathname];
    const { headers, body }: Answer = typeof page === "string" ? { body: page } : (page ?? {});
    response.writeHead(page === undefined ? 404 : 200, { "Content-Type": "text/html", ...headers });
    response.end(body);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.2", resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.2:${(server.address() as AddressInfo).port}`;
}

/** Lays views of these addresses into the window of a new client, and shows the first. */
async function openViews(...urls: string[]): Promise<Page> {
  const page = (await startApp()).mainPage();
  await page.evaluate((bounds) => ipcInvoke("invoke_main_window", { setBounds: bounds }), BOUNDS);
  await page.evaluate(piece.script);
  await page.evaluate((urls) => {
    globalThis.webView = openWebView(urls);
  }, urls);
  return page;
}

const told = (page: Page) => page.evaluate(() => webView.told.map(([, ...event]) => event));
const run = (page: Page, script: string) => page.evaluate((script) => webView.views[0]?.run(script), script);

test("a page loads, goes on, back and forward, and tells of it", async () => {
  const shop = await site({
    "/": `<title>Shop</title><link rel="icon" href="/sign.png"><a href="/cart" style="position: fixed; inset: 0">cart</a>`,
    "/cart": "<title>Cart</title>",
  });
  const page = await openViews(`${shop}/`);
  await expect.poll(() => told(page)).toContainEqual(["faviconChanged", [`${shop}/sign.png`]]);
  const events = await told(page);
  expect(events.filter(([name]) => name !== "titleChanged").map(([name]) => name)).toEqual([
    "attached",
    "loadStarted",
    "committed",
    "ready",
    "loadFinished",
    "loadStopped",
    "faviconChanged",
  ]);
  expect(events).toContainEqual(["titleChanged", "Shop"]);
  const state = () =>
    page.evaluate(() => {
      const [view] = webView.views;
      return [view?.currentUrl(), view?.title(), view?.canGoBack(), view?.canGoForward()];
    });
  expect(await state()).toEqual([`${shop}/`, "Shop", false, false]);

  await click(MIDDLE);
  await expect.poll(state).toEqual([`${shop}/cart`, "Cart", true, false]);
  await page.evaluate(() => webView.views[0]?.goBack());
  await expect.poll(state).toEqual([`${shop}/`, "Shop", false, true]);
  await page.evaluate(() => webView.views[0]?.goForward());
  await expect.poll(state).toEqual([`${shop}/cart`, "Cart", true, false]);
  expect(await run(page, "top === self")).toBe(true);
});
