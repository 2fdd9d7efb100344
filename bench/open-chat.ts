import type { Page } from "playwright-core";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { settledMemory } from "./memory.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";

/** The number of chats that are opened in turn. The longest chat and the largest group are among them. */
const CHATS = 16;
const SWITCHES = 50;
const LOOKED_AT_FOR_MS = 100;
const SWITCHES_FOR_MEMORY = 500;

/**
 * The time from the click on a conversation to its painted messages, and the memory that remains after many switches.
 */
export default async function openChat(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation();
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, "linxiaoyu");
  await waitForWholeList(page);

  // Nothing is opened in advance: a third of the chats are opened for the first time, and the very first one also loads
  // the page around them.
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

/** The memory after garbage collection. */
async function keptMemory(page: Page, dataDir: string): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("HeapProfiler.collectGarbage");
  await devtools.detach();
  return settledMemory(dataDir);
}

/** Opens the newest conversations in turn. */
function switchChats(page: Page, count: number, pauseMs: number): Promise<number[]> {
  return page.evaluate(
    async ([count, chats, pauseMs]) => {
      const frame = () => new Promise(requestAnimationFrame);
      /** The last message is at the end of the view, and all visible messages are drawn. */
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
        // An element that a frame finds is painted in that frame. The next frame begins after that.
        await frame();
        times.push(performance.now() - start);
        await new Promise((resolve) => setTimeout(resolve, pauseMs));
      }
      return times;
    },
    [count, CHATS, pauseMs] as const,
  );
}
