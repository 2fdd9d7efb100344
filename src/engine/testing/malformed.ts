/** Contents that a faulty client could send. Tests of engine and pages use the same tables. */
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Organisation } from "../data/organisation.ts";
import { nextId } from "../message/ids.ts";

/**
 * Wraps "x" in `make` as often as `levels` says, from the inside out: nested(2, (a) => ({ a }))
 * gives { a: { a: "x" } }. The innermost call of `make` gets the bare "x", and the record inside
 * 1,500 others relies on this to end with an empty list. Array.from fills the places with
 * undefined; new Array(levels) would have only holes, which reduce skips.
 */
const nested = (levels: number, make: (inside: unknown) => object): unknown =>
  Array.from({ length: levels }).reduce<unknown>((inside) => make(inside), "x");
/**
 * `content` is unknown so that wrong types pass the type checker. The result is a whole message
 * content, which entries use as it is, spread into a forwarded message or extend through `.texts`.
 */
const text = (content: unknown) => ({ texts: [{ type: "text", content }] });
/**
 * The common fields of a forwarded message. Entries spread it first and add or override fields
 * afterwards, as with `name: {}`; spread last, it would put the ordinary value back.
 */
const said = { time: 1, sender: "20000002", name: "陈志远", conversationId: "R:1" };
/**
 * Takes the messages as separate arguments and gives the record a title and a list, so entries
 * that use it differ only in the message inside.
 */
const recordOf = (...forwardMessages: object[]) => ({ forward: { title: "群聊", forwardMessages } });

/** Contents for "message/sendMessage", which refuses them. */
export const malformedContents: [what: string, given: object][] = [
  ["nothing", {}],
  ["an unknown kind", { hologram: { title: "x" } }],
  ["a text that is a number", text(5)],
  ["a text that is a record", text({ toString: 1 })],
  ["no text", text("")],
  ["a name for it that is a record", { ...text("x"), clientId: {} }],
  ["texts that are no list", { texts: "x" }],
  ["a hole in the place of a text", { texts: [null] }],
  ["a face that is a number", { texts: [{ type: "emotion", content: 5 }] }],
  ["a face with an endless name", { texts: [{ type: "emotion", content: `[${"x".repeat(200_000)}]` }] }],
  ["a mention of a record", { texts: [{ type: "atUser", content: {} }] }],
  ["a letter too many", text("字".repeat(4001))],
  [
    "a letter too many, which is a face",
    { texts: [...text("字".repeat(4000)).texts, { type: "emotion", content: "😀" }] },
  ],
  ["200,000 letters", text("字".repeat(200_000))],
  ["200,000 line breaks", text(`一${"\n".repeat(200_000)}`)],
  ["a sticker without a picture", { texts: [], applicationEmotion: { fileId: [], width: 1, height: 1 } }],
  ["a picture whose place is a number", { image: { path: 5, width: 1, height: 1 } }],
  ["a picture with a width in words", { image: { path: "/tmp/x.png", width: "wide", height: 1 } }],
  ["a picture of less than no height", { image: { path: "/tmp/x.png", width: 5, height: -1e9 } }],
  ["a file whose name is a list", { file: { name: ["a"], size: 1, fileId: "f" } }],
  ["no file", { file: null }],
  [
    "a film whose cover is a record",
    { video: { size: "1", time: 1, width: 1, height: 1, previewImageUrl: {}, videoId: "v" } },
  ],
  ["a link whose title is a list", { link: { title: [], description: "", url: "", imageUrl: "" } }],
  ["a title of 200,000 letters", { link: { title: "x".repeat(200_000), description: "", url: "", imageUrl: "" } }],
  ["a document that is no JSON", { notaro: { title: "", description: "", url: "", imageUrl: "", notaro: "{" } }],
  ["a document that is a number", { notaro: { title: "", description: "", url: "", imageUrl: "", notaro: "5" } }],
  ["a place whose latitude is a text", { location: { title: "", name: "", longitude: 1, latitude: "north", zoom: 1 } }],
  [
    "a drive file whose store is nested 1,500 deep",
    { cabora: { name: "表", size: 1, fileId: "deep", storeId: nested(1500, (a) => ({ a })), encryKey: "" } },
  ],
  ["a record without messages", { forward: { title: "x", forwardMessages: 5 } }],
  ["a record with a malformed text", recordOf({ ...said, ...text(5) })],
  ["a record with a letter too many", recordOf({ ...said, ...text("字".repeat(4001)) })],
  ["a record without a sender's name", recordOf({ ...said, name: {}, ...text("x") })],
  [
    "a record inside 1,500 others",
    { forward: nested(1500, (inside) => ({ ...said, title: "x", forwardMessages: inside === "x" ? [] : [inside] })) },
  ],
];

/**
 * Builds the stored form: one JSON string that tells the kind by a number in `contentType`, not by
 * a key such as `image`, as contents for sending do. JSON.stringify puts no space after the colon,
 * and the pattern in writeUnchecked depends on that.
 */
const content = (contentType: unknown, fields: object) => JSON.stringify({ contentType, ...fields });

