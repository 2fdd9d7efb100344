/** Lists from which something is chosen. They need a real browser, which measures rows and moves the focus. */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type {} from "./choicePage.ts";
import { launchBrowser, pageWith, pieceOf } from "./pieces.ts";

let browser: Browser;
let piece: Awaited<ReturnType<typeof pieceOf>>;
let page: Page;

beforeAll(async () => {
  piece = await pieceOf("e2e/choicePage.ts");
  browser = await launchBrowser();
});
beforeEach(async () => {
  page = await pageWith(browser, piece);
});
afterAll(() => browser?.close());

const told = () => page.evaluate(() => choicePage.told);
const addGroups = (...names: string[]) => page.evaluate((names) => choicePage.addGroups(...names), names);
async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key);
}
/** Whether the row is completely visible. Rows outside the view exist too. */
const isInSight = (name: string) =>
  page.waitForFunction((name) => {
    const row = [...document.querySelectorAll("[role=option]")].find(({ textContent }) => textContent?.trim() === name);
    const [inner, outer] = [row, row?.closest("[role=listbox]")].map((element) => element?.getBoundingClientRect());
    return inner && outer && inner.top >= outer.top - 1 && inner.bottom <= outer.bottom + 1;
  }, name);

test("a search field controls the list: the highlighted row stays among new rows, clicks keep the focus", async () => {
  const conversations = page.getByRole("listbox", { name: "会话列表" });
  const active = async (name: string) => {
    await page.locator(".active").getByText(name, { exact: true }).waitFor();
    await isInSight(name);
  };
  const chosen = () => conversations.getByRole("option", { selected: true }).allInnerTexts();
  await conversations.getByText("无内容").waitFor();
  await addGroups(...Array.from({ length: 3000 }, (_, at) => `g${at}`));
  await page.getByLabel("search").focus();
  await press("ArrowUp", "Enter");
  expect(await chosen()).toEqual([]);

  await press("ArrowDown", "ArrowDown", "Enter");
  await active("g1");
  expect(await chosen()).toEqual(["g1"]);
  await addGroups("new");
  await press("ArrowDown");
  await active("g2");
  await press("ArrowUp", "Enter");
  expect(await told()).toEqual(["submit"]);

  await conversations.getByText("g3", { exact: true }).click();
  expect(await chosen()).toEqual(["g1", "g3"]);
  await press(...Array(20).fill("ArrowDown"));
  await active("g23");
  await conversations.getByText("g23", { exact: true }).click();
  await conversations.getByText("g23", { exact: true }).click();
  expect(await chosen()).not.toContain("g23");
  await page.locator("input:focus").waitFor();
});

test("rows of any height are reached by keys, and have a menu by key and by mouse", async () => {
  const notes = page.getByRole("listbox", { name: "notes" });
  await notes.focus();
  await press("End");
  await isInSight("note-999");
  await press("PageUp", "ContextMenu", "Enter");
  const [menu, entered] = await told();
  const at = Number(entered?.split("-")[1]);
  expect(at).toBeGreaterThan(990);
  expect(at).toBeLessThan(999);
  expect(menu).toBe(`menu note-${at} below`);
  await isInSight(`note-${at}`);

  await press("Home");
  await isInSight("note-0");
  await notes.getByText("note-1", { exact: true }).click({ button: "right" });
  await notes.getByText("note-2", { exact: true }).click();
  await press("ArrowDown", "Enter");
  expect((await told()).slice(2)).toEqual(["menu note-1 here", "note-2", "note-3"]);
  expect(await notes.getAttribute("aria-activedescendant")).toBe("note-3");
});
