import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { OutgoingContent } from "../../bridge/commands/message.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];
const SIZE = 6 * 1024 * 1024;
let lin: Client;
let chen: Client;
let conversationId: ConversationId;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
  chen = await organisation.signedIn("chenzhiyuan");
  const created = await lin.ask("conversation/createConversation", { userIds: [CHEN, LIN], conversationName: "" });
  conversationId = created.data.conversationId;
});

afterAll(() => organisation.close());

const text = (content: string) => ({ texts: [{ type: "text" as const, content }] });
const send = (content: OutgoingContent, clientId?: string) =>
  lin.ask("message/sendMessage", { conversationId, clientId, ...content });
const newest = async (client: Client, count: number) => {
  const page = { conversationId, count, firstMessageId: "0", isNew: false } as const;
  return (await client.ask("message/getConversationMessages", page)).data.messages.reverse();
};

test("what follows a picture arrives behind it; one that cannot be sent holds nobody up", async () => {
  const path = join(organisation.folder, "图.png");
  writeFileSync(path, Buffer.alloc(SIZE));
  const image = { width: 3, height: 2 };
  await send(text("前"));
  await send({ image: { ...image, path } });
  await send({ image: { ...image, path: join(organisation.folder, "没有.png") } });
  const last = await send(text("后"));
  expect((await newest(chen, 1))[0]).toMatchObject({ richMessage: [{ text: "前" }] });

  await vi.waitFor(async () => {
    expect(await newest(chen, 3)).toMatchObject([
      { richMessage: [{ text: "前" }] },
      { name: "图.png", size: SIZE },
      { richMessage: [{ text: "后" }], messageId: last.data.messageId },
    ]);
  });
  const own = await newest(lin, 4);
  expect(own.map(({ sendStatus }) => sendStatus).sort()).toEqual(["sendFail", "sendOk", "sendOk", "sendOk"]);
});

test("whoever missed the answer finds the message by the name that it was given", async () => {
  await send(text("在吗"), "mine");
  expect(await newest(lin, 1)).toMatchObject([{ clientId: "mine" }]);
});
