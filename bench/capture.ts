import { setTimeout as sleep } from "node:timers/promises";
import type { App } from "../e2e/app.ts";
import { openChat, TOGETHER } from "../e2e/chatting.ts";
import { press } from "../e2e/input.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { openScreen } from "./parts/screen.ts";
import { timeFigures } from "./parts/times.ts";

const ROUNDS = 20;
const AT_REST_AFTER_MS = 1000;

/** The time from asking for a screenshot to the painted picture of the screen. */
export default async function capture(): Promise<Figure[]> {
  const { app, page } = await startAs("linxiaoyu");
  await openChat(page, TOGETHER);
  const { middle, colourAt, close } = await openScreen();
  const place = { x: middle.x, y: middle.y + 290 }; // a place in the empty text box
  const bright = await colourAt(place);
  const isShown = async () => (await colourAt(place)) !== bright;

  const times: number[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    await waitingPage(app);
    await sleep(AT_REST_AFTER_MS);
    const start = performance.now();
    page.evaluate(() => document.querySelector<HTMLElement>("[aria-label^=截图]")!.click());
    while (!(await isShown())) await sleep(1);
    times.push(performance.now() - start);
    await press("Escape");
    while (await isShown()) await sleep(10);
  }
  close();
  await app.quit();
  return timeFigures(times);
}

/** Waits until the window for the next screenshot has been prepared. */
async function waitingPage(app: App): Promise<void> {
  const isThere = async () =>
    (await app
      .pages()
      .find((page) => page.url().endsWith("#/capture"))
      ?.title()) === "截图";
  while (!(await isThere().catch(() => false))) await sleep(50);
}
