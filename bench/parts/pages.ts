/*
 * Polls the app's windows every 20 ms until one of them shows a given element.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { App } from "../../e2e/app.ts";

/** The page that contains this element, as soon as there is one. */
export async function pageWith({ pages }: App, selector: string): Promise<Page> {
  for (; ; await sleep(20)) {
    const found = await isShown(pages(), selector);
    if (found) return found;
  }
}

export async function isShown(pages: Page[], selector: string): Promise<Page | undefined> {
  const shown = await Promise.all(
    pages.map((page) =>
      page
        .locator(selector)
        .isVisible()
        .catch(() => false),
    ),
  );
  // Without a match indexOf gives -1, and pages[-1] is undefined. With several matches the first
  // page wins.
  return pages[shown.indexOf(true)];
}
