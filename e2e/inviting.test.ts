import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { callsOf } from "./engine.ts";
import { signedIn, signedInBeside } from "./situations.ts";
import { rowOf } from "./writing.ts";

const MADE = "conversation/createConversation";
const GROUP = "林晓雨、陈志远、周若彤";

const searchField = (page: Page) => page.getByRole("combobox", { name: "搜索" });
const picked = (page: Page) => page.getByRole("listbox", { name: "已选择的联系人" }).getByRole("option");

test("two typed names and Enter make a group for all three, once", async () => {
  const { app, page } = await signedIn();
  const chen = await signedInBeside(app, "chenzhiyuan");
  const zhou = await signedInBeside(app, "zhouruotong");
  await searchField(page).fill("陈志远 周若彤");
  await searchField(page).press("Enter");
  await searchField(page).press("Enter");
  await page.getByRole("heading", { name: GROUP }).waitFor();
  expect(await searchField(page).inputValue()).toBe("");
  expect(await callsOf(page, MADE)).toHaveLength(1);
  await rowOf(chen.page, GROUP).filter({ hasText: "加入了群聊" }).waitFor();
  await rowOf(zhou.page, GROUP).filter({ hasText: "加入了群聊" }).waitFor();
});

test("a known and an unknown word lead to the picker, with the person ticked and the word typed in", async () => {
  const { page } = await signedIn();
  await searchField(page).fill("陈志远，沈嘉");
  await searchField(page).press("Enter");
  const picker = page.getByRole("dialog", { name: "发起群聊" });
  await picked(page).filter({ hasText: "陈志远" }).waitFor();
  const words = picker.getByRole("combobox", { name: "搜索" });
  expect(await words.inputValue()).toBe("沈嘉");
  await picker.getByRole("treeitem", { name: "沈嘉树" }).click();
  await picked(page).filter({ hasText: "沈嘉树" }).waitFor();
  await picker.getByRole("button", { name: "确定" }).click();
  await page.getByRole("heading", { name: "陈志远、沈嘉树" }).waitFor();
});
