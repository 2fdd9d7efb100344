import { afterAll, expect, test } from "vitest";
import type { ConversationId, MessageId } from "../src/bridge/ids.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { readable } from "../src/engine/message/checking.ts";
import { createOrganisation } from "../src/engine/testing/client.ts";
import { addChats } from "./makeChats.ts";

const organisation = createOrganisation();

afterAll(() => organisation.close());

test("a generated long chat can be read page by page without a gap, among many conversations", async () => {
  const file = openOrganisation(organisation.file);
  addChats(file, "linxiaoyu", { conversations: 300, messages: 2000 });
  const unreadable = file.rows<{ content: string }>`SELECT DISTINCT content FROM messages`.filter(
    ({ content }) => readable(content).contentType === ContentType.UNREADABLE,
  );
  file.close();
  const client = await organisation.signedIn("linxiaoyu");

  const { conversations } = (await client.ask("conversation/getConversations", { filterType: "allActive" })).data;
  const long = conversations.find(({ name }) => name === "五万条消息")!.conversationId;
  const seen: string[] = [];
  for (let anchor = "0" as MessageId, isEnd = false; !isEnd; ) {
    const asked = { conversationId: long as ConversationId, count: 90, firstMessageId: anchor, isNew: false };
    const { messages } = (await client.ask("message/getConversationMessages", asked)).data;
    seen.push(...messages.map(({ messageId }) => messageId));
    anchor = messages.at(-1)?.messageId ?? anchor;
    isEnd = messages.length === 0;
  }

  expect(unreadable).toEqual([]);
  expect(conversations.length).toBeGreaterThanOrEqual(300);
  expect(seen).toHaveLength(2000);
  expect(seen).toEqual([...new Set(seen)].sort().reverse());
});
