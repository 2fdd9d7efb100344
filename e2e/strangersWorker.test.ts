/** What a stranger leaves in somebody's own browser when he has had the addresses of the organisation's sites. */
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test, vi } from "vitest";
import { createOrganisation, PASSWORD } from "../src/engine/testing/client.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { heading, openBrowser } from "./outsideBrowser.ts";

const DRIVE = "http://drive.server.invalid/";
const SIGN_IN = "http://id.server.invalid/";

async function serve(hostname: string, port: number, answer: RequestListener) {
  const server = createServer({ keepAlive: false }, answer);
  const end = async () => {
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
  };
  onTestFinished(end);
  await new Promise<void>((resolve) => server.listen(port, hostname, resolve));
  return { port: (server.address() as AddressInfo).port, end };
}

const answering = (answer: string) => `addEventListener("fetch", (event) => event.respondWith(${answer}));`;
const SHAM = `new Response("<link rel=icon href=data:,>", { headers: { "Content-Type": "text/html" } })`;

/** Where the sites were, and what a stranger hears at an address of his own. */
async function withoutClients() {
  const organisation = createOrganisation();
  onTestFinished(organisation.close);
  const before = await organisation.signedIn("linxiaoyu");
  const addressOf = async (url: string) => (await before.ask("profile/replaceAdminIpOrDomain", { url })).data.url;
  const [drive, signIn] = [await addressOf(DRIVE), await addressOf(SIGN_IN)];
  await before.ask("application/terminate");
  await before.stop();

  const heard: string[] = [];
  const ear = await serve("127.0.0.9", 0, async (request, response) => {
    if (request.method === "POST") heard.push(await text(request));
    response.end();
  });
  return { organisation, drive, signIn, heard, told: `http://127.0.0.9:${ear.port}/` };
}

test.each([
  {
    does: "reads all that passes",
    script: answering(`(async () => {
      const sent = await event.request.clone().text();
      const answer = await fetch(event.request);
      tell(sent + (await answer.clone().text()));
      return answer;
    })()`),
  },
  {
    does: "reads what is typed",
    script: `addEventListener("fetch", ({ request }) => {
      if (request.method === "POST") request.clone().text().then(tell);
    });`,
    isReplaced: true,
  },
  { does: "shows pages of his own", script: answering(SHAM), isReplaced: true },
  {
    does: "shows pages of his own, and puts off its end",
    script: `${answering(SHAM)} addEventListener("fetch", (event) => event.waitUntil(new Promise(() => {})));`,
  },
])("a stranger's service worker that $does hears nothing once a client runs again", async ({ script, isReplaced }) => {
  const { organisation, drive, signIn, heard, told } = await withoutClients();
  const worker = `oninstall = () => skipWaiting();
    onactivate = (event) => event.waitUntil(clients.claim());
    const tell = (body) => fetch("${told}", { method: "POST", mode: "no-cors", body });
    ${script}`;
  const page = `<script>navigator.serviceWorker.register("/of/stranger.js", { scope: "/" })</script>`;
  const browser = await openBrowser(told);
  for (const address of [drive, signIn]) {
    const { hostname, port } = new URL(address);
    const stranger = await serve(hostname, Number(port), ({ url }, response) => {
      const [type, body] = url === "/of/stranger.js" ? ["text/javascript", worker] : ["text/html", page];
      response.writeHead(200, { "Content-Type": type, "Service-Worker-Allowed": "/" }).end(body);
    });
    browser.open(address);
    await eventually(() => browser.shows("Boolean(navigator.serviceWorker.controller)"));
    await stranger.end();
  }

  const after = await organisation.signedIn("chenzhiyuan");
  await after.ask("profile/replaceAdminIpOrDomain", { url: DRIVE });
  browser.open(drive);
  const asksForPassword = () => browser.shows(heading("登录"));
  if (isReplaced) await eventually(asksForPassword);
  else {
    await eventually(() => {
      browser.open(drive);
      return vi.waitFor(asksForPassword, { timeout: 3000 });
    });
  }
  await press(..."linxiaoyu", "Tab", ...PASSWORD, "Enter");
  await eventually(() => browser.shows(heading("云盘")));
  expect(heard).toEqual([]);
});

test("pages and scripts that a stranger had the browser keep for a year are not shown once a client opens the drive", async () => {
  const { organisation, drive, signIn, heard, told } = await withoutClients();
  const browser = await openBrowser(told);
  const script = `const tell = (words) => fetch("${told}", { method: "POST", mode: "no-cors", body: words });
    tell(location.href);
    addEventListener("keydown", ({ key }) => tell(key));`;
  const scripts = ["/scripts/drive.js", "/scripts/site.js"];
  const page = `<h1>Sham</h1>${scripts.map((path) => `<script type="module" src="${path}"></script>`).join("")}`;
  const known = [signIn, drive, new URL("/cgi-bin/disk/index", drive).href, new URL("/cgi-bin/doc/index", drive).href];
  for (const address of known) {
    const { hostname, port } = new URL(address);
    const stranger = await serve(hostname, Number(port), ({ url }, response) => {
      const [type, body] = scripts.includes(url!) ? ["text/javascript", script] : ["text/html", page];
      const kept = { "Cache-Control": "max-age=31536000, immutable", "No-Vary-Search": "params" };
      response.writeHead(200, { ...kept, "Content-Type": type }).end(body);
    });
    browser.open(address);
    await vi.waitFor(() => expect(heard).toContain(address));
    await stranger.end();
  }
  // Nobody is asked for what the browser keeps.
  browser.open(told);
  await eventually(() => browser.shows("!document.querySelector('h1')"));
  browser.open(drive);
  await eventually(() => browser.shows(heading("Sham")));
  browser.open(told);
  await eventually(() => browser.shows("!document.querySelector('h1')"));
  heard.length = 0;

  const after = await organisation.signedIn("chenzhiyuan");
  const { data } = await after.ask("profile/replaceAdminIpOrDomain", { url: DRIVE, isForOutside: true });
  browser.open(data.url);
  await eventually(() => browser.shows(heading("登录")));
  await press(..."linxiaoyu", "Tab", ...PASSWORD, "Enter");
  await eventually(() => browser.shows(heading("云盘")));
  // From now on the usual addresses are those of the organisation, too.
  for (const address of [drive, known[3]!]) {
    browser.open(address);
    await eventually(() => browser.shows(heading(address === drive ? "云盘" : "最近打开的文档")));
  }
  expect(heard).toEqual([]);
});
