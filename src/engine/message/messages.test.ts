/*
 * Drives several signed-in clients against one organisation and compares what each is answered,
 * told and shown. Helpers create chats, send texts and read pages or single records, while the
 * tests look at the result from the side of the sender, the receiver and an outsider. Clients and
 * data are shared by all tests, so events add up from test to test. Most tests therefore take a
 * client's `news` first, which leaves only later events for the next call, whereas `heard` still
 * returns the earlier ones.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [HE, DU, XIA, YU, LIN] = ["20000013", "20000038", "20000023", "20000019", "20000001"] as [
  UserId,
  UserId,
  UserId,
  UserId,
  UserId,
];
/**
 * As the content of an `atUser` part, this id mentions everybody in the chat instead of one
 * person.
 */
const EVERYBODY = "0" as UserId;

let he: Client;
let du: Client;
let xia: Client;

beforeAll(async () => {
  [he, du, xia] = (await Promise.all(["he", "du", "xia"].map((name) => organisation.client(name)))) as [
    Client,
    Client,
    Client,
  ];
  await he.signIn("hezijin");
  await du.signIn("duhengzhi");
  await xia.signIn("xiazhiqiu");
});

afterAll(() => organisation.close());

/**
 * He is always the creator and need not be listed. One other person gives a single chat, several
 * give a group, and a new group already contains one line that nobody sent with `say`.
 */
const createChat = async (userIds: UserId[], conversationName = "") =>
  (await he.ask("conversation/createConversation", { userIds, conversationName })).data.conversationId;

/**
 * A refusal is returned as a code instead of being thrown, so tests can expect either outcome. The
 * id is only of use when the code is 0.
 */
const say = async (client: Client, conversationId: ConversationId, text: string, more = {}) => {
  const texts = [{ type: "text" as const, content: text }];
  const { code, data, message } = await client.ask("message/sendMessage", { conversationId, texts, ...more });
  return { code, message, id: data.messageId };
};
/**
 * Ids come back newest first in both directions. Starting from "0" gives the newest page, another
 * id gives the messages older than it, or newer ones with `isNew`, and never that message itself.
 */
const page = async (
  client: Client,
  conversationId: ConversationId,
  firstMessageId: string,
  isNew = false,
  count = 3,
) => {
  const asked = { conversationId, firstMessageId: firstMessageId as MessageId, isNew, count };
  return (await client.ask("message/getConversationMessages", asked)).data.messages.map(({ messageId }) => messageId);
};
const record = async (client: Client, id: ConversationId) =>
  (await client.ask("conversation/getConversations", { filterType: "ids", conversationIds: [id] })).data
    .conversations[0]!;
/**
 * Gives undefined when this client's person may not see the message, which several tests rely on.
 */
const only = async (client: Client, id: MessageId) =>
  (await client.ask("message/getMessages", { messageIds: [id] })).data.messages[0];

test("a single chat appears for the other person with the first message", async () => {
  const id = await createChat([DU]);
  for (const client of [he, du, xia]) await client.news();
  // This looks at everything Du has heard since signing in, so the test has to run before any
  // other that makes a chat update for Du.
  expect(du.heard("conversation/update").flatMap(({ conversations }) => conversations)).toEqual([]);

  await say(he, id, "在吗？");

  expect(await he.news()).toEqual(
    expect.arrayContaining(["message/sending", "message/sendEnd", "conversation/update"]),
  );
  expect(await du.news()).toEqual(["message/receiveEnd", "conversation/update"]);
  expect(await xia.news()).toEqual([]);
  expect(du.heard("conversation/update").at(-1)!.conversations).toMatchObject([
    { conversationId: id, status: 0, unreadCount: 1 },
  ]);
  expect((await record(he, id)).unreadCount).toBe(0);
});

