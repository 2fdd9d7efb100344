/*
 * Checks how received files are named, then how they are listed page by page, sorted, filtered and
 * forwarded through the commands of one signed-in client. The setup leaves three file messages in
 * a shared conversation, and the paging and sorting tests count on exactly these. The forwarding
 * test adds messages to that conversation and stands after them. The last test uses a conversation
 * of its own and writes straight into the organisation's file, since it needs messages with
 * damaged content.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { roomOf } from "../conversation/rooms.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { safeName } from "./files.ts";
import { post } from "./posting.ts";

const organisation = createOrganisation();
const [LIN, CHEN, XIA] = ["20000001", "20000002", "20000023"] as [UserId, UserId, UserId];
let lin: Client;
let id: ConversationId;

beforeAll(async () => {
  lin = await organisation.client("lin");
  await lin.signIn("linxiaoyu");
  const { data } = await lin.ask("conversation/createConversation", { userIds: [CHEN, LIN], conversationName: "" });
  id = data.conversationId;
  // Without this, earlier messages of the conversation could enter the exact totals and lists
  // below.
  await lin.ask("message/deleteConversationMessages", { conversationId: id });
  const files = ["方案2.docx", "方案10.docx", "报价.xlsx"];
  // The organisation already has these files.
  for (const [index, name] of files.entries()) {
    // Awaited one by one, so the order of sending is fixed. The sizes become 0, 10 and 20, which
    // gives sorting by size a single right answer.
    await lin.ask("message/sendMessage", { conversationId: id, file: { name, size: 10 * index, fileId: name } });
  }
});

afterAll(() => organisation.close());

/**
 * Each character takes three bytes in UTF-8, so 90 of them make 270, more than the 240 that
 * `safeName` allows.
 */
const CHINESE = "青".repeat(90);

// The limit counts bytes, and only whole characters are dropped. With ".docx", 78 characters give
// 234 + 5 = 239 bytes, and one more would give 242. In the last row the ending is longer than 20,
// so it does not count as an extension and is cut like the rest: 2 + 79 × 3 = 239.
test.each([
  ["../../.bashrc", ".bashrc"],
  ["C:\\a\\b.txt", "C:_a_b.txt"],
  ["-rf", "-rf"],
  ["a#b%20c.pdf", "a#b%20c.pdf"],
  ["上\n下.txt", "上 下.txt"],
  ["发票\u202efdp.exe", "发票fdp.exe"],
  ["..", "file"],
  [`${CHINESE}.docx`, `${CHINESE.slice(0, 78)}.docx`],
  [`a.${CHINESE}`, `a.${CHINESE.slice(0, 79)}`],
])("a file named %j is received as %j", (name, safe) => {
  expect(safeName(name)).toBe(safe);
});

test("files are read page by page in both directions from a given one", async () => {
  // Without an anchor the page starts at the newest file. Direction 1 leads to older files, -1 to
  // newer ones.
  const page = async (anchor?: MessageId, direction: 1 | -1 = 1) => {
    const lastFileid = anchor && ({ originType: 0, msgId: anchor } as const);
    const asked = { conversationId: id, direction, lastFileid, pageCount: 2 };
    return (await lin.ask("message/getConversationFiles", asked)).data;
  };
  const newest = await page();
  expect(newest).toMatchObject({ totalSize: 3, reqIndex: 0, files: [{ name: "报价.xlsx" }, { name: "方案10.docx" }] });
  // The middle one of the three files, so there is exactly one on either side. The anchor itself
  // is in neither page.
  const [, second] = newest.files;
  expect((await page(second!.messageId)).files).toMatchObject([{ name: "方案2.docx" }]);
  expect(await page(second!.messageId, -1)).toMatchObject({ reqIndex: 1, files: [{ name: "报价.xlsx" }] });
});

// Direction 1 puts the largest or newest first, -1 turns this round. Digits in names compare as
// numbers, so 2 comes before 10.
test.each([
  [{ sortType: "fileName", direction: -1 }, ["报价.xlsx", "方案2.docx", "方案10.docx"]],
  [{ sortType: "fileSize", direction: 1 }, ["报价.xlsx", "方案10.docx", "方案2.docx"]],
  [{ keywords: ["方案"], direction: 1 }, ["方案10.docx", "方案2.docx"]],
] as const)("files sorted and filtered by %o", async (wanted, names) => {
  // The default gives every row a `keywords` property, so it can be taken out of those that have
  // none.
  const { keywords, ...order } = { keywords: undefined, ...wanted };
  const asked = { conversationId: id, fileType: "file" as const, pageIndex: 1, pageCount: 10, ...order };
  const { data } = await lin.ask("message/getConversationFilesByMatchConditions", {
    ...asked,
    keywords: keywords && [...keywords],
  });
  expect(data.files.map(({ name }) => name)).toEqual(names);
});