/** Invalid contents that are already in the organisation's file. */
export const damagedContents: [what: string, stored: string][] = [
  ["nothing", ""],
  ["no JSON", "{"],
  ["null", "null"],
  ["a list", "[]"],
  ["no kind", "{}"],
  ["less than any kind", content(-1, { title: "x" })],
  ["a kind in words", content("0", { richMessage: [{ text: "x" }] })],
  ["no text", content(0, {})],
  ["a text that is a number", content(0, { richMessage: [{ text: 5 }] })],
  ["texts that are a record", content(0, { richMessage: { text: "x" } })],
  ["a face that is a record", content(0, { richMessage: [{ emotion: {} }] })],
  ["an item of no kind", content(0, { richMessage: [null] })],
  ["200,000 letters", content(0, { richMessage: [{ text: "字".repeat(200_000) }] })],
  ["a picture without an address", content(1, { url: {}, width: 10, height: 10 })],
  ["a picture of less than no height", content(1, { url: "x", width: 5, height: -1e9 })],
  ["a file with a number for a name", content(3, { name: 5, size: 1 })],
  ["a record without messages", content(4, { forwardMessage: { title: "x", messages: {} } })],
  [
    "a record with a message of no kind",
    content(4, { forwardMessage: { title: "x", messages: [{ richMessage: [] }] } }),
  ],
  ["a link to a list", content(13, { title: "x", url: [] })],
  ["a meeting with one member", content(95, { meetingTitle: "x", meetingMembers: { memberId: "1" } })],
  ["an event without people", content(1002, { invitees: 5, inviteeCorps: "x" })],
  ["a line that is a list", content(1011, { controlContent: [] })],
  ["a sentence that is a number", content(1001, { controlContent: "", sentence: { text: 5 } })],
  [
    "a drive file nested 1,500 deep",
    content(221, { fileId: "deep", cabora: { storeId: nested(1500, (a) => ({ a })) } }),
  ],
];

/**
 * 1e300 is a finite number, so it survives JSON.stringify, whereas Infinity would be stored as
 * null. It is far above the 8.64e15 ms that a Date can hold, so a Date made from it is invalid.
 */
const anyone = { sender: "20000002", uin: "20000002", conversationId: "R:1", time: 1e300 };

/** Valid but unusual contents, which pages have to show. */
export const oddContents: [what: string, stored: string][] = [
  ["a picture wider than the world", content(1, { url: "x", width: 1e300, height: 1e-300, size: 1e300 })],
  ["a sticker without a picture", content(29, { width: 1, height: 1e300 })],
  ["a file whose name fills a page", content(3, { name: "x".repeat(4000), fileId: "../../x" })],
  ["an endless film", content(5, { videoDuration: 1e300, videoWidth: 1e300 })],
  ["a place beyond the map", content(6, { latitude: 1e300, longitude: -1e300, zoom: 1e300 })],
  ["a link that runs", content(13, { title: "", url: "javascript:alert(1)" })],
  ["an empty record", content(4, { forwardMessage: { count: 3 } })],
  ["a record from the end of time", content(4, { forwardMessage: { messages: [{ ...anyone, type: 6 }] } })],
  ["a meeting that ends before it begins", content(95, { meetingBeginTime: 1e300, meetingEndTime: -1e300 })],
  ["no article", content(35, { articles: [] })],
  ["nobody's card", content(41, {})],
  ["a drive file without a key", content(221, { cabora: {} })],
  ["a warning about nothing", content(601, { cardImageRatio: 1e300 })],
  ["an application by nobody", content(63, { applyUserId: "nobody" })],
  ["a task without words", content(525, { buttons: [{}], menus: [{}] })],
  ["a call to nobody", content(0, { richMessage: [{ atUserId: "nobody" }, { emotion: "" }, { text: "" }] })],
  [
    "signs that turn the line, and halves of letters",
    content(0, { richMessage: [{ text: "\u202e\0\ud800".repeat(1000) }] }),
  ],
  ["nobody who has joined", content(1002, { invitees: ";;;", inviteeCorps: [{}] })],
  ["nobody who has become an administrator", content(1043, {})],
  ["an empty line", content(1011, {})],
];

/** Adds any content to a conversation without a check, and announces it. */
export function writeUnchecked(
  organisation: Organisation,
  { conversationId, sender, stored }: { conversationId: ConversationId; sender: UserId; stored: string },
): MessageId {
  // The row is stored under a room, not under the conversation id, and finding the room takes the
  // sender as well.
  const room = roomOf(conversationId, sender);
  // Uses a pattern instead of JSON.parse, because `stored` may be no JSON at all. content(1002,
  // {}) gives 1002. Without a match the kind is 0: so for "{", for a kind in words, where a
  // quotation mark follows the colon, and for -1, where a minus sign does.
  const kind = Number(/"contentType":(\d+)/.exec(stored)?.[1] ?? 0);
  // The row, the announcement and the call to tellRoom share one change, and the id that the
  // callback returns becomes the result of the commit.
  return organisation.commit((change) => {
    // Drawn within the same change and before the insert, because both the row and the
    // announcement need it.
    const id = nextId(change);
    // `stored` goes in as it came, even if it cannot be parsed, which is how damaged contents
    // reach the table. The time is in whole seconds, not ms.
    change.run`
      INSERT INTO messages (id, room, sender, kind, time, content, words)
      VALUES (${id}, ${room}, ${sender}, ${kind}, unixepoch(), ${stored}, '')`;
    // Comes after the insert, so the announced id belongs to a row that this change already holds.
    change.announce("messagesSent", { ids: [id], session: "" });
    tellRoom(change, room);
    return id;
  });
}