test("messages are read page by page without gaps, up to both ends", async () => {
  const id = await createChat([DU, XIA]);
  const sent: string[] = [];
  // Each new id goes to the front, because pages also list the newest message first.
  for (let count = 0; count < 7; count++) sent.unshift((await say(he, id, String(count))).id);
  const all = await page(he, id, "0", false, 50);
  // The last entry is left out of the comparison because it is the line from the creation of the
  // group. With the seven texts, `all` has eight entries, 0 to 7.
  expect(all.slice(0, -1)).toEqual(sent);

  expect(await page(he, id, "0")).toEqual(all.slice(0, 3));
  expect(await page(he, id, all[2]!)).toEqual(all.slice(3, 6));
  expect(await page(he, id, all.at(-1)!)).toEqual([]);
  // Going towards newer messages from entry 5, a page of three holds entries 2 to 4, the nearest
  // ones. Returning the newest three, 0 to 2, would leave a gap.
  expect(await page(he, id, all[5]!, true)).toEqual(all.slice(2, 5));
  expect(await page(he, id, all[1]!, true)).toEqual(all.slice(0, 1));
  expect(await page(he, id, all[0]!, true)).toEqual([]);
});

test("when two clients write at once, every message arrives once and in the same order", async () => {
  const id = await createChat([DU, XIA]);
  for (const client of [he, du, xia]) await client.news();
  const before = xia.heard("message/receiveEnd").length;
  const texts = Array.from({ length: 60 }, (_, index) => index);
  // Odd numbers are sent by He and even ones by Du, all without waiting, so both clients write 30
  // messages in competition.
  await Promise.all(texts.map((text) => say(text % 2 ? he : du, id, String(text))));
  await xia.news();

  const heard = xia
    .heard("message/receiveEnd")
    .slice(before)
    .flatMap(({ messages }) => messages);
  const ids = heard.map(({ messageId }) => messageId);
  // Messages are heard oldest first but paged newest first, hence the reversal. Equal lists show
  // that none is lost, repeated or swapped.
  expect(ids).toEqual((await page(he, id, "0", false, 60)).reverse());
  // BigInt compares ids exactly, where an ordinary number would lose digits above 2^53.
  const numbers = ids.map(BigInt);
  // After `slice(1)` the index is that of the predecessor: at index 0, `number` is the second id
  // and `numbers[0]` the first. The required distance also proves that the ids rise.
  for (const [index, number] of numbers.slice(1).entries()) {
    expect(number - numbers[index]!).toBeGreaterThanOrEqual(10_000n);
  }
  expect((await record(xia, id)).unreadCount).toBe(60);
  // He's own 30 messages do not count as unread for him, only the 30 from Du.
  expect((await record(he, id)).unreadCount).toBe(30);
});

test("unread counts and marks are separate for each reader and go when the message is recalled", async () => {
  const id = await createChat([DU, XIA]);
  const at = (userId: UserId) => [{ type: "atUser" as const, content: userId }];
  const named = await he.ask("message/sendMessage", { conversationId: id, texts: at(DU) });
  const { id: wanted } = await say(he, id, "收到请确认", { isNeedConfirm: true });
  const everybody = await he.ask("message/sendMessage", { conversationId: id, texts: at(EVERYBODY) });

  // `mentionIds` lists the message that names Du as well as the one to everybody, in the order of
  // sending.
  expect(await record(du, id)).toMatchObject({
    unreadCount: 3,
    hasAtMe: true,
    mentionIds: [named.data.messageId, everybody.data.messageId],
    hasAtAll: true,
    hasRecieptMessage: true,
  });
  // A mention of everybody does not set `hasAtMe`, which needs the person's own id.
  expect(await record(xia, id)).toMatchObject({ unreadCount: 3, hasAtMe: false, hasAtAll: true });
  expect(await record(he, id)).toMatchObject({
    unreadCount: 0,
    hasAtMe: false,
    hasAtAll: false,
    hasRecieptMessage: false,
  });

  await he.ask("message/revokeMessage", { messageId: everybody.data.messageId });
  await xia.ask("message/confirmMessage", { messageIds: [wanted] });
  // Only the recall lowers the count, from 3 to 2. Confirming a message removes the request for a
  // receipt but leaves the message unread in the chat.
  expect(await record(xia, id)).toMatchObject({ unreadCount: 2, hasAtAll: false, hasRecieptMessage: false });

  await du.ask("conversation/clearConfirmInviteMessageCount", { conversationId: id });
  // The opposite of clearing the chat: the marks go, while both remaining messages stay unread.
  expect(await record(du, id)).toMatchObject({ unreadCount: 2, hasAtMe: false, hasRecieptMessage: false });
  await du.ask("conversation/clearConversationUnreadCount", { conversationId: id });
  expect(await record(du, id)).toMatchObject({ unreadCount: 0 });
  await du.ask("conversation/markAsUnread", { conversationId: id });
  // Marking a chat without unread messages shows a count of 1, although no message became unread
  // again.
  expect(await record(du, id)).toMatchObject({ unreadCount: 1, markUnRead: true });
  expect((await record(xia, id)).unreadCount).toBe(2);
});

