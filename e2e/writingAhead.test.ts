import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { tell } from "./chatting.ts";
import { hasKeys } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { press } from "./input.ts";
import { signedIn } from "./situations.ts";
import { boxOf, compose, open, rowOf, textIn } from "./writing.ts";

/** Long enough for a few words. */
const openSlowly = (page: Page) =>
  ask(page, "debug/disturb", { command: "conversation/createConversation", delayMs: 800 });

async function lookFor(page: Page, name: string, spelled: string): Promise<void> {
  const field = page.getByRole("combobox", { name: "搜索" });
  await field.click();
  await page.keyboard.type(spelled);
  await eventually(async () => {
    const found = await field.getAttribute("aria-activedescendant");
    expect(await page.locator(`[id="${found}"]`).innerText()).toContain(name);
  });
}

const isOpen = (page: Page, name: string) =>
  eventually(async () => expect(await rowOf(page, name).getAttribute("aria-selected")).toBe("true"));

test.each<[string, (page: Page, id: ConversationId) => Promise<unknown>]>([
  [
    "the search",
    async (page) => {
      await lookFor(page, "周若彤", "zhouruo");
      await openSlowly(page);
      await press("Enter");
    },
  ],
  [
    "the directory",
    async (page) => {
      await tab(page, "通讯录").click();
      await lookFor(page, "周若彤", "zhouruo");
      await openSlowly(page);
      await press("Enter");
    },
  ],
  [
    "a new chat",
    async (page) => {
      await page.keyboard.press("Control+n");
      const picker = page.getByRole("dialog", { name: "发起群聊" });
      await picker.locator("input:focus").waitFor();
      await page.keyboard.type("zhouruo");
      await picker.getByText("周若彤").first().waitFor();
      await page.keyboard.press("Enter");
      await picker.getByText("已选择了1个联系人").waitFor();
      await openSlowly(page);
      await picker.getByRole("button", { name: "确定" }).click();
    },
  ],
  [
    "a notice",
    async (page, id) => {
      await tab(page, "通讯录").click();
      await tell(page, "notificationJumpToConversation", id);
    },
  ],
])("whoever has chosen somebody writes on at once, and only to them: %s", async (_, choose) => {
  const { page } = await signedIn();
  const id = (await rowOf(page, "周若彤").getAttribute("id")) as ConversationId;
  await open(page, "陈志远");
  await hasKeys(page);
  await choose(page, id);
  await press(..."12", "Enter", ..."3456789");
  await isOpen(page, "周若彤");
  await eventually(async () => expect(await textIn(page)).toMatch(/^12\n+3456789$/));
  await open(page, "陈志远");
  expect(await textIn(page)).toBe("");
});

test("a word in the making comes along; what somebody has chosen since stays open", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await lookFor(page, "周若彤", "zhouruo");
  await openSlowly(page);
  await page.keyboard.press("Enter");
  const word = await compose(page, "ni hao");
  await isOpen(page, "周若彤");
  await word.finish("你好");
  await eventually(async () => expect(await textIn(page)).toBe("你好"));
  await page.keyboard.type("！");
  expect(await textIn(page)).toBe("你好！");

  await lookFor(page, "许文博", "xuwenbo");
  await openSlowly(page);
  await page.keyboard.press("Enter");
  await page.keyboard.type("不");
  await rowOf(page, "陈志远").click();
  await page.keyboard.type("给他");
  await ask(page, "conversation/createConversation", { userIds: [], conversationName: "" }); // answered after the slow one
  expect(await textIn(page)).toBe("给他");
  await isOpen(page, "陈志远");
  expect(await boxOf(page).evaluate((box) => box.matches(":focus"))).toBe(true);
});
