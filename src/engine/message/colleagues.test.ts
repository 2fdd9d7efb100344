import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { replyTo } from "./replies.ts";

const organisation = createOrganisation();
const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];
const WITH_CHEN = `S:${LIN}_${CHEN}` as ConversationId;
let lin: Client;

beforeAll(async () => {
  lin = await organisation.client("lin");
  await lin.signIn("linxiaoyu");
});

afterAll(() => organisation.close());

const say = (conversationId: ConversationId, content: string) =>
  lin.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] });
const heard = () => lin.heard("message/receiveEnd").flatMap(({ messages }) => messages);

test("in tests, sample colleagues do nothing until they are switched on, then read, type and answer", async () => {
  const { data } = await say(WITH_CHEN, "在吗？");
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(heard()).toEqual([]);

  await lin.ask("debug/wakeColleagues");
  await say(WITH_CHEN, "Thanks!");
  await say("O:3001" as ConversationId, "陈志远是谁？");

  await vi.waitFor(() => expect(heard()).toHaveLength(2), 6000);
  expect(JSON.stringify(heard().find(({ conversationId }) => conversationId === "O:3001"))).toContain("平台架构师");
  expect(heard().find(({ sender }) => sender === CHEN)).toMatchObject({ richMessage: [{ text: "You're welcome!" }] });
  expect(lin.heard("conversation/memberTypingStatusDidChange").map(({ typeStatus }) => typeStatus)).toEqual([1, 0]);
  const { messages } = (await lin.ask("message/getMessages", { messageIds: [data.messageId] })).data;
  expect(messages).toMatchObject([{ readCount: 1, unreadCount: 0 }]);
});

test.each([
  ["接口什么时候好？", "我看一下，稍等"],
  ["辛苦了", "不客气 [微笑]"],
  ["Is it ready?", "Let me check, one moment."],
])("to %s a sample colleague answers %s", (text, reply) => {
  expect(replyTo({ contentType: ContentType.TEXT, richMessage: [{ text }] })[0]).toBe(reply);
});