test("each reader is counted once, and only the sender's and the reader's clients are told", async () => {
  const id = await createChat([DU, XIA]);
  const sent = await say(he, id, "请看附件");
  expect(await only(he, sent.id)).toMatchObject({ readCount: 0, unreadCount: 2, sendStatus: "sendOk" });
  for (const client of [he, du, xia]) await client.news();

  for (let twice = 0; twice < 2; twice++) await du.ask("message/confirmMessage", { messageIds: [sent.id] });
  // Nobody reads their own messages.
  await he.ask("message/confirmMessage", { messageIds: [sent.id] });

  expect([await he.news(), await du.news(), await xia.news()]).toEqual([
    ["message/changeMessageState"],
    ["message/changeMessageState"],
    [],
  ]);
  // Neither Du's second confirmation nor He's own one is counted: of the two other members, one
  // has read the message and one has not.
  expect(await only(he, sent.id)).toMatchObject({ readCount: 1, unreadCount: 1 });
  expect((await he.ask("message/getConfirmMessageReaders", { messageId: sent.id })).data.users).toEqual([
    { userId: DU },
  ]);
  expect((await he.ask("message/getConfirmMessageUnreadUsers", { messageId: sent.id })).data.userIdList).toEqual([XIA]);
});

test("people who cannot see a message cannot see its readers", async () => {
  const id = await createChat([DU, LIN, XIA]);
  // Xia leaves before the message is sent, so it never becomes visible to her and she is not among
  // those who have yet to read it.
  await he.ask("conversation/removeConversationMembers", { conversationId: id, userIds: [XIA] });
  const { id: messageId } = await say(he, id, "请看附件");
  await du.ask("message/confirmMessage", { messageIds: [messageId] });

  expect((await xia.ask("message/getConfirmMessageReaders", { messageId })).data.users).toEqual([]);
  expect((await xia.ask("message/getConfirmMessageUnreadUsers", { messageId })).data.userIdList).toEqual([]);
  expect((await he.ask("message/getConfirmMessageUnreadUsers", { messageId })).data.userIdList).toEqual([LIN]);
});

test("only the sender can recall a message, and only for a while", async () => {
  const id = await createChat([DU, XIA]);
  const [early, late] = [await say(he, id, "说错了"), await say(he, id, "太晚了")];
  expect((await du.ask("message/revokeMessage", { messageId: early.id })).code).not.toBe(0);
  const file = openOrganisation(organisation.file);
  // The message is aged directly in the file, since the test cannot wait. 86460 seconds are a day
  // and one minute, which is past the time allowed for a recall.
  file.commit((change) => change.run`UPDATE messages SET time = time - 86460 WHERE id = ${late.id}`);
  file.close();
  const tooLate = { message: "消息已超过可撤回的时间" };
  expect(await he.ask("message/revokeMessage", { messageId: late.id })).toMatchObject(tooLate);
  await du.news();

  expect((await he.ask("message/revokeMessage", { messageId: early.id })).code).toBe(0);

  expect(await du.news()).toEqual(["message/didRevoked", "conversation/update"]);
  const revoked = await only(du, early.id);
  // `flag` is a field of bits, so the one for a recall is masked out and others may be set beside
  // it.
  expect(revoked!.flag & 32).toBe(32);
  expect(revoked!.revokeTime).toBeGreaterThan(0);

  // Xia's message is her own and new, so having left the group is the only reason for the refusal.
  const last = await say(xia, id, "再见");
  await he.ask("conversation/removeConversationMembers", { conversationId: id, userIds: [XIA] });
  const outside = { message: "你已不在该群聊中" };
  expect(await xia.ask("message/revokeMessage", { messageId: last.id })).toMatchObject(outside);
});

