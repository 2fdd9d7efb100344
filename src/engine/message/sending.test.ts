import { mkdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { OutgoingContent, OutgoingRecord, OutgoingRecordItem } from "../../bridge/commands/message.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ContentType, TransferFailure } from "../../common/codes/message.ts";
import { conversationOf, type RoomId } from "../conversation/rooms.ts";
import { openOrganisation } from "../data/organisation.ts";
import { documentsOf } from "../drive/records.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as [UserId, UserId, UserId];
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

test("messages after a picture arrive after it, and a picture that fails does not block them", async () => {
  const path = join(organisation.folder, "图.png");
  writeFileSync(path, Buffer.alloc(SIZE));
  const image = { width: 3, height: 2 };
  await send(text("前"));
  await send({ image: { ...image, path } });
  await send({ image: { ...image, path: join(organisation.folder, "没有.png") } });
  const last = await send(text("后"));
  const [before] = await newest(chen, 1);
  expect(before).toMatchObject({ richMessage: [{ text: "前" }] });
  const stored = openOrganisation(organisation.file);
  stored.commit((change) => change.run`UPDATE messages SET time = time - 600 WHERE state = 'sending'`);
  stored.close();

  await vi.waitFor(async () => {
    expect(await newest(chen, 3)).toMatchObject([
      { richMessage: [{ text: "前" }] },
      { name: "图.png", size: SIZE },
      { richMessage: [{ text: "后" }], messageId: last.data.messageId },
    ]);
  });
  // However long the sending took, receivers see it as the newest message.
  for (const { sendTime } of await newest(chen, 2)) expect(sendTime).toBeGreaterThanOrEqual(before!.sendTime);
  const own = await newest(lin, 4);
  expect(own.map(({ sendStatus }) => sendStatus).sort()).toEqual(["sendFail", "sendOk", "sendOk", "sendOk"]);
});

test("a message with a forbidden word reaches nobody, also when it is sent again", async () => {
  const stored = openOrganisation(organisation.file);
  stored.commit((change) => change.run`INSERT INTO sensitive_words VALUES ('Secret')`);
  stored.close();
  const { messageId } = (await send(text("top SECRET!"))).data;
  const failed = { messageId, sendStatus: "sendFail", isContainSensitiveWords: true };
  await vi.waitFor(() => expect(lin.heard("message/sendFailed").at(-1)?.messages).toMatchObject([failed]), 10_000);
  expect((await lin.ask("message/resendMessage", { messageId })).code).not.toBe(0);
  expect(await newest(lin, 1)).toMatchObject([failed]);
  expect((await chen.ask("message/getMessages", { messageIds: [messageId] })).data.messages).toEqual([]);
});

test("a message that is sent twice under the same client id is stored once", async () => {
  const { messageId } = (await send(text("在吗"), "mine")).data;
  const last = await send(text("还在吗"));
  expect((await send(text("在吗"), "mine")).data).toEqual({ messageId });
  expect(await newest(chen, 2)).toMatchObject([{ messageId, clientId: "mine" }, last.data]);

  const file = { name: "没有.txt", size: 5, path: join(organisation.folder, "没有.txt") };
  await send({ file }, "failed");
  const found = async (client: Client) =>
    (await client.ask("message/findSent", { clientIds: ["mine", "failed", "other"] })).data.clientIds.sort();
  expect([await found(lin), await found(chen)]).toEqual([["failed", "mine"], []]);
});

test.each<[string, (id: ConversationId) => Promise<{ code: number }>, string | undefined]>([
  [
    "was removed",
    (id) => chen.ask("conversation/removeConversationMembers", { conversationId: id, userIds: [LIN] }),
    undefined,
  ],
  [
    "belonged to a group that is gone",
    (id) => chen.ask("conversation/dismissGroupConversation", { conversationId: id }),
    undefined,
  ],
  [
    "was muted",
    (id) => chen.ask("conversation/changeConversationGag", { conversationId: id, isOpen: true }),
    "群主或群管理员已开启“全员禁言”",
  ],
])("a file does not arrive, and says so, when its sender %s meanwhile", async (_, act, line) => {
  const created = await chen.ask("conversation/createConversation", { userIds: [LIN, ZHOU], conversationName: "" });
  const group = created.data.conversationId;
  const read = async (client: Client) => {
    const page = { conversationId: group, count: 9, firstMessageId: "0", isNew: false } as const;
    return (await client.ask("message/getConversationMessages", page)).data.messages;
  };
  const path = join(organisation.folder, "大.bin");
  writeFileSync(path, Buffer.alloc(20 * SIZE));
  const file = { name: "大.bin", size: 20 * SIZE, path };
  const { messageId } = (await lin.ask("message/sendMessage", { conversationId: group, file })).data;
  expect((await act(group)).code).toBe(0);

  const failed = { messageId, sendStatus: "sendFail" };
  await vi.waitFor(() => expect(lin.heard("message/sendFailed").at(-1)?.messages).toMatchObject([failed]), 30_000);
  expect(await read(lin)).toContainEqual(expect.objectContaining(failed));
  if (line) expect(await read(lin)).toContainEqual(expect.objectContaining({ controlContent: line }));
  expect((await read(chen)).map((message) => message.messageId)).not.toContain(messageId);
});

test.each<[string, (id: ConversationId) => Promise<unknown>]>([
  [
    "was removed and taken back",
    async (id) => {
      await lin.ask("conversation/removeConversationMembers", { conversationId: id, userIds: [CHEN] });
      await lin.ask("conversation/addConversationMembers", { conversationId: id, userIds: [CHEN] });
    },
  ],
  ["has signed out", () => chen.ask("profile/logout")],
])("a file arrives although its sender %s meanwhile", async (_, act) => {
  const path = join(organisation.folder, "大.bin");
  writeFileSync(path, Buffer.alloc(20 * SIZE));
  const file = { name: "大.bin", size: 20 * SIZE, path };
  const { messageId } = (await chen.ask("message/sendMessage", { conversationId, file })).data;
  await act(conversationId);
  expect(await newest(lin, 9)).not.toContainEqual(expect.objectContaining({ messageId }));

  await vi.waitFor(async () => expect(await newest(lin, 1)).toMatchObject([{ messageId }]), 30_000);
  await chen.signIn("chenzhiyuan");
  expect(await newest(chen, 1)).toMatchObject([{ messageId, sendStatus: "sendOk" }]);
});

test("a file that is still on its way when its sender signs in again has not failed, and can be cancelled", async () => {
  const path = join(organisation.folder, "更大.bin");
  const size = 300 * SIZE;
  writeFileSync(path, "");
  truncateSync(path, size);
  const { messageId } = (await chen.ask("message/sendMessage", { conversationId, file: { name: "a.bin", size, path } }))
    .data;
  await chen.ask("profile/logout");
  await chen.signIn("chenzhiyuan");
  const own = async () => (await newest(chen, 9)).find((message) => message.messageId === messageId);
  expect(await own()).toMatchObject({ sendStatus: "sending" });
  await chen.ask("message/cancelUpload", { messageId });
  const cancelled = { sendStatus: "sendFail", msgErrorCode: TransferFailure.cancelled };
  await vi.waitFor(async () => expect(await own()).toMatchObject(cancelled), 10_000);
});

test("a folder arrives packed without the targets of its links, and stays a folder when forwarded", async () => {
  const path = join(organisation.folder, "方案");
  mkdirSync(join(path, "附件"), { recursive: true });
  writeFileSync(join(path, "附件", "说明.txt"), "第一版");
  writeFileSync(join(organisation.folder, "私人.txt"), "不给别人");
  symlinkSync(join(organisation.folder, "私人.txt"), join(path, "链接"));
  await lin.news();
  await send({ file: { name: "方案", size: 9, path } });
  const message = await vi.waitFor(async () => {
    const [last] = await newest(chen, 1);
    if (last?.contentType !== ContentType.CONTENT_FLODER) throw new Error("It is not there yet");
    return last;
  }, 10_000);
  const steps = (await lin.news()).filter((name) => name.startsWith("file/"));
  expect(steps.join()).toMatch(/^file\/onCompressStart,.*onCompressFinished,file\/onUploadStart,.*onUploadFinished$/);

  const saveFilePath = join(organisation.folder, "收到.zip");
  await chen.ask("message/downloadFile", { fileId: message.fileId, fileName: "方案", fileSize: 9, saveFilePath });
  const packed = readFileSync(saveFilePath);
  expect(packed.includes("方案/附件/说明.txt第一版")).toBe(true);
  expect(packed.includes("不给别人")).toBe(false);
  // ZIP archives are read from their end, which contains the number of entries and the place of their list.
  const end = packed.subarray(-22);
  expect([end.readUInt16LE(10), packed.readUInt32LE(end.readUInt32LE(16))]).toEqual([2, 0x02014b50]);

  const { fileId, size, contentType } = message;
  await send({ file: { name: "方案", size, fileId, isFolder: true } });
  expect(await newest(chen, 1)).toMatchObject([{ contentType, fileId, name: "方案" }]);
});

test("the reason why a file failed is stored: cancelled, or too large to be packed", async () => {
  const path = join(organisation.folder, "录像");
  mkdirSync(path, { recursive: true });
  writeFileSync(join(path, "会议.mp4"), "");
  truncateSync(join(path, "会议.mp4"), 2 ** 32);
  const failure = async () => (await newest(lin, 1))[0]!.msgErrorCode;
  const folder = { file: { name: "录像", size: 2 ** 32, path } };
  await send(folder);
  await vi.waitFor(async () => expect(await failure()).toBe(11), 10_000);

  truncateSync(join(path, "会议.mp4"), 2 ** 31);
  const { data } = await send(folder);
  await lin.ask("message/cancelCompress", { messageId: data.messageId });
  await vi.waitFor(async () => expect(await failure()).toBe(2), 10_000);
});

test("inside a record a picture keeps its address and a file its name", async () => {
  const said = { time: 1, conversationId, sender: CHEN, name: "陈志远" };
  const forwardMessages = [
    { ...said, image: { path: "address", width: 3, height: 2 } },
    { ...said, file: { name: "表.xlsx", size: 1, fileId: "f" } },
  ];
  await send({ forward: { title: "Group chat history", forwardMessages } });
  const messages = [
    { url: "address", path: "" },
    { name: "表.xlsx", from: "陈志远" },
  ];
  expect(await newest(chen, 1)).toMatchObject([{ forwardMessage: { title: "Group chat history", messages } }]);
});

test("a record lacks the messages that were recalled after they had been copied", async () => {
  const serverIds = [(await send(text("工资表密码"))).data.messageId, (await send(text("九点见"))).data.messageId];
  const forwardMessages = serverIds.map((serverId, at) => {
    return { time: 1, conversationId, sender: LIN, name: "林晓雨", serverId, ...text(String(at)) };
  });
  const forward = { title: "群聊", forwardMessages };
  await lin.ask("message/revokeMessage", { messageId: serverIds[0]! });
  await send({ forward });
  const messages = [expect.objectContaining({ richMessage: [{ text: "1" }] })];
  expect(await newest(chen, 1)).toMatchObject([{ forwardMessage: { count: 1, messages } }]);
  await lin.ask("message/revokeMessage", { messageId: serverIds[1]! });
  expect(await send({ forward })).toMatchObject({ message: "此消息已被撤回" });
});

const notaro = { title: "预算", description: "", url: "https://a.example/", imageUrl: "", notaro: "{}" };
const cabora = { name: "预算.xlsx", size: 1, storeId: "1", encryKey: "k", fileId: "f" };
const said = { time: 1, conversationId: "R:1" as ConversationId, sender: CHEN, name: "陈志远" };
const inRecord = (item: OutgoingRecordItem): OutgoingRecord => ({ title: "群聊", forwardMessages: [item] });

/** Replaced by the address of a document, which is different in each organisation. */
const ADDRESS = "https://a.example/address";

test.each<[string, OutgoingContent]>([
  ["a document", { notaro }],
  ["a document's address among words", text(`看看 ${ADDRESS} 吧`)],
  ["a link to a document", { link: { title: "预算", description: "", url: ADDRESS, imageUrl: "" } }],
  ["a file of the drive", { cabora }],
  ["a record in a record that holds one", { forward: inRecord({ ...said, ...inRecord({ ...said, notaro }) }) }],
])("%s cannot be sent to another company", async (_, given) => {
  const stored = openOrganisation(organisation.file);
  const [document] = documentsOf(stored, LIN);
  stored.close();
  const content: OutgoingContent = JSON.parse(JSON.stringify(given).replace(ADDRESS, document!.url));
  const { conversations } = (await lin.ask("conversation/getConversations", { filterType: "outerActive" })).data;
  const { conversationId: outside } = conversations[0]!;
  expect(await lin.ask("message/sendMessage", { conversationId: outside, ...content })).toMatchObject({
    code: 1,
    message: "Cabora消息暂不支持发送到外部聊天",
  });
  expect((await send(content)).code).toBe(0);
});

test("the organisation's limits apply to the real size on disk, whatever the caller says", async () => {
  const stored = openOrganisation(organisation.file);
  const limit = (bytes: number) =>
    stored.commit((change) => change.run`UPDATE policies SET value = ${bytes} WHERE key = 'maxTransferFileSize'`);
  const path = join(organisation.folder, "报价.bin");
  writeFileSync(path, Buffer.alloc(5000));
  const file = { name: "报价.bin", path, size: 1 };
  const folder = join(organisation.folder, "资料");
  mkdirSync(folder);
  writeFileSync(join(folder, "a.bin"), Buffer.alloc(5000));
  limit(1000);
  expect(await send({ file })).toMatchObject({ code: 1, message: "最大可发送文件大小1000B" });
  await send({ file: { name: "资料", path: folder, size: 1 } });
  await vi.waitFor(async () =>
    expect(await newest(lin, 1)).toMatchObject([{ sendStatus: "sendFail", msgErrorCode: 11 }]),
  );
  limit(0);
  expect((await send({ file })).code).toBe(0);

  const outside = stored.row<{
    id: string;
  }>`SELECT id FROM rooms JOIN seats ON room = id WHERE person = ${LIN} AND outside <> 'none' AND is_member`;
  const conversation = conversationOf(outside!.id as RoomId);
  const ask = (content: OutgoingContent) =>
    lin.ask("message/sendMessage", { conversationId: conversation, ...content });
  const MB = 1024 * 1024;
  const film = join(organisation.folder, "演示.mp4");
  writeFileSync(film, "");
  truncateSync(film, 21 * MB);
  const video = { size: "1", time: 1, width: 1, height: 1, previewImageUrl: "", path: film };
  expect(await ask({ video })).toMatchObject({ message: "外部沟通时，最大支持20M的视频" });
  truncateSync(path, 101 * MB);
  expect(await ask({ file })).toMatchObject({ message: "外部沟通时，最大支持100M的文件" });
  const said = {
    time: 1,
    sender: CHEN,
    name: "陈志远",
    conversationId,
    file: { ...file, fileId: "x", size: 101 * MB },
  };
  expect(await ask({ forward: { title: "x", forwardMessages: [said] } })).toMatchObject({
    message: "外部沟通时，最大支持100M的文件",
  });
  stored.close();
});
