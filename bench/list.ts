import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { quantile } from "../scripts/statistics.ts";
import { settledMemory } from "./memory.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";

const ROWS = "[role=option]";
/** As fast as a hand drags the scroll bar: from end to end in ten seconds. */
const FRAMES = 600;
/** As fast as a hand turns the wheel, from one picture to the next: each row is drawn whole on its way. */
const WHEEL_PX = 100;
const PASSWORD_TYPED_IN_MS = 2000;

/** A person with 5,000 conversations: how soon they are there, how smoothly they scroll, and what they cost. */
export default async function list(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation();

  // Nobody has written to him yet.
  const empty = await startAtLogin({ organisation });
  await signIn(empty.page, "hezijin");
  await empty.page.locator("nav").waitFor();
  const emptyMemory = await settledMemory(empty.app.dataDir);
  await empty.app.quit();

  const { app, page } = await startAtLogin({ organisation });
  await sleep(PASSWORD_TYPED_IN_MS);
  const firstRows = timeToFirstRows(page);
  await signIn(page, "linxiaoyu");
  const waited = await firstRows;
  await waitForWholeList(page);
  const memory = await settledMemory(app.dataDir);
  const wheelFrames = await scrollDown(page, WHEEL_PX);
  const frames = await scrollDown(page);
  await app.quit();
  return [
    { figure: "first-rows", value: waited, unit: "ms" },
    { figure: "longest", value: Math.max(...frames), unit: "ms" },
    { figure: "p99", value: quantile(frames, 0.99), unit: "ms" },
    { figure: "wheel-p99", value: quantile(wheelFrames, 0.99), unit: "ms" },
    { figure: "memory", value: memory / emptyMemory, unit: "x" },
  ];
}

/** From the first picture of the frame to that of rows with their names and last messages. */
function timeToFirstRows(page: Page): Promise<number> {
  return page.evaluate(
    (rows) =>
      new Promise<number>((resolve) => {
        let frameAt: number | undefined;
        const look = (now: number) => {
          if (document.querySelector("nav")) frameAt ??= now;
          const texts = [...document.querySelectorAll(`${rows} :is(.name, .said > :last-child)`)].slice(0, 10);
          const isThere = texts.length > 0 && texts.every(({ textContent }) => textContent?.trim());
          if (frameAt !== undefined && isThere) resolve(now - frameAt);
          else requestAnimationFrame(look);
        };
        requestAnimationFrame(look);
      }),
    ROWS,
  );
}

/** How long each picture on the way down was to be seen. Without a step the way leads to the end. */
function scrollDown(page: Page, stepPx?: number): Promise<number[]> {
  return page.evaluate(
    ([rows, count, stepPx]) =>
      new Promise<number[]>((resolve) => {
        let scroller = document.querySelector(rows)!.parentElement!;
        while (scroller.scrollHeight <= scroller.clientHeight || getComputedStyle(scroller).overflowY === "visible") {
          scroller = scroller.parentElement!;
        }
        const step = stepPx ?? (scroller.scrollHeight - scroller.clientHeight) / count;
        const times: number[] = [];
        const move = (now: number) => {
          times.push(now);
          scroller.scrollTop = step * times.length;
          if (times.length <= count) requestAnimationFrame(move);
          else resolve(times.slice(1).map((time, at) => time - times[at]!));
        };
        requestAnimationFrame(move);
      }),
    [ROWS, FRAMES, stepPx] as const,
  );
}