test("a recalled message cannot be forwarded", async () => {
  const id = await createChat([DU, XIA]);
  const { id: messageId } = await say(he, id, "说错了");
  const passOn = async () => (await du.ask("message/forwardMessage", { messageId, targetConversationId: id })).code;
  // The first attempt has to succeed, otherwise the failure after the recall would prove nothing.
  expect(await passOn()).toBe(0);
  await he.ask("message/revokeMessage", { messageId });
  expect(await passOn()).not.toBe(0);
});

test("a member who was muted since cannot send a failed message again", async () => {
  const conversationId = await createChat([DU, XIA]);
  const file = { name: "没有.txt", size: 1, path: join(organisation.folder, "没有.txt") };
  const { messageId } = (await du.ask("message/sendMessage", { conversationId, file })).data;
  // The command answers with an id before the file has been read, so the failure shows only later.
  // Muting Du earlier would refuse the message itself and leave nothing to send again.
  await vi.waitFor(async () => expect(await only(du, messageId)).toMatchObject({ sendStatus: "sendFail" }), 10_000);
  await he.ask("conversation/changeConversationGag", { conversationId, isOpen: true });

  expect((await du.ask("message/resendMessage", { messageId })).code).not.toBe(0);
  expect(await only(du, messageId)).toMatchObject({ sendStatus: "sendFail" });
});

test("deleting a message removes it for that person only", async () => {
  const id = await createChat([DU, XIA]);
  const [first, last] = [await say(he, id, "一"), await say(he, id, "二")];
  for (const client of [he, du]) await client.news();

  await du.ask("message/deleteMessages", { messageIds: [last.id] });

  expect(await du.news()).toEqual(["message/didDelete", "conversation/update"]);
  expect(await he.news()).toEqual([]);
  expect((await record(du, id)).lastMessageId).toBe(first.id);
  expect((await record(he, id)).lastMessageId).toBe(last.id);

  await du.ask("message/deleteConversationMessages", { conversationId: id });
  // A chat in which the person has no messages left reports "0" as its last message.
  expect((await record(du, id)).lastMessageId).toBe("0");
  expect(await page(du, id, "0")).toEqual([]);
  // He still has both texts and the line from the creation of the group.
  expect(await page(he, id, "0")).toHaveLength(3);
});

test("a muted member's message is refused with a line that only the member sees", async () => {
  const id = await createChat([DU, XIA]);
  await he.ask("conversation/changeConversationGag", { conversationId: id, isOpen: true });
  // Xia is exempted by name, so that the rule for all and the exception can be tested side by
  // side.
  await he.ask("conversation/modifyConversationMemberGapType", {
    conversationId: id,
    userIds: [XIA],
    disableSendMsg: false,
  });
  for (const client of [he, du, xia]) await client.news();

  expect((await say(du, id, "可以说话吗")).code).not.toBe(0);

  expect(await du.news()).toEqual(["message/receiveEnd", "conversation/update"]);
  const controlContent = "群主或群管理员已开启“全员禁言”";
  // The refusal reaches Du as a message in the chat, and the check below returns the same text and
  // type without sending anything.
  expect(du.heard("message/receiveEnd").at(-1)!.messages).toMatchObject([{ contentType: 1011, controlContent }]);
  expect([await he.news(), await xia.news()]).toEqual([[], []]);
  expect(await du.ask("message/canSendSessionMessage", { conversationId: id })).toMatchObject({
    controlContent,
    contentType: 1011,
  });
  expect((await say(xia, id, "我可以")).code).toBe(0);
  expect((await say(he, id, "我也可以")).code).toBe(0);
});

