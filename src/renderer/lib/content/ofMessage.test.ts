/*
 * Checks that a message can be put into a draft, stored, read again and sent with its content
 * intact. `passOn` takes this whole way and returns the stored text, the line for the
 * conversation's row and the outgoing message. The messages hold the word SECRET where keys and
 * share codes would be: it must be absent from the stored text and present again in what is sent.
 */
import { expect, test, vi } from "vitest";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { ContentType, MessageFlag } from "../../../common/codes/message.ts";
import type { Viewer } from "../conversation/userNames.ts";
import { displayText, readContent } from "./content.ts";
import { piecesOfMessage } from "./ofMessage.ts";
import { type Lookups, messageOf } from "./outgoing.ts";

// Vitest moves this call above the imports, so the modules under test get this pool. It knows no
// users, so names have to come from the messages.
vi.mock("../userPool.ts", () => ({ userPool: { getsByUserIdArr: async () => ({}) } }));

/**
 * No file is found on this machine, so files and folders below have to go out by `fileId`. The
 * drive gives back the asked id as `dfsStoreId`, which shows in the result that the right id was
 * asked for.
 */
const lookups: Lookups = {
  measurePicture: async () => ({ width: 3, height: 2 }),
  lookAtFile: async () => undefined,
  lookAtDriveFile: async (fileId) => ({ name: "表", size: 5, storeId: "s", dfsStoreId: fileId, encryKey: "SECRET" }),
};

/** Sends a message's content through a stored draft. */
async function passOn(message: object) {
  // Turning the pieces into JSON drops undefined fields, as storing a draft would.
  const stored = JSON.stringify({ ops: await piecesOfMessage(message as PageMessage, {} as Viewer) });
  const content = readContent(JSON.parse(stored));
  // All pieces go into one message without `partsOf`, so a case here may only give pieces that
  // belong together.
  return { stored, shown: displayText(content), sent: await messageOf(content.ops, lookups) };
}

const link = { contentType: ContentType.LINK, title: "题", description: "说明", url: "https://a.example/" };
/**
 * The code stands in the address and in `notaro`, and has to leave and return in both.
 */
const document = { ...link, url: "https://a.example/doc?docid=1&scode=SECRET", notaro: { shareCode: "SECRET" } };
/**
 * The key in the message is never used: the one that is sent comes from the lookup.
 */
const driveFile = {
  contentType: ContentType.kContentFileQZTARNZoqDisk,
  name: "表",
  size: 5,
  fileId: "d",
  cabora: { storeId: "s", encryKey: "SECRET" },
};
const film = { contentType: ContentType.VIDEO, size: 9, videoDuration: 4, videoWidth: 3, videoHeight: 2 };
const sentDocument = { notaro: { url: document.url, notaro: '{"shareCode":"SECRET"}' } };

// Each row has a name, the message, its words in the row of the conversation and the part of the
// outgoing message that matters. The two films differ in `isSaasMessage`: with it, the path and
// the local preview are sent although there is a `videoId`.
test.each([
  ["a link", link, "[链接]", { link: { title: "题", description: "说明", url: link.url } }],
  ["a document", document, "[链接]", sentDocument],
  [
    "a file of the drive",
    driveFile,
    "[链接]",
    { cabora: { name: "表", fileId: "d", storeId: "s", encryKey: "SECRET" } },
  ],
  [
    "a file that was not fetched",
    { contentType: ContentType.FILE, messageId: "9", name: "a.txt", size: 2, fileId: "f" },
    "[a.txt]",
    { messageId: "9", file: { name: "a.txt", size: 2, fileId: "f" } },
  ],
  [
    "a folder",
    { contentType: ContentType.CONTENT_FLODER, messageId: "9", name: "资料", size: 2, fileId: "f" },
    "[资料]",
    { file: { name: "资料", fileId: "f", isFolder: true } },
  ],
  ["a film that the server has", { ...film, videoId: "v" }, "[视频]", { video: { size: "9", time: 4, videoId: "v" } }],
  [
    "a film of the cloud service",
    { ...film, videoId: "v", isSaasMessage: true, fileLocalPath: "/v.mp4", msgPreviewImg: "/v.png" },
    "[视频]",
    { video: { path: "/v.mp4", previewImageUrl: "/v.png", width: 3, height: 2 } },
  ],
  [
    "a place",
    { contentType: ContentType.LOCATION, title: "园区", address: "路", latitude: 22.1, longitude: 113.5, zoom: 15 },
    "[位置]",
    { location: { title: "园区", name: "路", latitude: 22.1, longitude: 113.5, zoom: 15 } },
  ],
])("%s is forwarded unchanged, and its draft contains no secret", async (_, message, shown, sent) => {
  const passed = await passOn(message);
  // `toMatchObject` compares only the listed fields, so further fields in the outgoing message do
  // not fail a row.
  expect(passed).toMatchObject({ shown, sent });
  expect(passed.stored).not.toContain("SECRET");
});

