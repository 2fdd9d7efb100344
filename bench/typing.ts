import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { App } from "../e2e/app.ts";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { addChats } from "../scripts/makeChats.ts";
import { quantile } from "../scripts/statistics.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";

const LETTERS = 200;
/** The time between keys, about fifteen a second: faster than most people type. */
const KEY_HELD_MS = 60;

interface Letter {
  whole: number;
  /** The time without the wait for the display's next frame. */
  work: number;
}

/** The time from a key press to the painted letter, in a long chat and with a growing text. */
export default async function typing(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-typing-"));
  const { app, page } = await openLongChat(folder);
  await typeLetters(page, 30); // the first letters compile the page's code
  const times = await typeLetters(page, LETTERS);
  await app.quit();
  rmSync(folder, { recursive: true, force: true });
  const p95 = (part: keyof Letter) =>
    quantile(
      times.map((letter) => letter[part]),
      0.95,
    );
  return [
    { figure: "p95", value: p95("whole"), unit: "ms" },
    { figure: "work-p95", value: p95("work"), unit: "ms" },
  ];
}

/** Opens the longest chat with the cursor in its text box. */
export async function openLongChat(folder: string): Promise<{ app: App; page: Page }> {
  const file = join(folder, "organisation.db");
  const organisation = openOrganisation(file);
  addChats(organisation, "linxiaoyu", { conversations: 100, messages: 5000 });
  organisation.close();
  const { app, page } = await startAtLogin({ organisation: file });
  await signIn(page, "linxiaoyu");
  await page.getByRole("option").filter({ hasText: "五万条消息" }).click();
  await page.locator("[role=log] article").first().waitFor();
  await page.getByRole("textbox", { name: "输入消息" }).click();
  return { app, page };
}

export async function typeLetters(page: Page, count: number): Promise<Letter[]> {
  const recorder = await page.evaluateHandle(() => {
    const times: Letter[] = [];
    let pressedAt = 0;
    addEventListener("keydown", ({ timeStamp }) => {
      pressedAt = timeStamp;
    });
    // This observer is called after that of the text box, which has finished its work by then.
    const watcher = new MutationObserver(() => {
      const began = pressedAt;
      const handled = performance.now() - began;
      requestAnimationFrame(() => {
        const frame = performance.now();
        // This message arrives when the frame has been painted.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () =>
          times.push({ whole: performance.now() - began, work: handled + performance.now() - frame });
        port2.postMessage(undefined);
      });
    });
    watcher.observe(document.querySelector("[role=textbox]")!, { characterData: true, childList: true, subtree: true });
    return { times, watcher };
  });
  for (let letter = 0; letter < count; letter++)
    await page.keyboard.press("abcdefgh "[letter % 9]!, { delay: KEY_HELD_MS });
  return recorder.evaluate(({ times, watcher }) => {
    watcher.disconnect();
    return times;
  });
}
