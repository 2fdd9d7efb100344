/*
 * Forwards messages through the commands of one signed-in client and checks which sender names a
 * combined record shows and in which language its title is read. Both tests share the organisation
 * and the client that are set up before them. What one test sends or sets therefore remains for
 * the next, and the language is put back to Chinese before the stored titles are read.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { ForwardContent } from "../../bridge/message.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const LIN = "20000001" as UserId;
let lin: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
}, 60_000);
afterAll(() => organisation.close());

// Both rows offer the name 班车. It is expected only in the application's conversation; in the other
// one the sender keeps the name 陈志远.
test.each([
  ["an application is called as its reader knows it", "O:", "班车"],
  ["nobody else can be given another name", "S:20000001_20000002", "陈志远"],
])("in a forwarded record %s", async (_, start, expected) => {
  const { conversations } = (await lin.ask("conversation/getConversations", { filterType: "allActive" })).data;
  const conversationId = conversations.map((each) => each.conversationId).find((id) => id.startsWith(start))!;
  const page = { conversationId, firstMessageId: "0", isNew: false } as const;
  const { messages } = (await lin.ask("message/getConversationMessages", page)).data;
  // Messages of the reader herself are left out, since a name given for them is not used in any
  // kind of conversation.
  const message = messages.find(({ sender, isForwardableMessage }) => sender !== "20000001" && isForwardableMessage)!;
  const { data } = await lin.ask("message/forwardMessage", {
    targetConversationId: "S:20000001_20000003" as ConversationId,
    messageSenderNameDictionary: [{ messageId: message.messageId, senderName: "班车" }],
    isCombinedAsSingleMessage: true,
  });
  expect(data.messages).toMatchObject([{ forwardMessage: { messages: [{ from: expected }] } }]);
});

test("the title of a record is in the language of the reader", async () => {
  const group = (
    await lin.ask("conversation/createConversation", {
      userIds: ["20000001", "20000002", "20000003"] as UserId[],
      conversationName: "",
    })
  ).data.conversationId;
  const texts = [{ type: "text" as const, content: "好" }];
  // Makes the record while the language is English and reads it after the change to Chinese. The
  // result holds the distinct titles in the order in which they first appear.
  const titleAfterEnglish = async (conversationId: ConversationId) => {
    const { data } = await lin.ask("message/sendMessage", { conversationId, texts });
    await lin.ask("profile/setPreferedLanguage", { lang: "en_US" });
    const sent = await lin.ask("message/forwardMessage", {
      targetConversationId: conversationId,
      messageSenderNameDictionary: [{ messageId: data.messageId, senderName: "" }],
      isCombinedAsSingleMessage: true,
    });
    const { messageId } = sent.data.messages[0]!;
    const again = await lin.ask("message/forwardMessage", { targetConversationId: conversationId, messageId });
    // The same kind of record, but handed over as ready content with a title of its own. "Copied"
    // is missing from the expected titles, so that title must not survive.
    const forwardMessages = [{ texts, time: 1, conversationId, sender: LIN, name: "" }];
    const copy = {
      conversationId,
      sourceConversationId: conversationId,
      forward: { title: "Copied", forwardMessages },
    };
    const copied = await lin.ask("message/sendMessage", copy);
    const copiedAgain = await lin.ask("message/sendMessage", { ...copy, messageId });
    await lin.ask("profile/setPreferedLanguage", { lang: "zh_CN" });
    const ids = [messageId, again.data.messages[0]!.messageId, copied.data.messageId, copiedAgain.data.messageId];
    const { messages } = (await lin.ask("message/getMessages", { messageIds: ids })).data;
    // The first title comes from the answer given while English was set, the other four from
    // reading afterwards.
    const titles = [sent.data.messages[0], ...messages].map(
      (message) => (message as ForwardContent).forwardMessage.title,
    );
    // Needed because the set below removes duplicates: a message that was not returned would
    // otherwise go unnoticed.
    expect(messages).toHaveLength(ids.length);
    return [...new Set(titles)];
  };
  // Five titles shrink to two, which means that all four messages read later agree on the Chinese
  // one.
  expect(await titleAfterEnglish(group)).toEqual(["Group chat history", "群聊的聊天记录"]);
  expect(await titleAfterEnglish("S:20000001_20000002" as ConversationId)).toEqual([
    "Chat history of Zhiyuan Chen and 林晓雨",
    "陈志远和林晓雨的聊天记录",
  ]);
});
