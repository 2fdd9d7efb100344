/*
 * Checks which contents are accepted for sending and how stored ones are read back, mostly with
 * one client that sends and another that receives. Both share one organisation and one
 * conversation through the whole run, so messages pile up from test to test. The tests therefore
 * look at the newest messages or the latest pushes, not at totals. Contents that should not come
 * from a client are handed straight to the reading function or written into the organisation's
 * file.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { OutgoingContent } from "../../bridge/commands/message.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { damagedContents, malformedContents, oddContents, writeUnchecked } from "../testing/malformed.ts";
import { readable } from "./checking.ts";

const organisation = createOrganisation();
const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];
const conversationId = `S:${LIN}_${CHEN}` as ConversationId;
let lin: Client;
let chen: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
  chen = await organisation.signedIn("chenzhiyuan");
});

afterAll(() => organisation.close());

const send = (content: object) => lin.ask("message/sendMessage", { conversationId, ...(content as OutgoingContent) });
/**
 * Reversed so that the oldest of the page comes first: index 0 is the earliest message, at(-1) the
 * latest.
 */
const newest = async (client: Client, count: number) => {
  const page = { conversationId, count, firstMessageId: "0", isNew: false } as const;
  return (await client.ask("message/getConversationMessages", page)).data.messages.reverse();
};

test("malformed messages are refused with a reason and reach nobody", async () => {
  // Takes up whatever was pending, so that the empty list at the end speaks only of the refused
  // messages.
  await chen.news();
  const before = await newest(lin, 1);
  const answers: Record<string, string> = {};
  for (const [what, given] of malformedContents) {
    const { code, message } = await send(given);
    // Answers are gathered by name and compared in one go, so a failure shows every content that
    // was wrongly sent or got another reason.
    answers[what] = code === 0 ? "sent" : (message ?? "no reason");
  }
  const TOO_LONG = "发送消息内容超长，请分条发送";
  // The general reason is the default for each content, and the entries spread before the named
  // ones are overridden by them. A named entry must match a name in malformedContents exactly, or
  // the comparison fails on a key that no answer has.
  const expected = malformedContents.map(([what]) => [what, "消息内容有误，无法发送"]);
  expect(answers).toEqual({
    ...Object.fromEntries(expected),
    "no text": "不能发送空白消息",
    "a letter too many": TOO_LONG,
    "a letter too many, which is a face": TOO_LONG,
    "200,000 letters": TOO_LONG,
    "200,000 line breaks": TOO_LONG,
    "a record with a letter too many": TOO_LONG,
  });
  expect(await newest(lin, 1)).toEqual(before);
  expect(await chen.news()).toEqual([]);
});

const said = { time: 1, sender: CHEN, uin: CHEN, from: "陈志远", name: "陈志远", conversationId };
const text = (content: string) => ({ type: "text", content }) as const;
const page = { title: "方案", description: "第一版", url: "https://x.example/1", imageUrl: "" };
const film = { size: "8400000", time: 42, width: 640, height: 360, previewImageUrl: "p", videoId: "v" };

// The last number is the contentType that must arrive. It does not simply follow from the field
// used: the sticker also has texts but arrives as 29 instead of 0, and the document shares 13 with
// the link.
test.each<[what: string, given: OutgoingContent, kind: number]>([
  ["the longest text, with white space behind it", { texts: [text(`${"字".repeat(4000)}  \n`)] }, 0],
  ["thousands of faces", { texts: Array(4000).fill({ type: "emotion", content: "[破涕为笑]" }) }, 0],
  [
    "a text with a face, an emoji and mentions",
    {
      texts: [
        { type: "atUser", content: "0" },
        text(" 好"),
        { type: "emotion", emotionType: "emoji", content: "👨‍👩‍👧‍👦" },
        { type: "atUser", content: CHEN },
      ],
    },
    0,
  ],
  [
    "a sticker",
    {
      texts: [{ type: "applicationEmotion", content: "表情" }],
      applicationEmotion: { fileId: "f", isCustomer: false, groupId: "g", emotionId: 3, width: 0, height: 0 },
    },
    29,
  ],
  ["a file that the server has", { file: { name: "表.xlsx", size: 1, fileId: "f" } }, 3],
  ["a film that the server has", { video: film }, 5],
  ["a link", { link: page }, 13],
  ["a document", { notaro: { ...page, notaro: JSON.stringify({ documentType: 1, mainid: "1", extra: [1] }) } }, 13],
  ["a place", { location: { title: "南门", name: "学院路 1 号", longitude: 116.3, latitude: 39.9, zoom: 14 } }, 6],
  ["a file of the drive", { cabora: { name: "表", size: 5, fileId: "d", storeId: "s", encryKey: "k" } }, 221],
  [
    "a record of all that, with a record in it",
    {
      forward: {
        title: "群聊",
        sender: LIN,
        forwardMessages: [
          { ...said, image: { path: "address", width: 3, height: 2 } },
          { ...said, texts: [text("好")] },
          { ...said, video: film },
          { ...said, link: page },
          { ...said, title: "群聊", forwardMessages: [{ ...said, title: "群聊", forwardMessages: [] }] },
        ],
      },
    },
    4,
  ],
])("%s is accepted and arrives", async (_, given, kind) => {
  const { code, data } = await send(given);
  expect(code).toBe(0);
  const [message] = await newest(chen, 1);
  expect(message).toMatchObject({ messageId: data.messageId, contentType: kind });
  // The receiver forwards the message back into the same conversation, so the stored form must
  // also serve as the source of a new message without changing its kind.
  const passedOn = await chen.ask("message/forwardMessage", {
    targetConversationId: conversationId,
    messageId: data.messageId,
  });
  expect(passedOn.data.messages).toMatchObject([{ contentType: kind }]);
});

