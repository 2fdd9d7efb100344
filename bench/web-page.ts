import { mkdtempSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { App } from "../e2e/app.ts";
import { open } from "../e2e/childWindows.ts";
import { listWindows } from "../e2e/desktop.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { startBrowser } from "../src/shell/browserProcess.ts";
import { openScreen } from "./parts/screen.ts";

const SWITCHES = 40;
const LOADS = 10;
const FILES = 100;
const ANSWERED_AFTER_MS = 20;
const AT_REST_AFTER_MS = 300;
/** Colours that nothing else on the display has. */
const COLOURS = [0x12ab34, 0xab1234] as const;

/**
 * Web pages in tabs: the time from asking for the first one after a start to its painted page, from the click on a tab to
 * its painted page, and the time to load a page with many files.
 */
export default async function webPage(): Promise<Figure[]> {
  const site = await openSite();
  const { app, page } = await startAs("linxiaoyu");
  const [first, switches] = await switchTabs(app, page, site.origin);

  await openTab(page, `${site.origin}/many`);
  const inside = await site.loads();
  await app.quit();
  const bare = startBrowser({
    profileDir: mkdtempSync(join(tmpdir(), "bare-")),
    firstPage: `${site.origin}/many`,
    switches: [],
    debuggingPort: false,
  });
  const outside = await site.loads();
  bare.process.kill();
  await bare.exited;
  site.close();
  return [
    { figure: "first", value: first, unit: "ms" },
    { figure: "switch", value: median(switches.slice(1)), unit: "ms" },
    { figure: "switch-p95", value: quantile(switches.slice(1), 0.95), unit: "ms" },
    { figure: "load", value: median(inside.slice(1)) / median(outside.slice(1)), unit: "x" },
  ];
}

function openTab(by: Page, url: string, name = "") {
  const tag = { tagId: url, homeUrl: url, name };
  return open(by, "showBrowserWin", { params: { browserWinData: { tag } } });
}

async function switchTabs(app: App, page: Page, origin: string): Promise<[first: number, switches: number[]]> {
  const names = COLOURS.map((colour) => colour.toString(16));
  const { colourAt, close } = await openScreen();
  let window = page;
  const middleShows = async (title: string, colour: number) => {
    const { x, y, width, height } = (await until(async () => (await listWindows()).find((one) => one.title === title)))
      .bounds;
    const middle = { x: x + Math.round(width / 2), y: y + Math.round(height / 2) };
    return async () => {
      while ((await colourAt(middle)) !== colour) await sleep(1);
    };
  };
  let first = 0;
  const from = performance.now();
  for (const [at, name] of names.entries()) {
    await openTab(page, `${origin}/${name}`, name);
    window = await until(async () => {
      for (const one of app.pages()) if ((await one.title()) === name) return one;
      return undefined;
    });
    await (await middleShows(name, COLOURS[at]!))();
    first ||= performance.now() - from;
  }
  const times: number[] = [];
  for (let round = 0; round <= SWITCHES; round++) {
    await sleep(AT_REST_AFTER_MS);
    const [from, to] = round % 2 === 0 ? [1, 0] : [0, 1];
    const shown = await middleShows(names[from]!, COLOURS[to]!);
    const start = performance.now();
    window.getByRole("tab", { name: names[to] }).evaluate((tab: HTMLElement) => tab.click());
    await shown();
    times.push(performance.now() - start);
  }
  close();
  return [first, times];
}

async function until<Found>(find: () => Promise<Found | undefined>): Promise<Found> {
  for (; ; await sleep(20)) {
    const found = await find();
    if (found) return found;
  }
}

/** Starts a web site. Its page with many files reloads itself again and again. */
async function openSite() {
  let times: number[] = [];
  let start = 0;
  let done = () => {};
  const page = `${Array.from({ length: FILES }, (_, file) => `<script src="/file/${file}"></script>`).join("")}
    <script>onload = async () => { if ((await (await fetch("/loaded")).text()) === "again") location.reload(); }</script>`;

  const server = createServer(async ({ url = "/" }, response) => {
    if (url === "/many") start = performance.now();
    if (url.startsWith("/file/")) await sleep(ANSWERED_AFTER_MS);
    if (url === "/loaded") {
      times.push(performance.now() - start);
      if (times.length > LOADS) done();
      response.end(times.length > LOADS ? "enough" : "again");
      return;
    }
    const type = url.startsWith("/file/") ? "text/javascript" : "text/html";
    response.writeHead(200, { "Content-Type": type, "Cache-Control": "no-store" });
    if (url === "/many") response.end(page);
    else
      response.end(
        type === "text/html" ? `<title>${url.slice(1)}</title><body style="background: #${url.slice(1)}">` : "",
      );
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.9", resolve));
  return {
    origin: `http://127.0.0.9:${(server.address() as AddressInfo).port}`,
    /** The time that each load of the page has taken. */
    loads: async () => {
      await new Promise<void>((resolve) => {
        done = resolve;
      });
      const all = times;
      times = [];
      return all;
    },
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}
