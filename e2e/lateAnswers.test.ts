/** People who have gone on to something else before the answer to their last click or key has come. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { createGroup, messages, openChat, say, TOGETHER } from "./chatting.ts";
import { isMenuShown } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";
import { boxOf } from "./writing.ts";

const LATE_MS = 700;
const PROJECT = "R:10000000000000000000" as ConversationId;

const delay = (page: Page, command: string) => ask(page, "debug/disturb", { command, delayMs: LATE_MS });

test("a late answer to a group's call button calls nobody once another group is open", async () => {
  const { page } = await signedIn();
  const small = await createGroup(page, "割接");
  await openChat(page, PROJECT);
  const telephone = page.getByRole("toolbar").getByRole("button", { name: "语音通话" });
  await telephone.waitFor();
  await delay(page, "message/checkCanSendMessage");
  await telephone.click();
  await openChat(page, small);
  await page.getByRole("heading", { name: "割接" }).waitFor();
  await telephone.click();
  const people = page.getByRole("dialog").getByRole("treeitem");
  await people.first().waitFor();
  await expect.poll(() => people.count()).toBe(3);
  expect(await callsOf(page, "message/checkCanSendMessage")).toHaveLength(2);
});

test("a sender typed into the search before the members are loaded becomes a condition", async () => {
  const { page } = await signedIn();
  await openChat(page, PROJECT);
  await boxOf(page).waitFor();
  await delay(page, "profile/getGroupMembersDisplayInfo");
  await page.keyboard.press("Alt+H");
  const bar = page.getByRole("complementary", { name: "消息记录" });
  await bar.getByRole("combobox").and(page.locator(":focus")).waitFor();
  await page.keyboard.type("chenzhiyuan\n评审\n");
  await bar.getByRole("button", { name: "发送人: 陈志远" }).waitFor();
  await bar.getByRole("button", { name: "聊天记录: 评审" }).waitFor();
});

test("the menu of a message does not open in the next chat", async () => {
  const { page } = await signedIn();
  await say(page, "改到四点");
  await openChat(page, TOGETHER);
  const message = messages(page).getByText("改到四点");
  await message.waitFor();
  await delay(page, "message/isMessageCanRevoke");
  await message.click({ button: "right" });
  await openChat(page, PROJECT);
  await eventually(async () => expect(await callsOf(page, "message/isMessageCanRevoke")).toHaveLength(1));
  await sleep(2 * LATE_MS);
  expect(await isMenuShown()).toBe(false);
});

test("the question whether to discard closes with its picker when the group has been created", async () => {
  const { page } = await signedIn();
  await page.keyboard.press("Control+n");
  await page.getByRole("combobox", { name: "搜索" }).and(page.locator(":focus")).waitFor();
  await page.keyboard.type("zhouruotong\nxuwenbo\n");
  await page.getByRole("status").getByText("已选择了2个联系人").waitFor();
  await delay(page, "conversation/createConversation");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Escape");
  const question = page.getByRole("dialog").getByText("退出本次编辑？");
  await question.waitFor();
  await page.getByRole("heading", { name: "林晓雨、" }).waitFor();
  await question.waitFor({ state: "detached" });
  await boxOf(page).and(page.locator(":focus")).waitFor();
});
