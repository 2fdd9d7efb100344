import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { type App, startApp } from "../e2e/app.ts";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";
import { waitingPage } from "./parts/pool.ts";
import { openScreen } from "./parts/screen.ts";

const ROUNDS = { pooled: 20, cold: 5, crowded: 10 };
/** A colour that nothing else on the display has. */
const MARK = 0x12ab34;
const POOL_FILLED_AFTER_MS = 600;
const AT_REST_AFTER_MS = 3000;

type Way = "cold" | "pooled";

/** The time from opening a window to its painted content, for a prepared window and for a new one. */
export default async function window(): Promise<Figure[]> {
  const app = await startApp();
  const pooled = await openAgainAndAgain(app, "pooled", ROUNDS.pooled);
  const cold = await openAgainAndAgain(app, "cold", ROUNDS.cold);
  await app.quit();
  const crowded = await withManyConversations();
  return [
    { figure: "median", value: median(pooled.slice(1)), unit: "ms" },
    { figure: "p95", value: quantile(pooled.slice(1), 0.95), unit: "ms" },
    { figure: "cold-median", value: median(cold.slice(1)), unit: "ms" },
    { figure: "first-of-5000", value: crowded[0]!, unit: "ms" },
    { figure: "median-of-5000", value: median(crowded.slice(1)), unit: "ms" },
  ];
}

/**
 * Opens windows with many conversations. The first one receives the complete state, later ones only what has changed.
 */
async function withManyConversations(): Promise<number[]> {
  const organisation = await crowdedOrganisation();
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, "linxiaoyu");
  await waitForWholeList(page);
  await sleep(AT_REST_AFTER_MS);
  const pooled = await openAgainAndAgain(app, "pooled", ROUNDS.crowded);
  await app.quit();
  return pooled;
}

async function openAgainAndAgain(app: App, way: Way, rounds: number): Promise<number[]> {
  const times: number[] = [];
  const { middle, colourAt, close } = await openScreen();
  const isMarked = async () => (await colourAt(middle)) === MARK;

  const first = await waitingPage(app);
  await first.context().addInitScript(markComponents, MARK);
  await first.evaluate(markComponents, MARK);
  for (let round = 0; round <= rounds; round++) {
    const waiting = await waitingPage(app);
    if (way === "cold") await waiting.close();
    times.push(await openingTime(app.mainPage(), isMarked));
    await app.mainPage().evaluate(() => ipcInvoke("invoke_window_manager", { closeWin: [3] }));
    while (await isMarked()) await sleep(10);
    await sleep(POOL_FILLED_AFTER_MS);
  }
  close();
  return times;
}

async function openingTime(page: Page, isShown: () => Promise<boolean>): Promise<number> {
  const start = performance.now();
  page.evaluate(() => ipcInvoke("invoke_window_manager", { showAboutWin: [] }));
  while (!(await isShown())) await sleep(1);
  return performance.now() - start;
}

/** Colours the area below the title bar. */
function markComponents(colour: number) {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`.content > * { background: #${colour.toString(16)} !important; height: 100% }`);
  if (location.hash === "#/new") document.adoptedStyleSheets.push(sheet);
}
