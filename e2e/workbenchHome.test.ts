/** The home page of the workbench. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { theWindow, titles } from "./childWindows.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { drag, press } from "./input.ts";
import { named, type OfferedApp, offer } from "./offeredApps.ts";
import { signedIn } from "./situations.ts";
import { site } from "./webSite.ts";

const group = (page: Page, name: string) => page.getByRole("region", { name, exact: true });
const names = (page: Page, name: string) => group(page, name).getByRole("button").allInnerTexts();
const tabs = (page: Page) => page.getByRole("tab").allInnerTexts();
const focused = (page: Page) => page.evaluate(() => document.activeElement?.textContent);

async function openHome(groups: Record<string, OfferedApp[]>) {
  const situation = await signedIn();
  const { page } = situation;
  await page.evaluate(() => ipcInvoke("invoke_main_window", { setBounds: [{ width: 960, height: 680 }] }));
  await expect.poll(() => page.evaluate(() => innerWidth)).toBe(960);
  await offer(page, groups);
  await tab(page, "工作台").click();
  return situation;
}

test("a large group shows two rows until it is unfolded, and applications can be opened by keyboard", async () => {
  const pages = await site({ "/a": "<title>A</title>" });
  const rooms = Array.from({ length: 12 }, (_, at) => `会议室${at + 1}`);
  const long = "其他".repeat(99);
  const { page } = await openHome({
    "": named("日报", "周报"),
    办公: named(...rooms.slice(0, 10)),
    会议: named(...rooms),
    "<b>其他": [{ appName: "<img src=x>", homeUrl: `${pages.origin}/a`, iconUrl: "none" }, ...named(long)],
  });
  await expect.poll(() => names(page, "会议")).toEqual([...rooms.slice(0, 9), "+3\n展开全部"]);
  expect(await names(page, "办公")).toHaveLength(10);
  await group(page, "会议").getByRole("button", { name: "展开全部" }).click();
  expect(await names(page, "会议")).toEqual([...rooms, "收起"]);
  const toTheEnd = () =>
    group(page, "会议").evaluate((shown) => Math.round(innerHeight - shown.getBoundingClientRect().bottom));
  await expect.poll(toTheEnd).toBe(12);

  await press("ArrowDown");
  expect(await focused(page)).toBe(long);
  await page.keyboard.press("Home");
  await page.keyboard.press("ArrowRight");
  expect(await focused(page)).toBe("周报");
  await page.keyboard.press("End");
  await press("ArrowLeft", "Enter");
  await expect.poll(() => tabs(page)).toEqual(["工作台", "<img src=x>"]);
  await expect.poll(() => pages.asked).toContain("/a");
});

test("an application can be found by typing, and a double click opens it in a window", async () => {
  const pages = await site({ "/a": "<title>A</title>", "/b": "<title>B</title>", "/7": "<title>7</title>" });
  const waiting = { key: "待我审批", value: "7", jumpUrl: `${pages.origin}/7` };
  const figures = { keyWord: [waiting, { key: "本月报销金额", value: "1,286,400.50", jumpUrl: "" }] };
  const { page } = await openHome({
    办公: [
      { appName: "报表甲", homeUrl: `${pages.origin}/a` },
      { appName: "报表乙", homeUrl: `${pages.origin}/b` },
    ],
    审批: [{ appName: "审批", homeUrl: `${pages.origin}/a`, customStyleType: 1, customStyleInfo: figures }],
  });
  const search = page.getByRole("combobox", { name: "搜索应用" });
  const found = page.getByRole("listbox", { name: "搜索结果" });
  await search.fill("报表");
  await found.getByRole("option", { name: "报表甲" }).waitFor();
  const before = await theWindow("Kelvo");
  const { x, y, width, height } = (await found.boundingBox())!;
  const edge = { x: before.bounds.x + x + width + 1, y: before.bounds.y + y + height / 2 };
  await drag(edge, { x: edge.x + 60, y: edge.y });
  await expect.poll(async () => Math.round((await found.boundingBox())!.width - width)).toBe(60);
  expect(await theWindow("Kelvo")).toEqual(before);
  await search.press("Escape");
  await group(page, "办公").getByRole("button", { name: "报表甲" }).dblclick();
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "报表甲"]));
  expect(await tabs(page)).toEqual(["工作台"]);

  await search.fill("报表");
  await found.getByRole("option", { name: "报表甲", selected: true }).waitFor();

  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect.poll(() => tabs(page)).toEqual(["工作台", "报表乙"]);
  await expect.poll(() => pages.asked).toContain("/b");

  await page.getByRole("tab", { name: "工作台" }).click();
  expect(await found.count()).toBe(0);
  expect(await page.getByText("1,286,400.50").evaluate((sum) => sum.scrollWidth - sum.clientWidth)).toBe(0);
  await page.getByRole("button", { name: "7 待我审批" }).click();
  await expect.poll(() => pages.asked).toContain("/7");
  expect(await tabs(page)).toEqual(["工作台", "报表乙", "审批"]);
});
