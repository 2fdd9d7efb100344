/*
 * Fills a temporary organisation with a long chat, signs a client in to it and scrolls the chat
 * upwards by one step in each frame. The page returns the durations of the frames and the number
 * of different messages it met, and too few messages make the run fail. The file is closed before
 * the client starts, and its folder is removed after the client has quit.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { addChats } from "../scripts/makeChats.ts";
import { quantile } from "../scripts/statistics.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { markMessages } from "./parts/crowd.ts";

const MESSAGES = 2000;
/** The distance of each step, about 6,000 pixels a second: as fast as a person turns the wheel. */
const STEP_PX = 100;

/** How long each frame is visible while a person scrolls up through a chat with all kinds of messages. */
export default async function scroll(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-scroll-"));
  const file = join(folder, "organisation.db");
  const organisation = openOrganisation(file);
  // The 100 extra messages let the count be reached before the very top of the chat.
  addChats(organisation, "linxiaoyu", { conversations: 2, messages: MESSAGES + 100 });
  markMessages(organisation);
  organisation.close();

  const { app, page } = await startAtLogin({ organisation: file });
  await signIn(page, "linxiaoyu");
  await page.getByRole("option").filter({ hasText: "五万条消息" }).click();
  await page.locator("[role=log] article").first().waitFor();
  const { frames, messages } = await scrollUp(page);
  await app.quit();
  rmSync(folder, { recursive: true, force: true });
  if (messages < MESSAGES) throw new Error(`Only ${messages} messages came into sight`);
  return [
    { figure: "p99", value: quantile(frames, 0.99), unit: "ms" },
    { figure: "longest", value: Math.max(...frames), unit: "ms" },
  ];
}

function scrollUp(page: Page): Promise<{ frames: number[]; messages: number }> {
  return page.evaluate(
    ([count, step]) =>
      new Promise((resolve) => {
        const view = document.querySelector("[role=log]")!;
        const seen = new Set<string>();
        const times: number[] = [];
        let lastMove = performance.now();
        const move = (now: number) => {
          times.push(now);
          // The same article is met in many frames, and the set counts its id once.
          for (const { id } of view.querySelectorAll("article")) seen.add(id);
          const before = view.scrollTop;
          view.scrollTop -= step;
          // At the upper end scrollTop stays the same. That alone does not end the run, because
          // older messages may still be added above; five seconds without movement do.
          if (view.scrollTop !== before) lastMove = now;
          const isOver = seen.size >= count || now - lastMove > 5000;
          if (!isOver) requestAnimationFrame(move);
          else resolve({ frames: times.slice(1).map((time, at) => time - times[at]!), messages: seen.size });
        };
        requestAnimationFrame(move);
      }),
    [MESSAGES, STEP_PX] as const,
  );
}
