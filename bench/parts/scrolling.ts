import type { Page } from "playwright-core";

/** As fast as a hand drags the scroll bar: from end to end in ten seconds. */
const FRAMES = 600;

/** How long each picture on the way down was to be seen. Without a step the way leads to the end. */
export function scrollDown(page: Page, rows: string, stepPx?: number): Promise<number[]> {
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
    [rows, FRAMES, stepPx] as const,
  );
}
