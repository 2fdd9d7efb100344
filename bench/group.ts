/*
 * Measures how soon the management window of the largest group is complete after the click in the
 * context menu. Three pages take part: the main page opens the menu, the menu page notes the time
 * of the click, and a window prepared in advance reports when it is filled and visible. The
 * watching starts before the click, and its promise is awaited only afterwards. Closing the window
 * ends a round, and the next one waits for another prepared window.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { ask } from "../e2e/engine.ts";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median } from "../scripts/statistics.ts";
import { WindowType } from "../src/common/windowConfig.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";
import { waitingPage } from "./parts/pool.ts";

const ROUNDS = 10;
const AT_REST_AFTER_MS = 600;

/** The time from the click on "群管理" in a group of 3,000 people to its complete window. */
export default async function group(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation();
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, "linxiaoyu");
  await waitForWholeList(page);
  const { conversations } = (await ask(page, "conversation/getConversations", { filterType: "allActive" })).data;
  // Picks the conversation with the most people; of two equal ones the later wins. An empty list
  // would throw, as there is no initial value.
  const { conversationId, memberList } = conversations.reduce((a, b) => (a.count > b.count ? a : b));
  // Takes the members at positions 1, 2 and 3. As administrators they give the window people to
  // show.
  const userIds = memberList.slice(1, 4).map(({ userId }) => userId);
  await ask(page, "conversation/addConversationAdmin", { conversationId, userIds });

  const times: number[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    const filled = whenFilled(await waitingPage(app));
    await sleep(AT_REST_AFTER_MS);
    await page.locator(`[role=option][id="${conversationId}"]`).click({ button: "right" });
    const menu = app.pages().find((page) => page.url().includes("/menu.html"))!;
    const item = menu.getByRole("menuitem", { name: "群管理" });
    await item.waitFor();
    const start = await item.evaluate((item: HTMLElement) => {
      item.click();
      return performance.timeOrigin + performance.now();
    });
    // Both values are a page's origin plus its own running time. With origins 1,000 and 1,100, a
    // click at 250 and a filled window at 400 give 1,500 - 1,250 = 250 ms.
    times.push((await filled) - start);
    await page.evaluate((type) => ipcInvoke("invoke_window_manager", { closeWin: [type] }), WindowType.groupManage);
  }
  await app.quit();
  return [
    { figure: "median", value: median(times.slice(1)), unit: "ms" },
    { figure: "first", value: times[0]!, unit: "ms" },
  ];
}

/** Pages share one clock, so this time can be compared with that of the click. */
function whenFilled(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const frame = () => new Promise(requestAnimationFrame);
    const isFilled = () => {
      const people = [...document.querySelectorAll("[aria-pressed]")];
      const hasOwner = /群主: \S/.test(document.querySelector("header")?.textContent ?? "");
      // Elements may exist before their texts arrive, so the owner's name and the text of each
      // person are required too.
      return hasOwner && people.length >= 3 && people.every(({ textContent }) => textContent.trim() !== "");
    };
    // A window that is filled while still hidden does not count until it is shown.
    do await frame();
    while (!isFilled() || document.hidden);
    await frame(); // an element that a frame finds is painted in that frame
    return performance.timeOrigin + performance.now();
  });
}