test("a person who must be asked first can be written to after agreeing", async () => {
  const yu = await organisation.client("yu");
  await yu.signIn("yuqinghe");
  const id = await createChat([YU]);
  expect((await say(he, id, "院长好")).code).not.toBe(0);

  await he.ask("message/sendChatPermissionsApply", { userId: YU, description: "汇报迁移进度" });
  await yu.news();
  const [application] = yu.heard("message/receiveEnd").at(-1)!.messages;
  // The application arrives in a conversation of its own, not in the single chat, which He may not
  // write to yet.
  expect(application).toMatchObject({ contentType: 63, conversationId: "Y:10050", applyUserId: HE, applyState: 0 });
  const { messageId } = application!;
  const { data: chat } = await yu.ask("conversation/createConversation", { userIds: [DU, YU], conversationName: "" });
  const passedOn = { targetConversationId: chat.conversationId, messageId, isForwardChatPermission: true };
  // Yu passes the application on, but the applicant must remain He, not the person who forwards
  // it.
  expect((await yu.ask("message/forwardMessage", passedOn)).data.messages).toMatchObject([{ applyUserId: HE }]);
  await yu.ask("message/confirmChatPermissions", { messageId });

  expect((await say(he, id, "院长好")).code).toBe(0);
  await he.news();
  expect(he.heard("message/approvedPermission").at(-1)!.messages).toMatchObject([{ applyState: 1 }]);

  // Each reads both in their own language, whoever has written them.
  await yu.ask("profile/setPreferedLanguage", { lang: "en_US" });
  // The language was changed after the application had been written, so an English title shows
  // that the text is made when it is read, not when it is stored.
  const { data: asked } = await yu.ask("message/getMessages", { messageIds: [messageId] });
  expect(asked.messages).toMatchObject([{ applyTitle: expect.stringMatching(/ would like to chat with you$/) }]);
  const page = { conversationId: id, count: 10, firstMessageId: "0" as MessageId, isNew: false };
  const { data: agreed } = await yu.ask("message/getConversationMessages", page);
  expect(JSON.stringify(agreed.messages)).toContain("You have agreed to chat. Save contact");
  const { data: accepted } = await he.ask("message/getConversationMessages", page);
  expect(JSON.stringify(accepted.messages)).toContain("对方已同意你的聊天申请，可收藏联系人");
});

test("a file arrives whole, and a path in its name is ignored", async () => {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-files-"));
  const path = join(folder, "方案.bin");
  // At 2,500,000 bytes the file is larger than two mebibytes, so progress can be reported before
  // it is complete.
  const bytes = Buffer.alloc(2_500_000, "青禾");
  writeFileSync(path, bytes);
  const id = await createChat([DU, XIA]);
  await du.news();

  const file = { name: "../../方案.bin", size: bytes.length, path };
  const { data } = await he.ask("message/sendMessage", { conversationId: id, file });
  await vi.waitFor(() => expect(du.heard("message/receiveEnd").at(-1)!.messages[0]!.messageId).toBe(data.messageId));
  // With the sender's file gone, Du can only get the bytes from what was uploaded.
  rmSync(folder, { recursive: true });

  const received = await only(du, data.messageId);
  // Narrows the union of message types, so that the fields of a file can be read below.
  if (received?.contentType !== 3) throw new Error("No file");
  const { fileId, name, size } = received;
  expect(received.path).toBe("");
  expect((await du.ask("message/getCachedFile", { fileCacheType: "file", fileId })).data.fileLocalPath).toBe("");

  const fileDownloadPath = join(organisation.folder, "下载");
  await du.ask("profile/OperationGeneralSetting", { operation: "modifyFileDownloadPath", fileDownloadPath });
  mkdirSync(fileDownloadPath);
  // Another file already has this name, so the download has to become `方案(1).bin` and must not
  // overwrite it.
  writeFileSync(join(fileDownloadPath, "方案.bin"), "别的文件");
  const asked = { fileId, fileName: name, fileSize: size, isNeedDownloadProgress: true };
  // Both requests run at the same time and must end in one file: they return the same path, and
  // only one finished download is reported.
  const [loaded, again] = await Promise.all([
    du.ask("message/downloadFile", asked),
    du.ask("message/downloadFile", asked),
  ]);
  expect(loaded.data.fileLocalPath).toBe(join(fileDownloadPath, "方案(1).bin"));
  expect(again.data).toEqual(loaded.data);
  expect(readFileSync(loaded.data.fileLocalPath).equals(bytes)).toBe(true);
  expect((await du.ask("message/getCachedFile", { fileCacheType: "file", fileId })).data).toEqual(loaded.data);
  expect(du.heard("file/onDownloadProgress")[0]?.current).toBe(1024 * 1024);
  expect(du.heard("file/onDownloadFinished")).toMatchObject([{ current: size, total: size, isSuccess: true }]);
  expect((await record(du, id)).unreadCount).toBe(1);
});

