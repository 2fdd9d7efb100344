/*
 * Checks what becomes of a content, an ordered list of texts and embeds: the messages made from
 * it, whether it can be sent, its one-line and plain texts, and how it is read from storage. It
 * also checks the pieces made from messages, copied words and dragged markup. The message table
 * sends its contents through `partsOf` and then `messageOf`, with `disk` answering for files.
 * `embed` makes new ids at each call, so the tests that build pieces anew compare kinds or plain
 * text, not whole embeds.
 */
import { expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import { type Content, displayText, embed, objectionTo, openEmbed, plainTextOf, readContent } from "./content.ts";
import { type Lookups, messageOf, partsOf } from "./outgoing.ts";
import { piecesOfMarkup, piecesOfSpokenText, piecesOfText, quotation } from "./richText.ts";

// Imported modules are evaluated before this line runs, so both stubs reach only code that reads
// these globals when it is called.
vi.stubGlobal("screen", { width: 1280 });
vi.stubGlobal("devicePixelRatio", 1);

/**
 * The value has no brackets. Sending and both text forms add them, which gives "[微笑]".
 */
const smile = embed("emotion", { value: "微笑", type: "pindo_emotion", src: "1.png" });
/**
 * The type "emoji" makes the value go out as the character itself, without brackets.
 */
const sun = embed("emotion", { value: "✨", type: "emoji", src: "2.png" });
/**
 * Only `userId` is sent, while the name serves display and plain text.
 */
const ann = embed("atBlot", { name: "安", userId: "7", type: "mention" });
/**
 * The path has a space and a character outside ASCII, and must reach the message unencoded.
 */
const picture = embed("image", { url: "/data/图 1.png", src: "/data/图 1.png" });
const say = (insert: string) => ({ insert });
const of = (...ops: Content["ops"]): Content => ({ ops });

/**
 * Answers by path alone. "/没有.png" cannot be measured or found, so it is "gone". "/data/没有.png"
 * cannot be measured but is found, so it is "unreadable".
 */
const disk: Lookups = {
  measurePicture: async (path) => (path.includes("没有") ? { width: -1, height: -1 } : { width: 3, height: 2 }),
  lookAtFile: async (path) => (path.startsWith("/data/") ? { path, size: 12, isFolder: false } : undefined),
  lookAtDriveFile: async (fileId) =>
    fileId === "d" ? { name: "表", size: 5, storeId: "s", dfsStoreId: "dfs", encryKey: "KEY" } : undefined,
};
/**
 * `Promise.all` keeps the order of the parts, so the results can be compared as a list.
 */
const sentAs = (...ops: Content["ops"]) => Promise.all(partsOf(of(...ops)).map((pieces) => messageOf(pieces, disk)));

const text = (content: string) => ({ type: "text", content });
const image = { image: { path: "/data/图 1.png", width: 3, height: 2 } };

// Each row has a name, the pieces and the expected messages, where a bare word is the reason why a
// part cannot be sent. In the line break row the space before 一 stays, because the start loses
// only line breaks, while the end loses spaces too.
test.each([
  [
    "words, faces and people are one",
    [say("看"), smile, sun, ann, say("\n")],
    [
      {
        texts: [
          text("看"),
          { type: "emotion", emotionType: "pindo_emotion", content: "[微笑]" },
          { type: "emotion", emotionType: "emoji", content: "✨" },
          { type: "atUser", content: "7" },
        ],
      },
    ],
  ],
  [
    "a picture parts them",
    [say("前"), picture, say("后\n")],
    [{ texts: [text("前")] }, image, { texts: [text("后")] }],
  ],
  [
    "line breaks around a text are left out, those in it stay",
    [say("\n\n 一\n\n二 \n\n")],
    [{ texts: [text(" 一\n\n二")] }],
  ],
  ["nothing but a picture", [picture, say("\n")], [image]],
  ["two pictures", [picture, picture, say("\n")], [image, image]],
  [
    "a file from this machine, as large as it is by now",
    [embed("file", { title: "表.xlsx", size: "1", url: "file:///data/表.xlsx" })],
    [
      {
        file: {
          name: "表.xlsx",
          size: 12,
          path: "/data/表.xlsx",
          isFolder: false,
          isNeedUploadProgress: true,
          isNeedCompressProgress: true,
        },
      },
    ],
  ],
  [
    "a file that the server has",
    [embed("file", { title: "表.xlsx", size: "12", url: "./", fileId: "f", messageId: "9" })],
    [
      {
        file: {
          name: "表.xlsx",
          size: 12,
          fileId: "f",
          isFolder: false,
          isNeedUploadProgress: true,
          isNeedCompressProgress: true,
        },
        messageId: "9",
      },
    ],
  ],
  ["a file that is nowhere", [embed("file", { title: "表.xlsx", url: "./" })], ["gone"]],
  ["a picture that is gone", [embed("image", { url: "/没有.png" })], ["gone"]],
  ["a picture that is none", [embed("image", { url: "/data/没有.png" })], ["unreadable"]],
  ["a file that has left the drive", [embed("Cabora", { fileId: "gone" })], ["gone"]],
  ["the mark that old drafts have", [embed("needConfirm", {}), say("\n")], []],
  [
    "a place without a zoom",
    [embed("location", { title: "园区", address: "路 1", longitude: "113.5", latitude: "22.1", zoom: "0" })],
    [{ location: { title: "园区", name: "路 1", longitude: 113.5, latitude: 22.1, icon: "", zoom: 14 } }],
  ],
  [
    "a collected sticker",
    [embed("emotionCustom", { groupId: "collection", fileId: "!=!=:s", emotionId: "4", width: "80" })],
    [
      {
        texts: [{ type: "applicationEmotion", content: "表情" }],
        applicationEmotion: { fileId: "s", isCustomer: true, width: 80, height: 0 },
      },
    ],
  ],
])("the messages made from a text: %s", async (_, ops, messages) => {
  expect(await sentAs(...ops)).toEqual(messages);
});

// The limit applies after blanks at the end are dropped: 4000 letters with blanks behind them
// pass, 4001 letters do not. The last row reaches 4001 through the face.
test.each([
  ["nothing", [say("\n")], "不能发送空白消息"],
  ["spaces", [say(" \n \n")], "不能发送空白消息"],
  ["a picture alone", [picture, say("\n")], undefined],
  ["4000 letters and blanks behind them", [say(`${"a".repeat(4000)}  \n\n`)], undefined],
  ["4001 letters", [say("a".repeat(4001))], "发送消息内容超长，请分条发送"],
  ["a face counts as one letter", [say("a".repeat(4000)), smile, say("\n")], "发送消息内容超长，请分条发送"],
])("whether a text can be sent: %s", (_, ops, objection) => {
  // `undefined` means that the content can be sent.
  expect(objectionTo(of(...ops))).toBe(objection);
});

// The two forms differ on purpose in this content: the row drops line breaks and puts a space
// after the name, while plain text keeps the breaks, has no such space and gives nothing for the
// picture and the file.
test("drafts in the list have a word for every attachment, and other programs get plain text", () => {
  const content = of(say("一\n二"), smile, sun, ann, picture, embed("file", { title: "表.xlsx" }), say("\n"));
  expect(displayText(content)).toBe("一二[微笑][表情]@安 [图片][表.xlsx]");
  expect(plainTextOf(content)).toBe("一\n二[微笑]✨@安\n");
});

test("stored content is read unchanged, and anything else is left out", () => {
  const content = of(say("一"), picture, ann, say("\n"));
  expect(readContent(JSON.parse(JSON.stringify(content)))).toEqual(content);
  // One example for each thing that is dropped: formatting beside a text, an unknown kind, unknown
  // fields inside and outside `data`, the text "undefined", a field that is a number, an op
  // without an insert, and null.
  const odd = {
    ops: [
      { insert: "a", attributes: { bold: true } },
      { insert: { script: { data: {} } } },
      { insert: { image: { data: { url: "/a.png", onerror: "x", alt: "undefined", type: 3 }, onclick: "x" } } },
      { retain: 1 },
      null,
    ],
  };
  expect(readContent(odd)).toEqual({ ops: [{ insert: "a" }, { insert: { image: { data: { url: "/a.png" } } } }] });
  // A string has no `ops`, so the result is an empty content and not an error.
  expect(readContent("text")).toEqual({ ops: [] });
});

test("editing a message again restores its faces and mentions, and quoting mentions nobody", () => {
  // "[没有]" names no known face and is missing from all results below.
  const said = [
    { text: "你好" },
    { emotion: "[微笑]" },
    { emotion: "[没有]" },
    { atUserId: "7" as UserId, atUserName: "安" },
  ];
  // With nothing behind it, the restored mention is followed by a space.
  expect(plainTextOf(of(...piecesOfText(said)))).toBe("你好[微笑]@安 ");
  // When a text follows, no space is added, whether or not the text begins with one.
  for (const text of [" 请看", "请看"]) {
    expect(plainTextOf(of(...piecesOfText([...said, { text }])))).toBe(`你好[微笑]@安${text}`);
  }
  // With `isTagged` the markup is read: the link becomes its words with the address in brackets,
  // and `<br>` a line break.
  const quoted = quotation([...said, { text: '<a href="https://a.example">见</a><br>' }], { isTagged: true });
  // The name stays as plain text, so sending the quotation has no user id to mention.
  expect(quoted.some(({ insert }) => typeof insert !== "string" && "atBlot" in insert)).toBe(false);
  expect(plainTextOf(of(...quoted))).toBe("“你好[微笑]@安 见[https://a.example]\n”\n------\n");
});

/**
 * Keeps texts as they are and reduces embeds to their `type`, so expected lists mix words with
 * types and random ids play no part.
 */
const kindsOf = (pieces: Content["ops"]) =>
  pieces.map(({ insert }) => (typeof insert === "string" ? insert : openEmbed(insert)[1].type));

// Rows hold functions, so an error while reading fails that row alone. The family is several
// characters joined into one and must not be split. "[1]" names no face and stays text, and so
// does `<b>&amp;`, undecoded.
test.each([
  [
    "an emoji with a picture, and a family without",
    () => piecesOfText([{ text: "a✨👨‍👩‍👧" }]),
    ["a", "emoji", "👨‍👩‍👧"],
  ],
  ["copied words name faces", () => piecesOfSpokenText("[微笑]a[1]"), ["pindo_emotion", "a", "[1]"]],
  [
    "dragged markup has faces and links, and nothing else",
    () =>
      piecesOfMarkup(
        '<b>&amp;<img class="message_item_emotion" src="static/image/emotion/pindo/1@2x.png">' +
          '<span class="span_link_msg" style="" data-convtype="R" href="https://a.example">https://a.example</span>',
      ),
    ["<b>&amp;", "pindo_emotion", "https://a.example"],
  ],
])("pieces of a text: %s", (_, read, kinds) => {
  expect(kindsOf(read())).toEqual(kinds);
});
