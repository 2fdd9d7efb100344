import type { Page } from "playwright-core";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { settledMemory } from "./memory.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";

/** The one with a long past and the one with a crowd are among the newest. */
const CHATS = 16;
const SWITCHES = 50;
const LOOKED_AT_FOR_MS = 100;
const SWITCHES_FOR_MEMORY = 500;

/** From the click on a conversation to its painted messages, and what many switches leave behind. */
export default async function openChat(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation();
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, "linxiaoyu");
  await waitForWholeList(page);

  // No warming up: a third of the visits are first ones, and the very first brings up the page around them.
  const [first, ...times] = await switchChats(page, 1 + SWITCHES, LOOKED_AT_FOR_MS);
  const before = await keptMemory(page, app.dataDir);
  await switchChats(page, SWITCHES_FOR_MEMORY, 0);
  const after = await keptMemory(page, app.dataDir);
  await app.quit();
  return [
    { figure: "median", value: median(times), unit: "ms" },
    { figure: "p95", value: quantile(times, 0.95), unit: "ms" },
    { figure: "first", value: first!, unit: "ms" },
    { figure: "memory-after-500", value: after / before, unit: "x" },
  ];
}

/** Without what the page could give back at any time. */
async function keptMemory(page: Page, dataDir: string): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("HeapProfiler.collectGarbage");
  await devtools.detach();
  return settledMemory(dataDir);
}

/** Goes round the newest conversations. */
function switchChats(page: Page, count: number, pauseMs: number): Promise<number[]> {
  return page.evaluate(
    async ([count, chats, pauseMs]) => {
      const frame = () => new Promise(requestAnimationFrame);
      /** The last message stands at the end of the view, and all that is in sight is drawn. */
      const isShown = (old: Element | null | undefined) => {
        const view = document.querySelector("[role=log]");
        const last = [...(view?.querySelectorAll("article") ?? [])].at(-1);
        if (!view || !last || last === old || getComputedStyle(last).visibility === "hidden") return false;
        return Math.abs(last.getBoundingClientRect().bottom - view.getBoundingClientRect().bottom) < 20;
      };
      const times: number[] = [];
      for (let turn = 0; turn < count; turn++) {
        const old = [...document.querySelectorAll("[role=log] article")].at(-1);
        const rows = [...document.querySelectorAll<HTMLElement>("[role=option]")].filter(({ id }) => /^[RS]:/.test(id));
        const start = performance.now();
        rows[turn % chats]!.click();
        do await frame();
        while (!isShown(old));
        // What a frame finds in place it paints; the next one begins after that.
        await frame();
        times.push(performance.now() - start);
        await new Promise((resolve) => setTimeout(resolve, pauseMs));
      }
      return times;
    },
    [count, CHATS, pauseMs] as const,
  );
}
