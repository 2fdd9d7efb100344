import { afterAll, beforeAll, expect, test } from "vitest";
import type { ConversationId } from "../../bridge/ids.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
let lin: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
}, 60_000);
afterAll(() => organisation.close());

test.each([
  ["an application is called as its reader knows it", "O:", "班车"],
  ["nobody else can be given another name", "S:20000001_20000002", "陈志远"],
])("in a record %s", async (_, start, expected) => {
  const { conversations } = (await lin.ask("conversation/getConversations", { filterType: "allActive" })).data;
  const conversationId = conversations.map((each) => each.conversationId).find((id) => id.startsWith(start))!;
  const page = { conversationId, firstMessageId: "0", isNew: false } as const;
  const { messages } = (await lin.ask("message/getConversationMessages", page)).data;
  const message = messages.find(({ sender, isForwardableMessage }) => sender !== "20000001" && isForwardableMessage)!;
  const { data } = await lin.ask("message/forwardMessage", {
    targetConversationId: "S:20000001_20000003" as ConversationId,
    messageSenderNameDictionary: [{ messageId: message.messageId, senderName: "班车" }],
    isCombinedAsSingleMessage: true,
  });
  expect(data.messages).toMatchObject([{ forwardMessage: { messages: [{ from: expected }] } }]);
});
