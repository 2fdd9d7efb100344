import type { Page } from "playwright-core";
import { open } from "../e2e/childWindows.ts";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";
import { waitingPage } from "./parts/pool.ts";

const PEOPLE = 5000;
/** The number of messages in each chat. Together with the longest chat there are 300,000. */
const LINES = 50;
const ROUNDS = 5;
/** Words of different length and frequency: one is in nearly all messages, and one in none. */
const WORDS = ["会", "会议", "割接方案", "docx", "P99", "的", "麒麟"];

/** Searches 300,000 messages in 5,000 conversations, and then only the longest of these. */
export default async function history(): Promise<Figure[]> {
  const { app, page: main } = await startAtLogin({ organisation: await crowdedOrganisation(PEOPLE, LINES) });
  await signIn(main, "linxiaoyu");
  await waitForWholeList(main);
  const page = await waitingPage(app);
  await open(main, "showHistoryWin");
  await page.locator("[role=option]").first().waitFor();

  const first = await timeOf(page, WORDS[1]!);
  const everywhere = await times(page);
  await page.getByRole("combobox", { name: "搜索" }).fill("五万条消息");
  await page.getByRole("option", { name: "群名：" }).click();
  await page.getByRole("option", { name: "五万条消息" }).waitFor();
  const inLongest = await times(page);
  await app.quit();
  return [
    { figure: "median", value: median(everywhere), unit: "ms" },
    { figure: "p95", value: quantile(everywhere, 0.95), unit: "ms" },
    { figure: "longest-chat-median", value: median(inLongest), unit: "ms" },
    { figure: "longest-chat-p95", value: quantile(inLongest, 0.95), unit: "ms" },
    { figure: "first", value: first, unit: "ms" },
  ];
}

async function times(page: Page): Promise<number[]> {
  const all: number[] = [];
  for (let round = 0; round < ROUNDS; round++) for (const word of WORDS) all.push(await timeOf(page, word));
  return all;
}

/**
 * The time from the key that creates the search condition to the painted results, or to the message that there are
 * none.
 */
async function timeOf(page: Page, word: string): Promise<number> {
  const field = page.getByRole("combobox", { name: "搜索" });
  await field.fill(word);
  // Matching names of groups would otherwise take the place of the results.
  for (let step = 0; step < 3; step++) await field.press("ArrowDown");
  const recorder = await page.evaluateHandle(() => {
    const painted = () =>
      new Promise<void>((resolve) =>
        requestAnimationFrame(() => {
          // This message arrives when the frame has been painted.
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve();
          port2.postMessage(undefined);
        }),
      );
    const isFound = () =>
      document.querySelector(".hit-row .text")?.textContent ||
      document.querySelector(".search > [role=status]:not(:has(.load-animation))");
    return {
      time: new Promise<number>((resolve) =>
        addEventListener(
          "keydown",
          async ({ timeStamp }) => {
            do await painted();
            while (!isFound());
            resolve(performance.now() - timeStamp);
          },
          { capture: true, once: true },
        ),
      ),
    };
  });
  await field.press("Enter");
  const time = await recorder.evaluate(({ time }) => time);
  // Removes the condition before the next search.
  await field.press("Backspace");
  await page.waitForFunction(() => !document.querySelector(".hit-row, .search > [role=status]"));
  return time;
}
