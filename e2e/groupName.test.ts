import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { CHEN, createGroup, field, LIN, messages, openChat, TOGETHER, tell, ZHOU } from "./chatting.ts";
import { ask, callsOf } from "./engine.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { rowOf } from "./writing.ts";

const RENAME = "conversation/updateConversationName";

const title = (page: Page, name: string) => page.getByRole("heading", { level: 1, name, exact: true });
const nameField = (page: Page) => page.getByRole("textbox", { name: "群名" });

async function rename(page: Page, from: string, to: string) {
  await title(page, from).getByRole("button").click();
  await nameField(page).fill(to);
  await page.keyboard.press("Enter");
}

test("a new group name reaches title, list and chat of everybody, and a refused one changes nothing", async () => {
  const { app, page } = await signedIn();
  const { page: his } = await signedInBeside(app, "chenzhiyuan");
  const id = await createGroup(page, "旧名");
  const longest = "名".repeat(50);
  await openChat(page, id);
  await openChat(his, id);
  await rename(page, "旧名", longest);
  await title(page, longest).waitFor();
  await title(his, longest).waitFor();
  await rowOf(his, longest).waitFor();
  await his.getByRole("log").getByText(`修改群名为“${longest}”`).waitFor();

  await rename(page, longest, `${longest}了`);
  await page.getByText("群名长度不能超过50个字符").waitFor();
  await title(page, longest).waitFor();
  await rename(page, longest, "  ");
  await title(page, longest).waitFor();
  await title(page, longest).getByRole("button").click();
  await nameField(page).fill("不要了");
  await page.keyboard.press("Escape");
  await title(page, longest).waitFor();
  expect(await callsOf(page, RENAME)).toHaveLength(1);

  await ask(page, "debug/disturb", { command: RENAME, code: -1, times: 1 });
  await rename(page, longest, "不行");
  await page.getByRole("dialog").getByText("操作失败").waitFor();
  await page.keyboard.press("Enter");
  await title(page, longest).waitFor();

  // The engine knows this already, but her page has not been told yet.
  await ask(page, "conversation/changeConversationMasterControl", { conversationId: id, isMasterControl: true });
  await title(his, longest).getByRole("button").waitFor({ state: "detached" });
});

test("of two names given at once the later one stands, although the answer to the earlier one comes last", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(page, "旧名");
  await openChat(page, id);
  await ask(page, "debug/disturb", { command: RENAME, delayMs: 1500 });
  await rename(page, "旧名", "甲组");
  await page.getByRole("log").getByText("修改群名为“甲组”").waitFor();
  await chen.ask(RENAME, { conversationId: id, conversationName: "乙组" });
  await title(page, "乙组").waitFor();
  await rowOf(page, "乙组").waitFor();
});

test("renaming changes the group in which it was begun, although another chat opens meanwhile", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await createGroup(chen, "甲组", [LIN, CHEN, ZHOU]);
  await openChat(page, id);
  await title(page, "甲组").getByRole("button").click();
  await nameField(page).fill("乙组");
  await tell(page, "notificationJumpToConversation", TOGETHER);
  await messages(page).first().waitFor();
  await rowOf(page, "乙组").waitFor();
  expect(await callsOf(page, RENAME)).toEqual([{ conversationId: id, conversationName: "乙组" }]);

  // A group without a name is shown with the names of its members. Opening its settings must not make that its name.
  const nameless = await createGroup(chen, "");
  await openChat(page, nameless);
  await title(page, "陈志远、林晓雨、周若彤").getByRole("button").click();
  await field(page).click();
  await title(page, "陈志远、林晓雨、周若彤").getByRole("button").waitFor();
  expect(await callsOf(page, RENAME)).toHaveLength(1);
});
