/** Small parts whose behaviour hangs on the browser's own focus, clicks and layers. */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { launchBrowser, scriptOf } from "./pieces.ts";
import { button } from "./signIn.ts";
import type {} from "./widgetPage.ts";

let browser: Browser;
let script: string;
let page: Page;

beforeAll(async () => {
  script = await scriptOf("e2e/widgetPage.ts");
  browser = await launchBrowser();
});
beforeEach(async () => {
  page = await browser.newPage();
  await page.clock.install();
  await page.addScriptTag({ content: script });
});
afterAll(() => browser?.close());

const told = () => page.evaluate(() => widgetPage.told);

test("a field that begins in English loses no letter of a quick hand, and keeps no blank", async () => {
  await page.clock.pauseAt(Date.now() + 3_600_000);
  await page.locator("[type=password]").focus();
  await page.keyboard.type("qing he");
  expect(await page.getByLabel("domain").inputValue()).toBe("qinghe");
});

test("a popover closes at the next click, and what was clicked in it hears it first", async () => {
  const entry = page.getByLabel("entry");
  await button(page, "open").click();
  await entry.click();
  await entry.waitFor({ state: "detached" });
  expect(await told()).toEqual(["entry"]);

  await button(page, "open").click();
  await entry.waitFor();
  await page.getByLabel("domain").dispatchEvent("click");
  await entry.waitFor({ state: "detached" });
});

test("a dialog in a view keeps the keys from the page, and goes with all others without an answer", async () => {
  await button(page, "ask").click();
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("F2");
  await page.evaluate(() => widgetPage.closeAllDialogs());
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await told()).toEqual([]);
});

test("a busy button takes no click; badges count to 99, and muted ones not at all", async () => {
  await button(page, "busy").click({ force: true });
  expect(await told()).toEqual([]);
  expect(await page.locator("b").allTextContents()).toEqual(["9", "99", "99+", ""]);
});

test("a card that cannot be drawn is a line that says so, and one whose click fails stays", async () => {
  await page.getByText("[此消息无法显示]").waitFor();
  const fault = page.waitForEvent("console");
  await button(page, "card").click();
  expect((await fault).text()).toContain("Error: card");
  await button(page, "card").waitFor();
  expect(await page.getByText("[此消息无法显示]").count()).toBe(1);
});
