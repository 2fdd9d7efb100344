import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { App } from "../../e2e/app.ts";

/** The hidden window that the next one to be opened will be. */
export async function waitingPage(app: App): Promise<Page> {
  for (; ; await sleep(50)) {
    const page = app.pages().findLast((page) => page.url().endsWith("#/new"));
    const isReady = page?.evaluate(() => document.querySelector(".content")?.children.length === 0);
    if (page && (await isReady?.catch(() => false))) return page;
  }
}
