import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { addChats } from "../scripts/makeChats.ts";
import { addCrowd } from "../scripts/makeOrganisation.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { settledMemory } from "./memory.ts";

const CONVERSATIONS = 5000;
const MESSAGES = 50_000;
/** The one with a long past and the one with a crowd are among the newest. */
const CHATS = 8;
const SWITCHES = 50;
const SWITCHES_FOR_MEMORY = 500;

/** From the click on a conversation to its painted messages, and what many switches leave behind. */
export default async function openChat(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-open-chat-"));
  const organisation = join(folder, "organisation.db");
  await makeChats(organisation);
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, "linxiaoyu");
  await page.locator("[role=option] time").nth(CHATS).waitFor();

  await switchChats(page, 10); // the first ones load and compile the page's code
  const times = await switchChats(page, SWITCHES);
  const before = await keptMemory(page, app.dataDir);
  await switchChats(page, SWITCHES_FOR_MEMORY);
  const after = await keptMemory(page, app.dataDir);
  await app.quit();
  rmSync(folder, { recursive: true, force: true });
  return [
    { figure: "median", value: median(times), unit: "ms" },
    { figure: "p95", value: quantile(times, 0.95), unit: "ms" },
    { figure: "memory-after-500", value: after / before, unit: "x" },
  ];
}

async function makeChats(file: string): Promise<void> {
  const organisation = openOrganisation(file);
  await addCrowd(organisation, CONVERSATIONS);
  addChats(organisation, "linxiaoyu", { conversations: CONVERSATIONS, messages: MESSAGES });
  organisation.close();
}

/** Without what the page could give back at any time. */
async function keptMemory(page: Page, dataDir: string): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("HeapProfiler.collectGarbage");
  await devtools.detach();
  return settledMemory(dataDir);
}

/** Goes round the newest conversations. */
function switchChats(page: Page, count: number): Promise<number[]> {
  return page.evaluate(
    async ([count, chats]) => {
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
        await new Promise((resolve) => setTimeout(resolve, 60));
      }
      return times;
    },
    [count, CHATS] as const,
  );
}