test("several messages are forwarded as one record, and a picture can be forwarded out of it", async () => {
  const sticker = { fileId: "cat", isCustomer: true, width: 9, height: 9 };
  const image = { path: "", width: 1000, height: 250 };
  const sent = [
    { texts: [{ type: "text" as const, content: "看图" }] },
    { image },
    { texts: [], applicationEmotion: sticker },
  ];
  const dictionary = [];
  for (const content of sent) {
    const { data } = await lin.ask("message/sendMessage", { conversationId: id, ...content });
    dictionary.push({ messageId: data.messageId, senderName: "林晓雨" });
  }
  const target = { targetConversationId: `S:${LIN}_${CHEN}` as ConversationId };
  const combined = await lin.ask("message/forwardMessage", {
    ...target,
    messageSenderNameDictionary: dictionary,
    isCombinedAsSingleMessage: true,
  });
  const [record] = combined.data.messages;
  // Narrows the type too: `forwardMessage` can be read only after this check.
  if (record?.contentType !== 4) throw new Error("No record");
  // The types follow the order of sending: text, picture, sticker.
  expect(record.forwardMessage).toMatchObject({
    title: "陈志远和林晓雨的聊天记录",
    messages: [{ type: 0 }, { type: 1 }, { type: 29 }],
  });

  const media = { messageType: 1 as const, fileId: "", url: "", name: "", path: "", netStatus: 0 };
  // The id is that of the whole record, and `media` has no width. The 1000 expected below
  // therefore has to come from the picture inside the record.
  const single = { ...target, messageId: record.messageId, singleMediaForwardMessage: media };
  expect((await lin.ask("message/forwardMessage", single)).data.messages).toMatchObject([
    { contentType: 1, width: 1000 },
  ]);
});

test("files of the drive and documents are listed too, and an unreadable message does not end the list", async () => {
  const { data } = await lin.ask("conversation/createConversation", {
    userIds: [CHEN, LIN, XIA],
    conversationName: "",
  });
  const conversationId = data.conversationId;
  const file = openOrganisation(organisation.file);
  const room = roomOf(conversationId, LIN);
  const written = { room, sender: LIN, session: undefined };
  const notaro = { documentType: 0, mainid: "", mainidDesc: "" };
  const link = { contentType: 13, url: "https://a.example/", previewImageUrl: "", description: "预算" } as const;
  const inDrive = { contentType: 221, cabora: { storeId: "1", encryKey: "" }, size: 7, fileId: "drive-1" } as const;
  const names = file.commit((change) => {
    post(change, { ...written, content: { ...inDrive, name: "云盘里的预算.xlsx" } });
    post(change, { ...written, content: { ...link, title: "预算说明", notaro } });
    // Has the keyword in its title but no `notaro`, so it must appear in neither list.
    post(change, { ...written, content: { ...link, title: "预算网页" } });
    for (let at = 1; at <= 9; at++) post(change, { ...written, content: { ...inDrive, name: `${at}.txt` } });
    // Replaces only the content. The rows stay in the room, so the listing still meets them and
    // has to pass over them.
    change.run`UPDATE messages SET content = '{"size":"x"}' WHERE room = ${room} AND words IN ('2.txt', '3.txt', '7.txt')`;
    // Newest first, as the pages are expected.
    return ["9", "8", "6", "5", "4", "1"].map((at) => `${at}.txt`).concat("预算说明", "云盘里的预算.xlsx");
  });
  file.close();
  const asked = { conversationId, fileType: "file", direction: 1 } as const;
  const page = async (pageIndex: number, keywords?: string[]) => {
    const found = { ...asked, pageIndex, pageCount: 4, keywords };
    return (await lin.ask("message/getConversationFilesByMatchConditions", found)).data.files;
  };
  const pages = [await page(1), await page(2), await page(3)];
  // Skipped messages must not shorten a page: the first holds 9, 8, 6 and 5, although 7 lies
  // between them. The eight names fill two pages, and the third is empty.
  expect(pages.map((files) => files.map(({ name }) => name))).toEqual([names.slice(0, 4), names.slice(4), []]);
  // `toMatchObject` also compares the length of arrays, so a third result would fail. The document
  // has no size of its own and is listed with 0.
  expect(await page(1, ["预算"])).toMatchObject([
    { size: 0, notaro },
    { size: 7, fileId: "drive-1" },
  ]);
});
