import type { Page } from "playwright-core";

/** From the click or the last key to the picture with such an element that says one of these words. */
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
          // What a frame finds in place it paints. The message comes after that.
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
