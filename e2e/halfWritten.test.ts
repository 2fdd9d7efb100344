/** Half-written names, notes and searches, while somebody looks into another program or goes on to the next thing. */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { createGroup, field, openChat, TOGETHER, tell } from "./chatting.ts";
import { openHistory } from "./childWindows.ts";
import { onScreen } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { lookAway } from "./foreignWindow.ts";
import { choose, tab } from "./frame.ts";
import { click, movePointer, press } from "./input.ts";
import { signIn } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const RENAME = "conversation/updateConversationName";
const NOTE = "profile/changeColleagueRemark";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const holds = (input: Locator, text: string) => eventually(async () => expect(await input.inputValue()).toBe(text));

test("the half-written name of a group waits while its writer looks elsewhere or is asked something", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(page, "旧名");
  await openChat(page, id);
  await click(await onScreen(button(page, "旧名")));
  const name = page.getByRole("textbox", { name: "群名" });
  await name.and(page.locator(":focus")).waitFor();
  await press(..."next");
  await lookAway(page);
  await chen.ask(RENAME, { conversationId: id, conversationName: "别名" });
  await page.getByRole("log").getByText("别名").waitFor();
  await press(..."yea");
  await tell(page, "show_common_dailog_in_main", {
    param: { message: "已有新版本", buttons: ["知道了"], isExpected: true },
  });
  await click(await onScreen(page.getByRole("dialog").getByRole("button", { name: "知道了" })));
  await press(..."r");
  await holds(name, "nextyear");
  expect(await callsOf(page, RENAME)).toEqual([]);
  await click(await onScreen(field(page)));
  await button(page, "nextyear").waitFor();
  expect(await callsOf(page, RENAME)).toHaveLength(1);
});

test("a half-written note about a person is saved whatever is shown next, but not once the session has ended", async () => {
  const { page } = await signedIn();
  const row = (name: string) => page.getByRole("tree", { name: "通讯录" }).getByRole("treeitem", { name }).first();
  const note = page.getByLabel("描述");
  const write = async (name: string, text: string, entry = "添加备注和描述") => {
    await row(name).click();
    await button(page, entry).click();
    await click(await onScreen(note));
    await press(...text);
    await eventually(async () => expect(await note.inputValue()).toContain(text));
  };
  const noted = async () => (await callsOf(page, NOTE)).map((change) => Reflect.get(Object(change), "description"));
  const id = await createGroup(page, "旧名");
  await tab(page, "通讯录").click();
  await row("数据治理中心").click();
  await write("周若彤", "one");
  await lookAway(page);
  await tab(page, "消息").click();
  await tab(page, "通讯录").click();
  await holds(note, "one");
  expect(await noted()).toEqual([]);
  await row("数据治理中心").click();
  await eventually(async () => expect(await noted()).toEqual(["one"]));
  await row("数据治理中心").click();
  await write("何静怡", "two");
  await click(await onScreen(page.getByRole("combobox", { name: "搜索" })));
  await press(..."zzz");
  await eventually(async () => expect(await noted()).toEqual(["one", "two"]));
  await press("Escape");
  await write("周若彤", "three", "one");
  await ask(page, "profile/logout");
  await page.locator("#accountInput").waitFor();
  await signIn(page, "linxiaoyu");
  await openChat(page, id);
  await click(await onScreen(button(page, "旧名")));
  await press(..."four");
  await ask(page, "profile/logout");
  await page.locator("#accountInput").waitFor();
  expect([await noted(), await callsOf(page, RENAME)]).toEqual([["one", "two"], []]);
  expect(await page.getByText(/失败|只有群主/).count()).toBe(0);
});

test("half-written searches wait while their writer looks elsewhere, and nothing is searched that they did not choose", async () => {
  const { app, page } = await signedIn();
  const focused = (page: Page) => page.locator(":focus");
  const tags = (page: Page) => page.locator("button.tag").allInnerTexts();
  await openChat(page, TOGETHER);
  await page.keyboard.press("Alt+h");
  await click(await onScreen(page.getByRole("complementary", { name: "消息记录" }).getByRole("combobox")));
  await press(..."v3");
  await lookAway(page);
  await press("Enter");
  await eventually(async () => expect(await tags(page)).toEqual(["聊天记录: v3"]));

  await openChat(page, await createGroup(page, "甲组"));
  const members = page.getByRole("complementary", { name: "群成员" });
  await members.getByRole("button", { name: "更多" }).click();
  await choose(app, "搜索群成员");
  await press(..."zzz");
  await members.getByText("无搜索结果").waitFor();
  await lookAway(page);
  await holds(focused(page), "zzz");

  const manager = await openHistory(app);
  /** Moves the pointer over the suggestions and away from them. */
  const pass = async (offer: Locator) => {
    const passed = manager.locator("[role=option][aria-selected=true]").and(offer);
    let step = 0;
    // A busy page hears several steps as one, and the first one only as the pointer's coming. A new window may still move.
    const { x, y } = await eventually(async () => {
      const place = await onScreen(offer);
      await movePointer({ x: place.x + step, y: place.y });
      step = (step + 3) % 12;
      expect(await passed.count()).toBe(1);
      return place;
    });
    await movePointer({ x: x + 600, y });
  };
  await press(..."v3");
  await pass(manager.getByRole("option", { name: "聊天记录：v3" }));
  await press("Enter");
  await eventually(async () => expect(await tags(manager)).toEqual(["全部: v3"]));
  await manager.getByRole("button", { name: "更多条件" }).click();
  await click(await onScreen(manager.getByLabel("参与人：")));
  await press(..."chen");
  await pass(manager.getByRole("option", { name: "陈志远", exact: true }));
  await lookAway(manager);
  await holds(focused(manager), "chen");
  expect(await tags(manager)).toEqual(["全部: v3"]);
  await click(await onScreen(manager.getByRole("combobox", { name: "搜索" })));
  await eventually(async () => expect(await tags(manager)).toEqual(["全部: v3", "参与人: chen"]));
});
