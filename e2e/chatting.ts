/** What tests of open chats share. */
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { ConversationId, MessageId, UserId } from "../src/bridge/ids.ts";
import type { App, AppOptions } from "./app.ts";
import { ask } from "./engine.ts";
import { signIn, startAtLogin } from "./signIn.ts";

export const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as [UserId, UserId, UserId];
export const TOGETHER = "S:20000001_20000002" as ConversationId;

export const listOf = (page: Page) => page.getByRole("log");
export const messages = (page: Page) => listOf(page).getByRole("article");
export const field = (page: Page) => page.getByLabel("输入消息");
export const openChat = (page: Page, id: string) => page.locator(`[role=option][id="${id}"]`).click();

/** A client with somebody's conversations before them. */
export async function start(account = "linxiaoyu", options?: AppOptions) {
  const { app, page } = await startAtLogin(options);
  await signIn(page, account);
  await page.getByRole("option").first().waitFor();
  return { app, page };
}

/** A further client in the organisation of this one. */
export const startBeside = ({ dataDir }: App, account: string) =>
  start(account, { organisation: join(dataDir, "organisation.db") });

export async function startTwo() {
  const lin = await start("linxiaoyu");
  const chen = await startBeside(lin.app, "chenzhiyuan");
  return { lin: lin.page, chen: chen.page, folder: chen.app.dataDir };
}

export async function createGroup(page: Page, conversationName: string, userIds = [LIN, CHEN, ZHOU]) {
  return (await ask(page, "conversation/createConversation", { userIds, conversationName })).data.conversationId;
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
