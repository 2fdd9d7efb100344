/*
 * Measures how long a person's card takes to be painted, first within the main window and then as
 * a window requested from a second one. For the main window, the whole loop runs inside the page:
 * it clicks senders in the open chat and checks frame by frame until the card shows the right
 * name. The other path asks through IPC and polls until the window is reported as shown. Either
 * way the clock starts and stops in the same page, so the traffic between Playwright and the
 * browser is not counted.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { App } from "../e2e/app.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median } from "../scripts/statistics.ts";
import { WindowType } from "../src/common/windowConfig.ts";
import { waitingPage } from "./parts/pool.ts";

/**
 * Both loops run from 0 up to and including this number, so 20 gives 21 measurements.
 */
const ROUNDS = 20;
const AT_REST_AFTER_MS = 600;

/** The time from the click on a person to their painted card, in the main window and in another one. */
export default async function card(): Promise<Figure[]> {
  const { app, page } = await startAs("linxiaoyu");
  await page.getByRole("option", { name: "平台迁移专项组" }).click();
  await page.getByRole("log").getByRole("article").nth(5).waitFor();
  const inMain = await clickSenders(page);

  const history = await otherWindow(app);
  const fromOther: number[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    await waitingPage(app);
    await sleep(AT_REST_AFTER_MS);
    // Rounds 0 to 20 ask for the ids 20000002 to 20000022, so no person's card is requested twice
    // here.
    fromOther.push(await openWindow(history, String(20_000_002 + round)));
    await history.evaluate((type) => ipcInvoke("invoke_window_manager", { closeWin: [type] }), WindowType.profile);
  }
  await app.quit();
  return [
    { figure: "median", value: median(inMain), unit: "ms" },
    { figure: "first", value: inMain[0]!, unit: "ms" },
    { figure: "window-median", value: median(fromOther.slice(1)), unit: "ms" },
  ];
}

async function otherWindow(app: App): Promise<Page> {
  await app.mainPage().evaluate(() => ipcInvoke("invoke_window_manager", { showHistoryWin: [] }));
  for (; ; await sleep(50)) {
    for (const page of app.pages()) if ((await page.title()) === "消息管理器") return page;
  }
}

/** Clicks another person each time. */
function clickSenders(page: Page): Promise<number[]> {
  return page.evaluate(async (rounds) => {
    const frame = () => new Promise(requestAnimationFrame);
    const names = [...document.querySelectorAll<HTMLElement>("[role=log] .sender")];
    // The map keeps one element for each name: the texts A, B, A give two entries, and the one for
    // A holds the third element.
    const senders = [...new Map(names.map((sender) => [sender.textContent.trim(), sender])).values()];
    const times: number[] = [];
    for (let round = 0; round <= rounds; round++) {
      const sender = senders[round % senders.length]!;
      const name = sender.textContent.trim().split("(")[0]!;
      const start = performance.now();
      sender.click();
      const isShown = () => {
        const card = document.querySelector("[role=dialog]");
        // The name is compared because the card of the previous round may still be visible.
        return card && getComputedStyle(card).visibility === "visible" && card.textContent.includes(name);
      };
      do await frame();
      while (!isShown());
      // An element that a frame finds is painted in that frame. The next frame begins after that.
      await frame();
      times.push(performance.now() - start);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    return times;
  }, ROUNDS);
}

/** Opens the card in a window of its own. The window is shown when the card has been drawn. */
async function openWindow(page: Page, userId: string): Promise<number> {
  return page.evaluate(async (userId) => {
    const start = performance.now();
    const card = { userInfo: { userId, name: userId }, event: { screenX: 100, screenY: 100 } };
    // This call is not awaited, so the polling below starts at once. The result includes the last
    // round trip of that polling.
    ipcInvoke("invoke_window_manager", { showProfileWin: [card] } as never);
    while (!(await ipcInvoke("invoke_profile_manager", "isProfileWinShow")));
    return performance.now() - start;
  }, userId);
}
