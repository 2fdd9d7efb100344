/** Helpers for tests of open chats. */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { ConversationRecord } from "../src/bridge/conversation.ts";
import type { ConversationId, MessageId, UserId } from "../src/bridge/ids.ts";
import type { AnyWindowMessage, WindowMessages } from "../src/bridge/windowMessages.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";

export const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as [UserId, UserId, UserId];
export const TOGETHER = "S:20000001_20000002" as ConversationId;

export const listOf = (page: Page) => page.getByRole("log");
export const messages = (page: Page) => listOf(page).getByRole("article");
export const field = (page: Page) => page.getByLabel("输入消息");
export const openChat = (page: Page, id: string) => page.locator(`[role=option][id="${id}"]`).click();

export async function createGroup(by: Asker, conversationName: string, userIds = [LIN, CHEN, ZHOU]) {
  return (await ask(by, "conversation/createConversation", { userIds, conversationName })).data.conversationId;
}

/** The conversation's record as this person's client has it. */
export async function recordOf(by: Asker, id: ConversationId): Promise<ConversationRecord> {
  const { data } = await ask(by, "conversation/getConversations", { filterType: "ids", conversationIds: [id] });
  return data.conversations[0]!;
}

export const say = async (by: Asker, text: string, isNeedConfirm = false): Promise<MessageId> => {
  const sent = { conversationId: TOGETHER, texts: [{ type: "text" as const, content: text }], isNeedConfirm };
  return (await ask(by, "message/sendMessage", sent)).data.messageId;
};

/** Sends more messages than fit into the view. */
export async function sayMany(by: Asker, word: string, count: number) {
  for (let number = 1; number <= count; number++) await say(by, `${word} ${number}`);
}

export const distanceToEnd = (page: Page) =>
  listOf(page).evaluate((view) => view.scrollHeight - view.scrollTop - view.clientHeight);

/**
 * Rows can be added above, such as the line where new messages begin. The list follows them before the browser paints
 * its next frame, but a test can look in between.
 */
export const staysAtEnd = (page: Page) =>
  eventually(async () => expect(await distanceToEnd(page)).toBeLessThanOrEqual(1));

/** Scrolls up to a message and returns the texts of all messages from there on. */
export async function readUpTo(page: Page, id: MessageId): Promise<Map<MessageId, string>> {
  const passed = await listOf(page).evaluate(
    (view, id) =>
      new Promise<[MessageId, string][]>((resolve) => {
        const seen = new Map<MessageId, string>();
        const goUp = () => {
          for (const row of view.querySelectorAll("article")) {
            seen.set(row.id.replace("Message:", "") as MessageId, row.textContent);
          }
          view.scrollTop -= 300;
          if (seen.has(id)) resolve([...seen].filter(([passed]) => BigInt(passed) >= BigInt(id)));
          else requestAnimationFrame(goUp);
        };
        goUp();
      }),
    id,
  );
  return new Map(passed.sort(([a], [b]) => (BigInt(a) < BigInt(b) ? -1 : 1)));
}

/** Sends a message to the page, as the host or another window does. */
export const tell = <Name extends keyof WindowMessages>(page: Page, name: Name, ...args: WindowMessages[Name]) =>
  page.evaluate(async (message) => ipcInvoke("send_msg_by_winId", await ipcInvoke("get_curWinId"), ...message), [
    name,
    ...args,
  ] as AnyWindowMessage);

/** Lets the page's timers wait as on a busy machine, where keys and clicks come before them. */
export const delayTimers = (page: Page) =>
  page.evaluate(() => {
    const { setTimeout } = globalThis;
    const late = (act: () => void, ms = 80) => setTimeout(act, ms);
    Object.assign(globalThis, { setTimeout: late });
  });
