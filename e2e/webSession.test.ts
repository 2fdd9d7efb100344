/** What web sites learn about the person who visits them. */
import { readdirSync, readFileSync } from "node:fs";
import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, onTestFinished, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import type { LoadOptions } from "../src/bridge/webView.ts";
import { openForReading, type Reader } from "../src/engine/data/database.ts";
import { policy } from "../src/engine/profile/policies.ts";
import { proveIdentity } from "../src/engine/sites/neighbours.ts";
import { organisationIn, startApp } from "./app.ts";
import { LIN } from "./chatting.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { pieceOf } from "./pieces.ts";
import { conversationsShow, dialogPage, signOut } from "./signIn.ts";
import { signedIn } from "./situations.ts";
import type {} from "./webViewPage.ts";

let piece: { script: string; styles: string };

beforeAll(async () => {
  piece = await pieceOf("e2e/webViewPage.ts");
});

interface Visit {
  url: string;
  headers: IncomingHttpHeaders;
}

interface SiteOptions {
  address: string;
  port?: number;
  /** The pages by path. An address instead of a page redirects the visitor. */
  pages?: Record<string, string>;
  headers?: Record<string, string>;
  /** Lets the client take it for a site of this organisation. */
  organisation?: Reader;
}

/** Starts a site that records its requests. */
async function startSite({ address, port = 0, pages = {}, headers = {}, organisation }: SiteOptions) {
  const log: Visit[] = [];
  const server = createServer((request, response) => {
    if (organisation && proveIdentity(organisation, request, response)) return;
    const { url = "" } = request;
    if (!url.includes("favicon")) log.push({ url, headers: request.headers });
    const page = pages[new URL(url, "http://site").pathname] ?? "<title>Here</title>";
    if (page.startsWith("http")) response.writeHead(302, { Location: page });
    else response.writeHead(200, { ...headers, "Content-Type": "text/html" });
    response.end(page);
  });
  await new Promise<void>((resolve) => server.listen(port, address, resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { log, origin: `http://${address}:${(server.address() as AddressInfo).port}` };
}

/** Opens an empty view in the main window. */
async function openView(page: Page): Promise<void> {
  await page.evaluate(piece.script);
  await page.evaluate(() => {
    globalThis.webView = openWebView([""]);
  });
  await expect.poll(() => page.evaluate(() => webView.told.length)).toBeGreaterThan(0);
}

const load = (page: Page, url: string, options: LoadOptions = {}) =>
  page.evaluate(([url, options]) => webView.views[0]!.load(url, options), [url, options] as const);
const run = (page: Page, script: string) => page.evaluate((script) => webView.views[0]!.run(script), script);
const shows = (page: Page, script: string, expected: unknown) =>
  eventually(async () => expect(await run(page, script)).toEqual(expected));

/** Opens a page signed in, as the client does for its person. */
async function openSignedIn(page: Page, url: string, options?: LoadOptions) {
  const { data: check } = await ask(page, "workbench/checkOAuth", { url });
  const asked = { userId: LIN as UserId, url: check.redirectUrl || url };
  const { code, data } = await ask(page, "workbench/replaceUrl", asked);
  await load(page, code === 0 ? data.url : url, options);
  return data;
}

test("the organisation's site is told who the person is; a foreign site that it links to is not", async () => {
  const { app, page } = await signedIn();
  const foreign = await startSite({ address: "127.0.0.9" });
  const organisation = openForReading(organisationIn(app.dataDir));
  onTestFinished(() => organisation.close());
  // This site replaces the one that the client serves.
  const own = await startSite({
    address: "127.0.0.2",
    port: policy(organisation, "sitesPort"),
    organisation,
    headers: { "Referrer-Policy": "unsafe-url" },
    pages: {
      "/": `<a id="link" href="${foreign.origin}/link">a</a><iframe src="${foreign.origin}/frame"></iframe>`,
      "/leave": `${foreign.origin}/redirect`,
    },
  });
  await openView(page);
  const userAgent = "Browser/1 kelvo/2 Quillet/1.0.0";
  const headers = { Referer: `${own.origin}/before` };
  const ticket = await openSignedIn(page, `${own.origin}/?a=1`, { userAgent, headers });
  await eventually(() => expect(foreign.log.map(({ url }) => url)).toEqual(["/frame"]));

  const { searchParams } = new URL(ticket.url);
  const first = own.log.find(({ url }) => url.startsWith("/?a=1"))!;
  expect(first.headers).toMatchObject({ "user-agent": userAgent, referer: `${own.origin}/before` });
  expect(first.headers.cookie?.split("; ").sort()).toEqual([
    `qzapp.cst=${searchParams.get("cst")}`,
    `qzapp.deviceid=${searchParams.get("deviceid")}`,
    "qzapp.seesionKey=",
    `qzapp.st=${ticket.st}`,
    `qzapp.vid=${ticket.vid}`,
  ]);

  await run(page, "document.getElementById('link').click()");
  await eventually(() => expect(foreign.log.map(({ url }) => url)).toContain("/link"));
  await openSignedIn(page, `${own.origin}/leave`, { userAgent, headers: { Referer: `${own.origin}/leave` } });
  await eventually(() => expect(foreign.log.map(({ url }) => url)).toContain("/redirect"));
  const told = JSON.stringify(foreign.log);
  for (const value of [ticket.st, searchParams.get("cst"), searchParams.get("deviceid")])
    expect(told).not.toContain(value);
  const logs = readdirSync(join(app.dataDir, "log")).map((name) =>
    readFileSync(join(app.dataDir, "log", name), "utf8"),
  );
  for (const value of [ticket.st, searchParams.get("cst")]) expect(logs.join()).not.toContain(value);
  for (const { headers } of foreign.log) expect([undefined, `${own.origin}/`]).toContain(headers.referer);
});

const NEWS = "http://news.server.invalid/101";
const heading = "document.querySelector('h1')?.textContent";
const reader = "document.querySelector('header span')?.textContent";

test("an announcement opens with the person signed in, until they sign out of the client", async () => {
  const { app, page: first } = await signedIn();
  await openView(first);
  await openSignedIn(first, "http://server.invalid/");
  await shows(first, heading, "欢迎");
  await run(first, "document.querySelector('li a').click()");
  await shows(first, `[${heading}, ${reader}]`, ["公告", "林晓雨"]);
  await openSignedIn(first, NEWS);
  await shows(first, `[${heading}, ${reader}]`, ["关于国庆假期值班安排的通知", "林晓雨"]);
  await run(first, "document.cookie = 'left=behind; max-age=999'");
  const { origin } = new URL((await ask(first, "profile/replaceAdminIpOrDomain", { url: NEWS })).data.url);
  await app.quit();

  const again = await startApp({ dataDir: app.dataDir });
  const page = again.mainPage();
  await conversationsShow(page);
  await openView(page);
  await ask(page, "profile/replaceAdminIpOrDomain", { url: NEWS }); // makes the organisation's sites run again
  await load(page, `${origin}/102`);
  await shows(page, `[${heading}, ${reader}]`, ["新版数据分级标准发布", "林晓雨"]);
  expect(await run(page, "document.cookie")).toContain("left=behind");
  await page.evaluate(() => webView.close());
  await signOut(page);
  await page.locator("#accountInput").waitFor();

  await openView(page);
  await load(page, `${origin}/102`);
  await shows(page, heading, "登录");
  expect(await run(page, "document.cookie")).toBe("");
  await again.quit();
});

test("a changed proxy applies to the next request, and its password goes to no other proxy", async () => {
  const { page } = await signedIn();
  const asked: string[] = [];
  const marks: string[] = [];
  const proxy = createServer(({ url, headers }, response) => {
    const account = Buffer.from(headers["proxy-authorization"]?.split(" ")[1] ?? "", "base64").toString();
    asked.push(`${account} ${url}`);
    marks.push(`${headers["smart-proxy-key"]} ${headers["user-agent"]?.split(" ").at(-1)}`);
    if (account && !account.includes("wrong")) response.end("<title>Through the proxy</title>");
    else response.writeHead(407, { "Proxy-Authenticate": 'Basic realm="proxy"' }).end();
  });
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    proxy.closeAllConnections();
    proxy.close();
  });
  const here = await startSite({ address: "127.0.0.9" });
  await openView(page);
  await load(page, here.origin);
  await shows(page, "document.title", "Here");

  const settings = {
    proxyUseBrowser: false,
    proxyServerAddress: "127.0.0.1",
    proxyServerPort: (proxy.address() as AddressInfo).port,
    proxyAccount: "lin",
    proxyPassword: "secret",
    proxyIm: false,
    proxyInnerBrowser: true,
    proxyVoip: false,
  };
  await ask(page, "setting/setProxy", { ...settings, proxyType: "http", proxyPassword: "wrong" });
  await load(page, "http://shop.example/");
  await eventually(() => expect(asked).toEqual([" http://shop.example/", "lin:wrong http://shop.example/"]));

  await ask(page, "setting/setProxy", { ...settings, proxyType: "http" });
  await load(page, "http://shop.example/a");
  await shows(page, "document.title", "Through the proxy");
  expect(asked.slice(2, 4)).toEqual([" http://shop.example/a", "lin:secret http://shop.example/a"]);
  await load(page, `${here.origin}/b`);
  await eventually(() => expect(here.log.map(({ url }) => url)).toEqual(["/", "/b"]));

  const smart = { proxyHasSmartProxy: true, proxySamrtServerAddress: "127.0.0.1", proxyHeaderSmartProxyFlag: "flag" };
  const data = { ...settings, ...smart, proxySmartServerPort: settings.proxyServerPort };
  await ask(page, "debug/disturb", { command: "setting/getProxyInfo", code: 0, data });
  await ask(page, "setting/setProxy", { ...settings, proxyType: "none" });
  await load(page, "http://shop.example/smart");
  await shows(page, "document.title", "Through the proxy");
  // one for the page and one for its icon
  await eventually(() => expect(marks.slice(-2)).toEqual(["flag flag", "flag flag"]));

  // This view does not use the proxy.
  const side = [`${here.origin}/side`, "http://shop.example/side"];
  await page.evaluate((urls) => {
    webView.close();
    globalThis.webView = openWebView(urls, "side");
  }, side);
  await eventually(async () =>
    expect(await page.evaluate(() => webView.told.map(([, name]) => name))).toContain("loadFailed"),
  );
  await eventually(() => expect(here.log.at(-1)?.url).toBe("/side"));
  expect(here.log.at(-1)?.headers).not.toHaveProperty("smart-proxy-key");
  expect(asked.join()).not.toContain("/side");
  await page.evaluate(() => webView.close());
  await openView(page);

  await ask(page, "debug/disturb", { command: "setting/getProxyInfo", times: 0 });
  await ask(page, "setting/setProxy", { ...settings, proxyType: "none" });
  await load(page, "http://shop.example/b").catch(() => {});
  await eventually(async () =>
    expect(await page.evaluate(() => webView.told.map(([, name]) => name))).toContain("loadFailed"),
  );
  expect(asked.join()).not.toContain("/b");
});

test("a foreign page learns the location only with consent, a page of the organisation without", async () => {
  const { app, page } = await signedIn();
  const stranger = await startSite({ address: "127.0.0.9" });
  await openView(page);
  // The machine has no position, but only a page without permission gets a refusal.
  const askForPlace = `new Promise((done) =>
    navigator.geolocation.getCurrentPosition(() => done(0), ({ code }) => done(code), { timeout: 1000 }))`;
  const REFUSED = 1;
  await load(page, stranger.origin);
  await shows(page, "document.title", "Here");
  const answer = async (button: string) => {
    const asked = run(page, askForPlace);
    const dialog = await dialogPage(app);
    await dialog.getByText("“127.0.0.9").waitFor();
    await dialog.getByRole("button", { name: button }).click();
    return asked;
  };
  expect(await answer("拒绝")).toBe(REFUSED);
  expect(await run(page, askForPlace)).toBe(REFUSED);

  await openSignedIn(page, "http://server.invalid/help");
  await shows(page, heading, "帮助与反馈");
  expect(await run(page, askForPlace)).not.toBe(REFUSED);
  await load(page, stranger.origin);
  await shows(page, "document.title", "Here");
  expect(await answer("允许")).not.toBe(REFUSED);
});
