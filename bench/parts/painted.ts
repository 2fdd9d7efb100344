import type { Page } from "playwright-core";

/** The time from the start of `act` to the first painted element that matches and contains one of the words. */
export async function timeTo(page: Page, selector: string, act: () => Promise<unknown>, words = [""]): Promise<number> {
  const watch = await page.evaluateHandle(
    ([selector, words]) => {
      let began = 0;
      const begin = ({ timeStamp }: Event) => {
        began = timeStamp;
      };
      addEventListener("click", begin, { capture: true });
      addEventListener("keydown", begin, { capture: true });
      const shown = new Promise<number>((resolve) => {
        const look = () => {
          const texts = began
            ? [...document.querySelectorAll(selector)].map(({ textContent }) => textContent?.trim())
            : [];
          if (!texts.some((text) => text && words.some((word) => text.includes(word)))) {
            return void requestAnimationFrame(look);
          }
          removeEventListener("click", begin, { capture: true });
          removeEventListener("keydown", begin, { capture: true });
          // An element that a frame finds is painted in that frame. The message arrives after that.
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve(performance.now() - began);
          port2.postMessage(undefined);
        };
        requestAnimationFrame(look);
      });
      return { shown };
    },
    [selector, words] as const,
  );
  await act();
  return watch.evaluate(({ shown }) => shown);
}
