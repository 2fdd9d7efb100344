import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import type { Page } from "playwright-core";
import x11, { type XClient } from "x11";
import { type App, startApp } from "../e2e/app.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";

const ROUNDS = 20;
/** Nothing else on the display has this colour. */
const MARK = 0x12ab34;
const POOL_FILLED_AFTER_MS = 600;

/** From asking for a window to its page component on the screen, for a window of the pool and for a new one. */
export default async function window(): Promise<Figure[]> {
  const app = await startApp();
  const pooled: number[] = [];
  const cold: number[] = [];
  const { client, screen } = await promisify(x11.createClient)();
  const { root, pixel_width, pixel_height } = screen[0]!;
  const isMarked = () => hasColour(client, root, pixel_width / 2, pixel_height / 2);

  await sleep(POOL_FILLED_AFTER_MS);
  await waitingPage(app).context().addInitScript(markComponents, MARK);
  for (let round = 0; round <= ROUNDS; round++) {
    for (const times of [cold, pooled]) {
      const waiting = waitingPage(app);
      if (times === cold) await waiting.close();
      times.push(await openingTime(app.mainPage(), isMarked));
      await app.mainPage().evaluate(() => ipcInvoke("invoke_window_manager", { closeWin: [3] }));
      await sleep(POOL_FILLED_AFTER_MS);
    }
  }
  client.terminate();
  return [
    { figure: "median", value: median(pooled.slice(1)), unit: "ms" },
    { figure: "p95", value: quantile(pooled.slice(1), 0.95), unit: "ms" },
    { figure: "cold-median", value: median(cold.slice(1)), unit: "ms" },
  ];
}

async function openingTime(page: Page, isShown: () => Promise<boolean>): Promise<number> {
  const start = performance.now();
  page.evaluate(() => ipcInvoke("invoke_window_manager", "showAboutWin"));
  while (!(await isShown())) await sleep(1);
  return performance.now() - start;
}

/** Colours what stands below the title bar. */
function markComponents(colour: number) {
  document.addEventListener("DOMContentLoaded", () => {
    const style = document.createElement("style");
    style.textContent = `.content > * { background: #${colour.toString(16)} !important; height: 100% }`;
    document.head.append(style);
  });
}

const waitingPage = (app: App) => app.pages().find((page) => page.url().endsWith("#/new"))!;

async function hasColour(client: XClient, root: number, x: number, y: number): Promise<boolean> {
  const { data } = await promisify(client.GetImage).call(client, 2, root, x, y, 1, 1, 0xffffffff);
  return data.readUIntLE(0, 3) === MARK;
}
