import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { quantile } from "../scripts/statistics.ts";
import { settledMemory } from "./memory.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";
import { scrollDown } from "./parts/scrolling.ts";

const ROWS = "[role=option]";
/** The distance of each step when the wheel is turned quickly. Each row is completely drawn on its way. */
const WHEEL_PX = 100;
const PASSWORD_TYPED_IN_MS = 2000;

/**
 * A person with 5,000 conversations: how soon their list is visible, how smoothly it scrolls, and how much memory it
 * takes.
 */
export default async function list(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation();

  // This person has no conversations yet.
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
  const wheelFrames = await scrollDown(page, ROWS, WHEEL_PX);
  const frames = await scrollDown(page, ROWS);
  await app.quit();
  return [
    { figure: "first-rows", value: waited, unit: "ms" },
    { figure: "longest", value: Math.max(...frames), unit: "ms" },
    { figure: "p99", value: quantile(frames, 0.99), unit: "ms" },
    { figure: "wheel-p99", value: quantile(wheelFrames, 0.99), unit: "ms" },
    { figure: "memory", value: memory / emptyMemory, unit: "x" },
  ];
}

/** The time from the first paint of the frame to rows with names and last messages. */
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
