/** What tests of open chats share. */
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { ConversationId, MessageId } from "../src/bridge/ids.ts";
import { ask } from "./engine.ts";
import { signIn, startAtLogin } from "./signIn.ts";

export const TOGETHER = "S:20000001_20000002" as ConversationId;

export const listOf = (page: Page) => page.getByRole("log");
export const messages = (page: Page) => listOf(page).getByRole("article");
export const field = (page: Page) => page.getByLabel("输入消息");
export const openChat = (page: Page, id: string) => page.locator(`[role=option][id="${id}"]`).click();

export async function start(account: string, organisation?: string) {
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, account);
  await page.getByRole("option").first().waitFor();
  return { app, page };
}

export async function startTwo() {
  const lin = await start("linxiaoyu");
  const chen = await start("chenzhiyuan", join(lin.app.dataDir, "organisation.db"));
  return { lin: lin.page, chen: chen.page, folder: chen.app.dataDir };
}

export const say = async (page: Page, text: string, isNeedConfirm = false): Promise<MessageId> => {
  const sent = { conversationId: TOGETHER, texts: [{ type: "text" as const, content: text }], isNeedConfirm };
  return (await ask(page, "message/sendMessage", sent)).data.messageId;
};

/** More than fit into the view. */
export async function sayMany(page: Page, word: string, count: number) {
  for (let number = 1; number <= count; number++) await say(page, `${word} ${number}`);
}

export const distanceToEnd = (page: Page) =>
  listOf(page).evaluate((view) => view.scrollHeight - view.scrollTop - view.clientHeight);

/** As the host or another window would. */
export const tell = (page: Page, name: string, ...args: unknown[]) =>
  page.evaluate(
    async ([name, args]) => ipcInvoke("send_msg_by_winId", await ipcInvoke("get_curWinId"), name, ...args),
    [name, args] as const,
  );

export const callsOf = async (page: Page, command: string) =>
  (await ask(page, "debug/listCalls", { command })).data.calls.map(({ args }) => args);