test("invisible characters in a file name cannot hide its real ending", async () => {
  // U+202E makes the text after it run from right to left, so this name would be displayed as
  // 照片exe.jpg although it ends in .exe.
  await send({ file: { name: "照片\u202egpj.exe", size: 1, fileId: "f" } });
  expect(await newest(chen, 1)).toMatchObject([{ name: "照片gpj.exe" }]);
});

test("unusual messages of the right form can be read", () => {
  const kinds = oddContents.map(([what, stored]) => [what, readable(stored).contentType]);
  expect(kinds).toEqual(oddContents.map(([what, stored]) => [what, JSON.parse(stored).contentType]));
});

test("unknown kinds of newer clients are reported as such and not as damaged, also inside a record", () => {
  const future = { title: "x", richMessage: 5 };
  const record = {
    title: "会",
    messages: [
      { ...future, type: 4711 },
      { type: 0, richMessage: [{ text: "好" }] },
    ],
  };
  const read = (content: object) => readable(JSON.stringify(content));
  // The comparison is exact, so title and richMessage must be gone from the result. Kind 78 keeps
  // its own number, unlike 4711, but loses its other fields too.
  expect(read({ ...future, contentType: 4711 })).toEqual({ contentType: ContentType.UNSUPPORTED });
  expect(read({ ...future, contentType: 78 })).toEqual({ contentType: ContentType.kMinProgrameShareMsg });
  // Inside a record only the unknown entry is replaced. The record's own kind and the text next to
  // it must survive.
  for (const contentType of [ContentType.FORWARD, ContentType.MVFORWARD])
    expect(read({ contentType, forwardMessage: record })).toMatchObject({
      contentType,
      forwardMessage: { messages: [{ type: ContentType.UNSUPPORTED }, { richMessage: [{ text: "好" }] }] },
    });
  // A kind that is not a whole number from 0 up counts as damage, not as something newer. The
  // string "4711" fails as well, though the number 4711 is merely unsupported.
  for (const contentType of ["4711", -1, 0.5, null])
    expect(read({ ...future, contentType })).toEqual({ contentType: ContentType.UNREADABLE });
});

test("a damaged message is replaced by a text that says so, and the others are shown", async () => {
  await send({ texts: [text("前")] });
  await send({ cabora: { name: "表", size: 5, fileId: "good", storeId: "s", encryKey: "k" } });
  const stored = openOrganisation(organisation.file);
  // Written in the order of damagedContents, on which the comparison by index below relies.
  for (const [, content] of damagedContents) writeUnchecked(stored, { conversationId, sender: CHEN, stored: content });
  stored.close();
  await send({ texts: [text("后")] });

  // The three extra messages are the text and the drive file before the damaged ones and the text
  // after them. With 5 damaged contents, 8 messages are read and slice(2, -1) keeps indices 2 to
  // 6.
  const messages = await newest(lin, damagedContents.length + 3);
  expect(messages[0]).toMatchObject({ richMessage: [{ text: "前" }] });
  expect(messages.at(-1)).toMatchObject({ richMessage: [{ text: "后" }] });
  const kinds = messages.slice(2, -1).map(({ contentType }, index) => [damagedContents[index]![0], contentType]);
  expect(kinds).toEqual(damagedContents.map(([what]) => [what, ContentType.UNREADABLE]));
  await lin.news();
  const heard = lin.heard("message/receiveEnd").flatMap((push) => push.messages);
  // The damaged messages must be the last ones pushed to this client. Its own closing text, though
  // sent later, must not be among these pushes, or the slice would shift by one.
  expect(heard.slice(-damagedContents.length).map(({ contentType }) => contentType)).toEqual(
    kinds.map(([, kind]) => kind),
  );
});

test("an event that cannot be read does not block the others", async () => {
  const stored = openOrganisation(organisation.file);
  stored.commit((change) => {
    // The brace alone breaks off as JSON, while null and {} parse but describe no message. All are
    // stored before the good message, so its event comes after them.
    for (const event of ["", "{", "null", "{}"])
      change.run`INSERT INTO events (kind, event) VALUES ('messagesSent', ${event})`;
  });
  stored.close();
  const { data } = await send({ texts: [text("还在")] });
  await chen.news();
  const heard = chen.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  expect(heard.at(-1)).toMatchObject({ messageId: data.messageId });
});
