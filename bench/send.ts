import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { Figure } from "../scripts/bench.ts";
import { quantile } from "../scripts/statistics.ts";
import { openLongChat } from "./typing.ts";

const MESSAGES = 100;

/** The time from Enter to the painted message in a long chat. */
export default async function send(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-send-"));
  const { app, page } = await openLongChat(folder);
  await sendMessages(page, "试", 10); // the first messages compile the page's code
  const times = await sendMessages(page, "说", MESSAGES);
  await app.quit();
  rmSync(folder, { recursive: true, force: true });
  return [{ figure: "p95", value: quantile(times, 0.95), unit: "ms" }];
}

export async function sendMessages(page: Page, word: string, count: number): Promise<number[]> {
  const times: number[] = [];
  for (let message = 0; message < count; message++) {
    const text = `${word}${message}`;
    await page.keyboard.insertText(text);
    // The observer runs before the key is pressed, however busy the machine is.
    const watch = await page.evaluateHandle(
      (text) => ({
        shown: new Promise<number>((resolve) => {
          let began = 0;
          const begin = ({ timeStamp }: KeyboardEvent) => {
            began = timeStamp;
          };
          addEventListener("keydown", begin, { once: true, capture: true });
          const look = () => {
            // Colleagues may have written in between, so more than the last message is checked.
            const last = [...document.querySelectorAll("[role=log] article")].slice(-9);
            if (!last.some((row) => row.textContent.includes(text))) return void requestAnimationFrame(look);
            // An element that a frame finds is painted in that frame. The message arrives after that.
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = () => resolve(performance.now() - began);
            port2.postMessage(undefined);
          };
          requestAnimationFrame(look);
        }),
      }),
      text,
    );
    await page.waitForTimeout(30);
    await page.keyboard.press("Enter");
    times.push(await watch.evaluate(({ shown }) => shown));
  }
  return times;
}
