/** Features of the browser that business applications use, in all places where their pages are shown. */
import { mkdtempSync, readdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import type { Bounds } from "../src/bridge/geometry.ts";
import type { Organisation } from "../src/engine/data/organisation.ts";
import { tell } from "./chatting.ts";
import { pageOf } from "./childWindows.ts";
import { colourAt, listWindows, typedInto } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { tab as entry } from "./frame.ts";
import { click, press } from "./input.ts";
import { OFFICE_PAGES, type OfficeRow, placeOf } from "./officePage.ts";
import { program } from "./programs.ts";
import { type Situation, signedIn } from "./situations.ts";
import { type Site, site } from "./webSite.ts";

const withOffice =
  ({ origin }: Site) =>
  (organisation: Organisation) =>
    organisation.commit((change) => {
      change.run`INSERT INTO app_groups (id, name, place) VALUES (70, '', -1)`;
      change.run`INSERT INTO apps (id, agent, app_group, place, name, description, icon, home_url)
        VALUES (7000, 3007000, 70, 0, 'Office', '', '', ${`${origin}/office`})`;
    });

async function openApp({ page }: Situation): Promise<Page> {
  await entry(page, "工作台").click();
  await page.getByRole("tabpanel").getByRole("button", { name: "Office", exact: true }).click();
  return page;
}

/** For each place, a function that opens the page there and returns its window. */
const PLACES: Record<string, (situation: Situation, site: Site) => Promise<Page>> = {
  "a tab of the workbench": openApp,
  async "a browser window"(situation, { asked }) {
    const page = await openApp(situation);
    await expect.poll(() => asked).toContain("POST /painted");
    await page.getByRole("toolbar", { name: "网页" }).getByRole("button", { name: "在独立窗口打开" }).click();
    return eventually(() => pageOf(situation.app, "Office"));
  },
  "the side view": openAside,
};

async function openAside({ page }: Situation, { origin }: Site): Promise<Page> {
  await tell(page, "openWebPrompt", { url: `${origin}/office` });
  return page;
}

async function windowWithTab({ app }: Situation, name: string): Promise<Page> {
  return eventually(async () => {
    for (const page of app.pages()) {
      const tab = page.getByRole("tab", { name, exact: true, selected: true });
      if ((await tab.count()) > 0) return page;
    }
    throw new Error(`No tab is called ${name}`);
  });
}

async function boundsOfPage(window: Page): Promise<Bounds> {
  const view = window.getByRole("application", { name: "网页" }).locator("visible=true").first();
  const { x, y, width, height } = (await view.boundingBox())!;
  const [left, top] = await window.evaluate(() => [screenX, screenY] as const);
  return { x: left + x, y: top + y, width, height };
}

async function clickRow(window: Page, row: OfficeRow): Promise<void> {
  const { x, y } = await boundsOfPage(window);
  const at = placeOf(row);
  await click({ x: x + at.x, y: y + at.y });
}

/** White behind the veil that the browser's dialog lays over the page. */
const VEILED = "#666666";

async function showsDialog(window: Page, timeout?: number): Promise<void> {
  const { x, y, height } = await boundsOfPage(window);
  await expect.poll(() => colourAt({ x: x + 10, y: y + height - 10 }), { timeout }).toBe(VEILED);
}

/**
 * Cancels printing, until `isOver` passes, and returns the display's id of the printed page. A page that `opener` has
 * written is to be seen a moment before it has the keys.
 */
async function cancelPrinting(window: Page, isOver: () => void, opener?: number): Promise<number> {
  await showsDialog(window);
  const page = await eventually(async () => {
    const [focused, ours] = await Promise.all([typedInto(), listWindows()]);
    expect([opener, ...ours.map(({ id }) => id)]).not.toContain(focused);
    return focused;
  });
  await eventually(async () => {
    await press("Escape"); // lost while the browser still prepares what it would print
    await vi.waitFor(isOver, { timeout: 5000 });
  });
  return page;
}

test.for(Object.entries(PLACES))(
  "in %s a page can print, offer files and post a form into another tab",
  async ([, show]) => {
    const office = await site(OFFICE_PAGES);
    const { asked } = office;
    // In this place the organisation would ask for a sign-in.
    const situation = await signedIn(show === openAside ? {} : { change: withOffice(office) });
    const window = await show(situation, office);
    const wasTold = (what: string) => () => expect(asked).toContain(what);
    const told = (what: string) => eventually(wasTold(what));
    await told("POST /painted");

    await eventually(async () => {
      await clickRow(window, "print"); // too early while the page moves into a window that is still opening
      await showsDialog(window, 10_000);
    });
    await told("POST /prints page");
    const page = await cancelPrinting(window, wasTold("POST /printed page"));

    await clickRow(window, "bill");
    await cancelPrinting(await windowWithTab(situation, "Bill"), wasTold("POST /printed bill"), page);

    const folder = mkdtempSync(join(tmpdir(), "saved-"));
    program("zenity", `mktemp -u ${folder}/XXXXXX`);
    await eventually(async () => {
      await clickRow(window, "files"); // the window comes to the front a moment after the other one has closed
      await expect.poll(() => readdirSync(folder), { timeout: 10_000 }).toHaveLength(5);
    });

    await clickRow(window, "order");
    await told("POST /order cake=1");
  },
);

test("a page gets the focus back from a dialog that has opened over it", async () => {
  const office = await site(OFFICE_PAGES);
  const page = await openApp(await signedIn({ change: withOffice(office) }));
  const hears = (key: string) =>
    eventually(async () => {
      await press(key);
      expect(office.asked).toContain(`POST /typed ${key}`);
    });
  await hears("x");
  await press("Control+n");
  const dialog = page.getByRole("dialog", { name: "发起群聊" });
  await dialog.getByRole("button", { name: "取消" }).click();
  await dialog.waitFor({ state: "detached" });
  await hears("y");
});