test("a file that cannot be read fails for its sender and reaches nobody", async () => {
  const id = await createChat([DU, XIA]);
  await du.news();
  const file = { name: "没有.txt", size: 5, path: join(organisation.folder, "没有.txt") };
  const { data } = await he.ask("message/sendMessage", { conversationId: id, file });
  // This counts all failures He has heard of in any test, so no earlier test may let one of his
  // messages fail.
  await vi.waitFor(() => expect(he.heard("message/sendFailed")).toHaveLength(1));
  expect(await only(he, data.messageId)).toMatchObject({ sendStatus: "sendFail", serverId: "0" });
  expect(await only(du, data.messageId)).toBeUndefined();
  expect(await du.news()).toEqual([]);

  // The file now exists under the same path, with 9 bytes instead of the announced 5. Sending
  // again keeps the id of the message and delivers it.
  writeFileSync(file.path, "来了。");
  expect((await he.ask("message/resendMessage", { messageId: data.messageId })).data.messageId).toBe(data.messageId);
  await vi.waitFor(async () => expect(await only(du, data.messageId)).toBeDefined());
});

test("only members can read and search a chat", async () => {
  const id = await createChat([DU]);
  const { id: sent } = await say(he, id, "预算是机密");
  const search = {
    searchType: "messagesInConver",
    conversationId: id,
    startTime: 0,
    endTime: 0,
    converKeywords: ["机密"],
    isNeedKeyword: true,
  } as const;
  // The keywords are copied because `as const` makes the array readonly, which the command does
  // not accept.
  const found = async (client: Client) =>
    (await client.ask("conversation/search", { ...search, converKeywords: [...search.converKeywords] })).data.totalSize;

  expect(await only(xia, sent)).toBeUndefined();
  expect(await page(xia, id, "0")).toEqual([]);
  // The single chat of He and Du is shared with other tests, so the keyword must not occur in
  // their texts, or Du would find more than one.
  expect([await found(du), await found(xia)]).toEqual([1, 0]);
  expect((await say(xia, id, "我也来")).code).not.toBe(0);
  // The target is Xia's chat with herself, so only her lack of access to the message can be the
  // reason for the refusal.
  const stolen = await xia.ask("message/forwardMessage", {
    targetConversationId: `S:${XIA}_${XIA}` as ConversationId,
    messageId: sent,
  });
  expect(stolen.code).not.toBe(0);
});

test("typing is reported to the other person only, until the message arrives", async () => {
  const id = await createChat([DU]);
  for (const client of [he, du, xia]) await client.news();
  const status = (conversationTypingStatus: 0 | 2 | 3) =>
    he.ask("conversation/setTypingConversationStatus", { conversationId: id, conversationTypingStatus });
  await status(0);
  await status(2);
  expect((await du.ask("conversation/getMemberTypingStatusInConversation", { conversationId: id })).data).toEqual({
    userTypeStatus: [{ userId: HE, typeStatus: 1 }],
  });
  await status(3);
  await du.news();
  // Three calls give two events: 0 and 2 together are reported as one start, and 3 as the end.
  expect(du.heard("conversation/memberTypingStatusDidChange").map(({ typeStatus }) => typeStatus)).toEqual([1, 0]);
  expect(he.heard("conversation/memberTypingStatusDidChange")).toEqual([]);
});
