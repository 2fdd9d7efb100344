import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { field, messages, openChat, TOGETHER } from "./chatting.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";
import { compose } from "./writing.ts";

const SEARCH = "conversation/searchUserAndConver";

const searchField = (page: Page) => page.getByRole("combobox", { name: "搜索" });
const results = (page: Page) => page.getByRole("listbox", { name: "搜索结果" });
const active = (page: Page, text: string) =>
  results(page).getByRole("option", { selected: true }).filter({ hasText: text }).waitFor();
const isOpen = (page: Page, name: string) => page.getByRole("heading", { name }).waitFor();
const hasFocus = (target: ReturnType<typeof field>) => target.and(target.page().locator(":focus")).waitFor();

test("a colleague is found by the sound of the name and written to, by keys alone", async () => {
  const { page } = await signedIn();
  // Enter is quicker than the answer, and still means all that was typed.
  await ask(page, "debug/disturb", { command: SEARCH, delayMs: 500, times: 2 });
  await page.keyboard.press("Alt+s");
  await page.keyboard.type("yanshuy\n");
  await isOpen(page, "严书瑶");
  await hasFocus(field(page));
  await page.keyboard.type("发票收到了吗\n");
  await messages(page).filter({ hasText: "发票收到了吗" }).waitFor();
  await page.getByRole("option", { selected: true }).filter({ hasText: "严书瑶" }).waitFor();
  expect(await searchField(page).inputValue()).toBe("");

  await page.keyboard.type("写到一半");
  await page.keyboard.press("Control+f");
  await page.keyboard.type("陈志远");
  await active(page, "平台架构师");
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("ArrowDown");
  await active(page, "包含: 陈志远");
  await page.keyboard.press("Escape");
  await results(page).waitFor({ state: "detached" });
  await hasFocus(field(page));
  await isOpen(page, "严书瑶");
  await page.keyboard.type("再写");
  expect(await field(page).innerText()).toBe("写到一半再写");

  await searchField(page).fill("wufan");
  await results(page).getByRole("option", { name: "午饭去哪吃" }).click();
  await isOpen(page, "午饭去哪吃");

  await searchField(page).fill("文件传输");
  await page.keyboard.press("Enter");
  await isOpen(page, "文件传输助手");
});

test("a word in the making is neither searched nor chosen; failures and refusals keep what was typed", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  await hasFocus(field(page));
  await searchField(page).click();
  await page.keyboard.type("许");
  await active(page, "许文博");
  const word = await compose(page, "wen");
  await word.press("Enter");
  await word.press("Escape");
  expect(await searchField(page).inputValue()).toBe("许wen");
  await word.finish("文");
  await eventually(async () =>
    expect(await callsOf(page, SEARCH)).toMatchObject([{ keyword: "许" }, { keyword: "许文" }]),
  );
  await isOpen(page, "陈志远");

  await searchField(page).fill("<b>%_");
  await results(page).getByText("未找到相关结果").waitFor();

  await ask(page, "debug/disturb", { command: SEARCH, code: -1, times: 1 });
  await searchField(page).fill("俞清和");
  await results(page).getByRole("button", { name: "重试" }).click();
  await active(page, "院长");

  await page.keyboard.press("Enter");
  await eventually(async () => {
    const texts = await Promise.all(app.pages().map((shown) => shown.locator("dialog").allInnerTexts()));
    expect(texts.flat().join()).toContain("通过你的申请后");
  });
  expect(await callsOf(page, "conversation/createConversation")).toEqual([]);
  expect(await searchField(page).inputValue()).toBe("俞清和");

  await page.getByRole("dialog").getByRole("button", { name: "取消" }).click();
  await hasFocus(searchField(page));
  await page.keyboard.press("Escape");
  await hasFocus(field(page));
});
