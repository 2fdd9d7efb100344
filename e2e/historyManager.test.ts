/** The window in which somebody looks for what was said once. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { messages, say } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { eventually } from "./eventually.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const field = (page: Page) => page.getByRole("combobox", { name: "搜索" });
const rows = (page: Page) => page.getByRole("listbox", { name: "搜索结果" }).getByRole("option");
/** As they stand in the field. */
const tags = (page: Page) => page.getByRole("search").locator("button.tag").allInnerTexts();

test("a word from the main window leads to what was said; a second one reaches the open manager", async () => {
  const { app, page: main } = await signedIn();
  const colleague = await colleagueOf(app);
  await say(colleague, "<img src=x onerror=\"document.title='run'\"> 暗号一");
  await say(colleague, "暗号二在这里");

  await main.keyboard.press("Control+f");
  await main.keyboard.type("暗号一\n");
  await theWindow("消息管理器");
  const page = await pageOf(app, "消息管理器");
  await eventually(async () => expect(await tags(page)).toEqual(["聊天记录: 暗号一"]));
  await rows(page).locator("mark", { hasText: "暗号一" }).click();
  await messages(page).filter({ hasText: "onerror" }).getByText("暗号一").waitFor();

  await field(main).fill("暗号二");
  await main.getByRole("option", { name: "查看相关聊天记录" }).click();
  await eventually(async () => expect(await tags(page)).toEqual(["聊天记录: 暗号二"]));
  await rows(page).getByText("在这里").click();
  await messages(page).filter({ hasText: "暗号二在这里" }).locator("mark, .search_key_tag").waitFor();
  expect(await page.title()).toBe("消息管理器");
});
