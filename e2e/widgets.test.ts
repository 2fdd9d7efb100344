/** Small components whose behaviour depends on the browser's focus, clicks and layers. */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { launchBrowser, scriptOf } from "./pieces.ts";
import { button } from "./signIn.ts";
import type {} from "./widgetPage.ts";
import { compose } from "./writing.ts";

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

test("a field that starts without the input method loses no quickly typed letter, and removes blanks", async () => {
  await page.clock.pauseAt(Date.now() + 3_600_000);
  await page.locator("[type=password]").focus();
  await page.keyboard.type("qing he");
  expect(await page.getByLabel("domain").inputValue()).toBe("qinghe");
});

test("a popover closes at the next click, after its content has handled that click", async () => {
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

test("a dialog keeps the focus from the page below, and closes without an answer when all are closed", async () => {
  await button(page, "ask").click();
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("F2");
  await page.evaluate(() => widgetPage.closeAllDialogs());
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await told()).toEqual([]);
});

test("a web page's request to open a chat shows its people and message, and is answered by a button", async () => {
  const dialog = page.getByRole("dialog");
  await button(page, "share with 5").click();
  await dialog.getByText("5 people").waitFor();
  expect([await dialog.getByText("...").count(), await dialog.getByText("[link] news").count()]).toEqual([0, 0]);
  await dialog.getByRole("button", { name: "取消" }).click();
  await dialog.waitFor({ state: "detached" });
  await button(page, "share with 7").click();
  await dialog.getByText("...").waitFor();
  await dialog.getByText("[link] news").waitFor();
  await dialog.getByRole("button", { name: "确定" }).click();
  expect(await told()).toEqual(['{"index":0}', '{"index":1}']);
});

test("a busy button ignores clicks, and badges count to 99", async () => {
  await button(page, "busy").click({ force: true });
  expect(await told()).toEqual([]);
  expect(await page.locator("b").allTextContents()).toEqual(["9", "99", "99+", ""]);
});

test("a card that cannot be drawn shows an error line, and one whose click fails stays", async () => {
  await page.getByText("[此消息无法显示]").waitFor();
  const fault = page.waitForEvent("console");
  await button(page, "card").click();
  expect((await fault).text()).toContain("Error: card");
  await button(page, "card").waitFor();
  expect(await page.getByText("[此消息无法显示]").count()).toBe(1);
});

test("only the visible search field reacts to the search key", async () => {
  await page.getByLabel("domain").focus();
  await page.keyboard.press("Control+f");
  await page.keyboard.type("&lt");
  expect(await page.getByLabel("seen").inputValue()).toBe("&lt");
});

test("conditions are shown before the typed text, and can be chosen and removed by key and click", async () => {
  const entry = page.getByPlaceholder("conditions");
  const field = page.locator("label").filter({ has: entry });
  await entry.focus();
  const word = await compose(page, "gai");
  await word.press("Backspace");
  await word.finish("<i>改");
  expect(await field.innerText()).toContain("<b>today</b>");
  await page.keyboard.press("Home");
  await page.keyboard.press("ArrowLeft");
  await (await compose(page, "zi")).finish("字");
  await page.keyboard.press("Backspace");
  expect(await field.innerText()).toContain("<b>today</b>");
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("Delete");
  expect(await field.innerText()).not.toContain("ada");
  expect(await field.innerText()).toContain("<b>today</b>");
  await page.keyboard.press("Backspace");
  expect((await field.innerText()).trim()).toBe("");
  await page.keyboard.press("End");
  await page.keyboard.press("Backspace");
  expect(await entry.inputValue()).toBe("<i>");
});

test("a list that is shown late loads its rows, and loads more at its end, also after a failure", async () => {
  await button(page, "show list").click();
  await expect.poll(told).toEqual(["load 0", "load 3"]);
  const list = page.locator("#list");
  const scrollTo = (top: number) => list.evaluate((element, top) => element.scrollTo(0, top), top);
  await scrollTo(999);
  await expect.poll(told).toEqual(["load 0", "load 3", "load 6"]);
  await scrollTo(0);
  await page.clock.runFor(100);
  await scrollTo(999);
  await expect.poll(told).toEqual(["load 0", "load 3", "load 6", "load 6"]);
  await expect.poll(() => list.locator("p").count()).toBe(9);
});
