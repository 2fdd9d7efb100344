/** Choosing dates. This needs a real browser, which places the calendar and moves the focus. */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type {} from "./datePage.ts";
import { launchBrowser, pageWith, pieceOf } from "./pieces.ts";

let browser: Browser;
let piece: Awaited<ReturnType<typeof pieceOf>>;
let page: Page;

beforeAll(async () => {
  piece = await pieceOf("e2e/datePage.ts");
  browser = await launchBrowser();
});
beforeEach(async () => {
  page = await pageWith(browser, piece);
});
afterAll(() => browser?.close());

const told = () => page.evaluate(() => datePage.told.splice(0));
const field = (name: string) => page.getByLabel(name, { exact: true });
const calendar = (at = 0) => page.locator(".calendar").locator("visible=true").nth(at);
const cell = (name: string, at = 0) => calendar(at).getByRole("group").getByRole("button", { name, exact: true });
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
const isClosed = () => page.locator(".calendar").locator("visible=true").waitFor({ state: "detached" });

test("choosing a day of the next month changes to that month and closes the picker", async () => {
  await field("day").click();
  await cell("1").last().click();
  await isClosed();
  expect(await told()).toEqual(["isShow true", "next 2025 0", "input 2025-1-1 09:15:00", "isShow false"]);
  expect(await field("day").inputValue()).toBe("2025-01-01");

  await field("day").hover();
  await press("清空");
  expect(await field("day").inputValue()).toBe("");
  expect((await told()).filter((line) => !line.startsWith("isShow"))).toEqual(["clear", "input "]);
  await field("off").dispatchEvent("click");
  await isClosed();
});

test("months and years can be chosen by name, which leads back to the days", async () => {
  await field("day").click();
  await press("2024年");
  await press("后十年");
  await cell("2032").click();
  await press("12月");
  await cell("二月").click();
  await cell("29").last().click();
  expect(await field("day").inputValue()).toBe("2032-02-29");

  await field("month").click();
  await cell("二月").click();
  expect(await field("month").inputValue()).toBe("2月 2026");
  expect((await told()).filter((line) => /input|next|prev/.test(line))).toEqual([
    "input 2032-2-29 09:15:00",
    "input 2026-2-1 00:00:00",
  ]);
});

test("the end of a range is never before its start", async () => {
  await field("range").click();
  expect(await cell("4", 1).first().getAttribute("aria-disabled")).toBe("true");
  await cell("4", 1).first().click({ force: true });
  await cell("12", 1).click();
  await cell("20").click();
  expect(await field("range").inputValue()).toBe("2026-03-20 ~ 2026-03-20");
  expect((await told()).slice(1)).toEqual([
    "input 2026-3-5 00:00:00+2026-3-12 00:00:00",
    "input 2026-3-20 00:00:00+2026-3-20 00:00:00",
  ]);
  await page.keyboard.press("Escape");
  await field("empty").click();
  // The first calendar is still fading out.
  await expect.poll(() => page.locator(".calendar").locator("visible=true").count()).toBe(2);
  expect(await field("empty").inputValue()).toBe("");
});

test("hours, minutes and seconds are chosen one by one and then confirmed", async () => {
  await field("time").click();
  await page.getByTitle("选择小时").click();
  await cell("08").click();
  await page.getByTitle("选择秒数").click();
  await cell("59").click();
  await press("上个月");
  await press("下个月");
  await press("确定");
  await isClosed();
  expect((await told()).filter((line) => !/next|prev|isShow/.test(line))).toEqual([
    "input 2026-1-31 08:20:30",
    "input 2026-1-31 08:20:59",
    "confirm 2026-1-31 08:20:59",
  ]);
});

test("an open calendar stays in the month that somebody has gone to when it is given a value meanwhile", async () => {
  const renew = () => page.evaluate(() => datePage.renew());
  await field("day").click();
  await press("下个月");
  await renew();
  await cell("20").click();
  expect(await field("day").inputValue()).toBe("2025-01-20");
  await isClosed();
  await renew();
  expect(await field("day").inputValue()).toBe("2025-07-01");

  await field("range").click();
  await calendar(1).getByRole("button", { name: "下个月" }).click();
  await renew();
  await cell("20", 1).click();
  expect(await field("range").inputValue()).toBe("2026-03-05 ~ 2026-04-20");
});

test("only offered dates can be chosen, by mouse and keys; a click outside only closes the calendar", async () => {
  await page.getByRole("button", { name: "open" }).focus();
  await page.keyboard.press("Enter");
  await calendar().waitFor();
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  expect(await told()).toEqual(["isShow true"]);
  expect(await calendar().getByRole("button", { name: "2026年" }).isDisabled()).toBe(true);
  for (const key of ["ArrowLeft", "ArrowDown", "PageUp", "PageDown", "Enter"]) await page.keyboard.press(key);
  await isClosed();
  expect(await told()).toEqual(["prev 2026 0", "next 2026 1", "input 2026-2-10 00:00:00", "isShow false"]);
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("open");

  await press("open");
  await calendar().waitFor();
  await press("other");
  await isClosed();
  expect(await told()).toEqual(["isShow true", "isShow false"]);
  await press("other");
  expect(await told()).toEqual(["other [object PointerEvent]"]);
});