test("a forwarded group notice begins with that word", async () => {
  const notice = { contentType: ContentType.TEXT, flag: MessageFlag.kRoomNotice, richMessage: [{ text: "明天停电" }] };
  // The line break behind the word stays, because only the two ends of a message are trimmed and
  // the notice follows it.
  expect((await passOn(notice)).sent).toMatchObject({ texts: [{ content: "群公告\n" }, { content: "明天停电" }] });
});

test("recalled messages and kinds that cannot be written result in nothing", async () => {
  // The recalled link would otherwise give a piece, so it shows that recall is checked before the
  // kind.
  for (const message of [{ ...link, flag: MessageFlag.kIsRevoke }, { contentType: ContentType.VOICE }]) {
    expect((await passOn(message)).stored).toBe('{"ops":[]}');
  }
});

test("a forwarded record names the sender of each message, and replaces what cannot be sent by a word", async () => {
  // The fields of a message inside a record, with `type`, `time` and `from`. The picture below has
  // those of a chat: `contentType`, `messageId` and `senderName`.
  const said = { type: ContentType.TEXT, time: 5, sender: "7", from: "安", name: "安", corpanyId: "c" };
  const messages = [
    { ...said, richMessage: [{ text: "好" }, { emotion: "[微笑]" }, { emotion: "✨" }] },
    { contentType: ContentType.IMAGE, url: "u", messageId: "1", senderName: "你", sendUser: { name: "林" } },
    { type: ContentType.VOICE },
    { type: ContentType.EMOTION },
    driveFile,
    { type: ContentType.FORWARD, forwardMessage: { title: "里的聊天记录", messages: [document] } },
  ];
  const origin = { sender: "8", messageId: "9", conversationId: "R:1" };
  const forwardMessage = { title: "群聊的聊天记录", messages };
  const { stored, shown, sent } = await passOn({ contentType: ContentType.FORWARD, ...origin, forwardMessage });
  const word = (content: string) => ({ texts: [{ type: "text", content }] });
  // The row shows the title without its ending, although the full title is sent.
  expect(shown).toBe("[群聊]");
  // The brief is the sender's name and the first message in one line.
  expect(stored).toContain("安: 好[微笑]✨");
  expect(stored).not.toContain("SECRET");
  // The last item is a record in the record, whose document must get its share code back as well.
  expect(sent).toMatchObject({
    messageId: "9",
    sourceConversationId: "R:1",
    forward: {
      title: "群聊的聊天记录",
      sender: "8",
      forwardMessages: [
        {
          time: 5,
          uin: "7",
          name: "安",
          corpanyid: "c",
          texts: [{ content: "好" }, { emotionType: "pindo_emotion" }, { emotionType: "emoji" }],
        },
        { from: "林", image: { path: "u" } },
        word("[语音]"),
        word("[个性表情]"),
        word("[暂不支持的消息类型]"),
        { title: "里的聊天记录", forwardMessages: [sentDocument] },
      ],
    },
  });
});
