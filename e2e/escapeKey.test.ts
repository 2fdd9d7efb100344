/** What happens to unfinished work when a person presses Escape, changes the tab or clicks a notice. */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { createGroup, LIN, listOf, openChat, TOGETHER, tell } from "./chatting.ts";
import { hasKeys, theWindow } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab } from "./frame.ts";
import { click, press } from "./input.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { boxOf, bubbles, compose, textIn } from "./writing.ts";

const isMinimised = (page: Page) => page.evaluate(() => ipcInvoke("invoke_current_window", "isMinimized"));

/** Clicks the element with the display's own pointer. */
async function clickOn(element: Locator, button?: 1 | 3): Promise<void> {
  const { x, y, width, height } = (await element.boundingBox())!;
  const { bounds } = await theWindow("Kelvo");
  await click({ x: bounds.x + x + width / 2, y: bounds.y + y + height / 2 }, button);
}

test("Escape first ends what was begun in a group's chat, and only then hides the window", async () => {
  const { app, page } = await signedIn();
  const id = await createGroup(page, "新组");
  await openChat(page, id);
  await ask(page, "message/sendMessage", { conversationId: id, texts: [{ type: "text", content: "第一句" }] });
  const bar = page.getByRole("complementary", { name: "群成员" });
  const search = bar.getByRole("textbox", { name: "搜索群成员" });
  const fromMenu = async (label: string) => {
    await clickOn(bar.getByRole("button", { name: "更多" }));
    await choose(app, label);
  };
  const begun: [name: string, begin: () => Promise<unknown>, shows: Locator][] = [
    ["renaming", () => clickOn(page.getByRole("heading", { level: 1, name: "新组" })), page.getByLabel("群名")],
    ["searching", () => fromMenu("搜索群成员"), search],
    [
      "reading who was found",
      async () => {
        await fromMenu("搜索群成员");
        await search.and(page.locator(":focus")).waitFor();
        await press(..."chen", "ArrowDown");
        await bar.locator("[role=tree]:focus, [role=tree] :focus").waitFor();
      },
      search,
    ],
    ["sorting", () => fromMenu("手动排序"), page.getByRole("region", { name: "手动排序" })],
    [
      "ticking, after a click on a message",
      async () => {
        await clickOn(listOf(page).getByText("第一句"), 3);
        await choose(app, "多选");
        await page.getByRole("checkbox", { checked: true }).waitFor();
        await clickOn(listOf(page).getByText("第一句"));
        await page.getByRole("checkbox", { checked: false }).waitFor();
      },
      page.getByRole("toolbar", { name: "多选" }),
    ],
  ];
  for (const [name, begin, shows] of begun) {
    await begin();
    await shows.waitFor();
    await press("Escape");
    await shows.waitFor({ state: "detached" });
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(await isMinimised(page), name).toBeFalsy();
  }
  await press("Escape");
  await eventually(async () => expect(await isMinimised(page)).toBe(true));
});

test("Escape goes on working when a field has gone in the middle of a composed word", async () => {
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const conversationId = await createGroup(colleague, "新组");
  await openChat(page, conversationId);
  await page.getByRole("complementary", { name: "群成员" }).getByRole("button", { name: "更多" }).click();
  await choose(app, "搜索群成员");
  const members = page.getByRole("textbox", { name: "搜索群成员" });
  await members.and(page.locator(":focus")).waitFor();
  await compose(page, "chen");
  await ask(colleague, "conversation/removeConversationMembers", { conversationId, userIds: [LIN] });
  await members.waitFor({ state: "detached" });

  await page.getByRole("combobox", { name: "搜索" }).click();
  const found = page.getByRole("listbox", { name: "搜索结果" });
  await press(..."chen");
  await found.waitFor();
  await press("Escape");
  await found.waitFor({ state: "detached" });
});

test("a notification opens its chat although a form is being filled in, which stays in its tab", async () => {
  const { page } = await signedIn();
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await clickOn(tab(page, "工作台"));
  await clickOn(page.getByRole("tabpanel").getByRole("button", { name: "会议", exact: true }));
  await clickOn(page.getByRole("button", { name: "预约会议" }));
  const form = page.getByRole("dialog", { name: "预约会议" });
  const topic = form.getByPlaceholder("会议主题");
  await topic.and(page.locator(":focus")).waitFor();
  await press(..."abc", "Control+Tab");

  await tell(page, "notificationJumpToConversation", TOGETHER);
  await bubbles(page).first().waitFor();
  await form.waitFor({ state: "hidden" });
  await clickOn(boxOf(page));
  await press(..."here");
  await eventually(async () => expect(await textIn(page)).toBe("here"));

  await clickOn(tab(page, "工作台"));
  await topic.and(page.locator(":focus")).waitFor();
  await press("d");
  await eventually(async () => expect(await topic.inputValue()).toBe("abcd"));
  await clickOn(form.getByLabel("时长"));
  await form.locator("select:open").waitFor();
  await press("Escape");
  await form.locator("select:open").waitFor({ state: "detached" });
  expect(await topic.inputValue()).toBe("abcd");
});

test("a notification does not take the focus from somebody who is choosing people", async () => {
  const { page } = await signedIn();
  await hasKeys(page);
  await press("Control+n");
  const search = page.getByRole("dialog", { name: "发起群聊" }).getByRole("combobox");
  await search.and(page.locator(":focus")).waitFor();
  await press(..."zh");
  await tell(page, "notificationJumpToConversation", TOGETHER);
  await bubbles(page).first().waitFor();
  await search.and(page.locator(":focus")).waitFor();
  await press(..."ou");
  await eventually(async () => expect(await search.inputValue()).toBe("zhou"));
  await press("Escape", "Escape");
  await search.waitFor({ state: "detached" });
  await press(..."here");
  await eventually(async () => expect(await textIn(page)).toBe("here"));
});
