import type { Page } from "playwright-core";

/**
 * The number of frames from one end to the other, which takes ten seconds: as fast as a person drags the scroll bar.
 */
const FRAMES = 600;

/** Scrolls down and returns how long each frame was visible. Without a step the list is scrolled to its end. */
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
