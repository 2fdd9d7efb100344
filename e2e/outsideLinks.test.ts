import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { startAgain, startApp } from "./app.ts";
import { inStore } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { conversationsShow, signIn } from "./signIn.ts";
import { atSignIn, dataOf, signedIn } from "./situations.ts";

const opens = (page: Page, id: string) =>
  eventually(async () => expect(await inStore(page, "currentConversationId")).toBe(id));

const CHEN = "S:20000001_20000002";

test("a link from outside opens its chat in the running client, once, or shows why it cannot", async () => {
  const { app, page } = await signedIn();
  const group = (await page.locator("[role=option][id^='R:']").first().getAttribute("id")) as ConversationId;
  const { chatId } = (await ask(page, "conversation/exchangeRoomIdToChatId", { roomId: group, agentId: "7" })).data;

  await page.getByRole("navigation").getByRole("button", { name: "通讯录" }).click();
  await startAgain(app, `dezaziduze://openconversation?chatid=${chatId}&agentid=7`);
  await opens(page, group);
  await page.getByRole("log").waitFor();
  await startAgain(app, "dezaziduze://message?userid=chenzhiyuan");
  await opens(page, CHEN);
  expect(await callsOf(page, "conversation/exchangeChatIdToRoomId")).toHaveLength(1);

  const refused = {
    "openconversation?chatid=none": "会话id不合法",
    "message?userid=chenzhiyuan;nobody": "用户信息获取失败",
    message: "用户信息获取失败",
  };
  for (const [link, text] of Object.entries(refused)) {
    await startAgain(app, `dezaziduze://${link}`);
    await page.getByText(text).waitFor();
    await page.getByText(text).waitFor({ state: "detached" });
  }
  await startAgain(app, "dezaziduze://launch?type=openvoip&launch_code=old");
  await page.getByRole("dialog").getByText("链接已失效").waitFor();
  expect(await inStore(page, "currentConversationId")).toBe(CHEN);
});

test("a link that comes before sign-in opens afterwards", async () => {
  const link = "dezaziduze://message?userid=chenzhiyuan";
  const { app, page } = await atSignIn();
  await startAgain(app, link);
  await signIn(page, "linxiaoyu");
  await conversationsShow(page);
  await opens(page, CHEN);

  const started = (await startApp({ dataDir: dataOf("signedIn"), args: [link] })).mainPage();
  await opens(started, CHEN);
  expect(await callsOf(started, "profile/exchangeUserId2VidHasCorp")).toHaveLength(1);
});
