import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { App } from "../../e2e/app.ts";

/** The page of the hidden window that is used when the next window is opened. */
export async function waitingPage(app: App): Promise<Page> {
  for (; ; await sleep(50)) {
    const page = app.pages().findLast((page) => page.url().endsWith("#/new"));
    const isReady = page?.evaluate(() => document.querySelector(".content")?.children.length === 0);
    if (page && (await isReady?.catch(() => false))) return page;
  }
}
