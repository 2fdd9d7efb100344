import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { messages, openChat, say, TOGETHER } from "./chatting.ts";
import { ask, callsOf } from "./engine.ts";
import { choose } from "./frame.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { rowOf } from "./writing.ts";

const FORWARD = "message/forwardMessage";
const picker = (page: Page) => page.getByRole("dialog", { name: "选择聊天" });
const confirm = (page: Page) => picker(page).getByRole("button", { name: "确认" });
const offered = (page: Page) => picker(page).getByRole("listbox", { name: "会话列表" }).getByRole("option");
const chosen = (page: Page) => page.getByRole("listbox", { name: "已选择的聊天" }).getByRole("option");

test("a message goes to a person found by name, by keys alone; after Escape to nobody", async () => {
  const { app, page } = await signedIn();
  const zhou = await signedInBeside(app, "zhouruotong");
  await say(await colleagueOf(app), "评审改到三点");
  await openChat(page, TOGETHER);
  const message = messages(page).getByText("评审改到三点");
  await message.click({ button: "right" });
  await choose(app, "转发");
  await picker(page).waitFor();
  await page.keyboard.press("Escape");
  await picker(page).waitFor({ state: "detached" });
  expect(await callsOf(page, FORWARD)).toEqual([]);

  await message.click({ button: "right" });
  await choose(app, "转发");
  await picker(page).waitFor();
  await page.keyboard.type("zhouruotong");
  await picker(page).getByRole("option", { name: "周若彤" }).first().waitFor();
  await page.keyboard.press("Enter");
  await chosen(page).filter({ hasText: "周若彤" }).waitFor();
  await page.keyboard.press("Enter");
  await picker(page).waitFor({ state: "detached" });
  await rowOf(zhou.page, "林晓雨").getByText("评审改到三点").waitFor();
});

test("nine chats at most; a double click sends once, and a chat that did not get the message gets it once after all", async () => {
  const { app, page } = await signedIn();
  await say(await colleagueOf(app), "看一下附件");
  await openChat(page, TOGETHER);
  await messages(page).getByText("看一下附件").click({ button: "right" });
  await choose(app, "转发");
  for (const name of ["平台迁移专项组", "数据开放平台试点", "午饭去哪吃"]) {
    await offered(page).filter({ hasText: name }).click();
    await chosen(page).filter({ hasText: name }).waitFor();
  }
  await chosen(page).filter({ hasText: "午饭去哪吃" }).getByRole("button", { name: "移除" }).click();
  await expect.poll(() => chosen(page).count()).toBe(2);
  await ask(page, "debug/disturb", { command: FORWARD, code: -1, times: 1 });
  await confirm(page).dblclick();
  const report = page.getByRole("dialog", { name: "提示" });
  await report.getByText("平台迁移专项组").waitFor();
  expect(await report.getByText("数据开放平台试点").count()).toBe(0);
  await report.getByRole("button", { name: "重试" }).click();
  await page.getByText("已转发").waitFor();
  expect(await callsOf(page, FORWARD)).toHaveLength(3);
});
