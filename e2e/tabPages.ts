/** Web pages in the client, used with the display's own pointer. */
import type { Page } from "playwright-core";
import { theWindow } from "./childWindows.ts";
import { tab } from "./frame.ts";
import { click } from "./input.ts";
import type { TalkingSite } from "./talkingSite.ts";

/** Opens the address in a tab of the workbench. */
export async function show(page: Page, url: string): Promise<void> {
  await tab(page, "工作台").click();
  await page.getByRole("tablist").waitFor();
  await page.evaluate((url) => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    const store = config.globalProperties.$pinia._s.get("Workbench");
    store.setCurrTag({ type: store.currentWorkbench, tag: { tagId: url, homeUrl: url, name: "App" } });
  }, url);
}

/** The browser drops clicks into a page that it has only just begun to show. On a quiet machine tests are that quick. */
const TAKES_CLICKS_AFTER_MS = 700;

/** Clicks into the web page that the window shows, which then has the keyboard focus. */
export async function clickIn(page: Page, site: TalkingSite, path: string, title = "Kelvo"): Promise<void> {
  const isShown = `new Promise((seen) => requestAnimationFrame(() => setTimeout(seen, ${TAKES_CLICKS_AFTER_MS})))`;
  await site.run(path, isShown);
  const place = (await page.locator(".web-view:not(.hidden)").boundingBox())!;
  const { bounds } = await theWindow(title);
  await site.run(
    path,
    "void (clicked = new Promise((heard) => addEventListener('click', () => heard(), { once: true })))",
  );
  await click({ x: bounds.x + place.x + place.width / 2, y: bounds.y + place.y + place.height / 2 });
  await site.run(path, "clicked");
}
